import type { Get } from '#core/container.ts'
import { CoachSpeechCoordinator } from '#features/coach/speech/coordinator.ts'
import { coachSpeechControllerFor } from '#features/coach/speech/scenes.ts'
import type { CoachSpeechController } from '#features/coach/speech/speech-controller.ts'
import { type CoachEvent, coachEvents } from '#features/coach/speech/vocabulary.ts'
import type { LessonContent } from '../content/lesson.ts'
import { speakerOf } from './question-voice.ts'

/** The coach of a lesson: who reads it out, and what they say of their own accord. */
export class LessonCoach {
  private sequence = 0
  private readonly coordinator: CoachSpeechCoordinator

  constructor(readonly speech: CoachSpeechController) {
    this.coordinator = new CoachSpeechCoordinator(speech)
  }

  start() {
    return this.coordinator.start()
  }

  /** Brings back whom the player has chosen. */
  async begin(): Promise<void> {
    await this.speech.choice.restoreCoachChoice({ localOnly: true }).catch(() => {})
  }

  /** A lesson may be made for some coaches only; then one of them stands in, and the player's choice stays. */
  async fit({ coachConfig }: LessonContent): Promise<void> {
    const { choice, coach } = this.speech
    const { enabledCoachIds: enabled = [], defaultCoachId } = coachConfig ?? {}
    if (enabled.length === 0 || enabled.includes(coach)) return
    const able = choice.coaches.filter(({ id }) => enabled.includes(id))
    const stand = able.find(({ id }) => id === defaultCoachId) ?? able[0]
    if (stand) await choice.selectCoach(stand.id, { persist: false })
  }

  /** Whose recordings are looked for. */
  get speaker() {
    return speakerOf(this.speech)
  }

  get isSpeaking(): boolean {
    return this.speech.isSpeaking
  }

  tell(event: CoachEvent, subject: string): void {
    const id = `lesson:${subject}:${coachEvents[event].wireName}:${++this.sequence}`
    const evidenceSource = event === 'interactionIdle' ? 'clientLifecycle' : 'localEvaluation'
    this.coordinator.submitSpeechRequest({ about: 'learning', event, id, evidenceSource })
  }

  hush(): void {
    this.coordinator.cancelSpeech()
  }
}

export const newLessonCoach = (get: Get) => new LessonCoach(get(coachSpeechControllerFor('learning')))
