import type { Get } from '#core/container.ts'
import { CoachSpeechCoordinator } from '#features/coach/speech/coordinator.ts'
import { coachSpeechControllerFor } from '#features/coach/speech/scenes.ts'
import type { CoachSpeechController } from '#features/coach/speech/speech-controller.ts'
import { type CoachEvent, type CoachFactAuthority, coachEvents } from '#features/coach/speech/vocabulary.ts'
import type { LessonContent } from '../content/lesson.ts'

/** What a coach hears of a lesson, and how the app knows it. */
const evidence = {
  lessonStarted: 'clientLifecycle',
  segmentStarted: 'clientLifecycle',
  interactionIdle: 'clientLifecycle',
  answerCorrect: 'localEvaluation',
  wrongMove: 'localEvaluation',
  lessonCompleted: 'committedServerResult',
} as const satisfies Partial<Record<CoachEvent, CoachFactAuthority>>

type LessonEvent = keyof typeof evidence

/** A lesson may be made for some coaches only; then one of them stands in, and the player's choice stays. */
export async function fitCoach({ choice, coach }: CoachSpeechController, { coachConfig }: LessonContent) {
  const { enabledCoachIds: enabled = [], defaultCoachId } = coachConfig ?? {}
  if (enabled.length === 0 || enabled.includes(coach)) return
  const able = choice.coaches.filter(({ id }) => enabled.includes(id))
  const stand = able.find(({ id }) => id === defaultCoachId) ?? able[0]
  if (stand) await choice.selectCoach(stand.id, { persist: false })
}

/** What the coach of a lesson says of their own accord. */
export class LessonCoach {
  private sequence = 0
  private isRead = false
  private readonly coordinator: CoachSpeechCoordinator

  constructor(readonly speech: CoachSpeechController) {
    this.coordinator = new CoachSpeechCoordinator(speech)
  }

  start() {
    const stop = this.coordinator.start()
    return () => {
      stop()
      this.mute(false)
    }
  }

  /** Brings back whom the player has chosen. */
  async begin(): Promise<void> {
    await this.speech.choice.restoreCoachChoice({ localOnly: true }).catch(() => {})
  }

  fit(lesson: LessonContent): Promise<void> {
    return fitCoach(this.speech, lesson)
  }

  /** Something is heard, or stands there to be read. */
  get isSpeaking(): boolean {
    const { isSpeaking, currentItem } = this.speech
    return isSpeaking && (this.isRead || Boolean(currentItem?.audioSource))
  }

  /** `isRead`: the lesson has no words of its own for it, and shows those of the coach. */
  tell(event: LessonEvent, subject: string, isRead = false): void {
    this.isRead = isRead
    const id = `lesson:${subject}:${coachEvents[event].wireName}:${++this.sequence}`
    this.coordinator.submitSpeechRequest({ about: 'learning', event, id, evidenceSource: evidence[event] })
  }

  /** Whoever acts needs no reminding. */
  endReminder(): void {
    if (this.speech.currentItem?.event === 'interactionIdle') this.hush()
  }

  mute(isMuted: boolean): void {
    this.speech.setMuted(isMuted)
  }

  hush(): void {
    this.coordinator.cancelSpeech()
  }
}

export const newLessonCoach = (get: Get) => new LessonCoach(get(coachSpeechControllerFor('learning')))
