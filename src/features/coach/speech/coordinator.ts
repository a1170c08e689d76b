import { reaction } from 'mobx'
import type { Remark, ReviewHappening } from './remark.ts'
import type { CoachSpeechController, CoachSpeechItem } from './speech-controller.ts'
import type { CoachEvent } from './vocabulary.ts'

/** From what must be heard to what can be left unsaid. */
const priorities: readonly (readonly CoachEvent[])[] = [
  ['hintRequested', 'solutionRevealed', 'switchCoach'],
  ['answerCorrect', 'wrongMove', 'illegalMove', 'solvedPerfect', 'solvedWithMistakes', 'keyMoveSelected'],
  ['lessonCompleted', 'reviewCompleted', 'gameCompleted', 'tierUp', 'streak'],
  ['lessonStarted', 'segmentStarted', 'puzzleStarted', 'reviewStarted', 'gameStarted', 'greeting'],
]

function speechPriorityClass(event: CoachEvent): number {
  const found = priorities.findIndex((events) => events.includes(event))
  return found < 0 ? priorities.length : found
}

/** Results: nobody praises what only the screen believes. */
const needEvidence: ReadonlySet<CoachEvent> = new Set([
  ...priorities[1]!,
  'lessonCompleted',
  'reviewCompleted',
  'gameCompleted',
  'stepCleared',
  'tierUp',
])

const verdicts: readonly CoachEvent[] = ['solvedPerfect', 'solvedWithMistakes', 'wrongMove', 'illegalMove']

const reminders: readonly CoachEvent[] = ['dailyGoal', 'streakReminder', 'interactionIdle']
const reminderPause = 30_000

const rememberedIds = 256

/**
 * Decides for one page whether the coach says anything: nothing twice, no result without evidence, reminders seldom, and
 * nothing less important over something more important.
 */
export class CoachSpeechCoordinator {
  private readonly handledIds = new Set<string>()
  private readonly lastAcceptedAt = new Map<CoachEvent, number>()
  private spoken: { readonly remark: Remark; readonly item: CoachSpeechItem } | undefined
  private deferred: (Remark & ReviewHappening) | undefined

  constructor(readonly speech: CoachSpeechController) {}

  start() {
    const stop = reaction(
      () => this.speech.isSpeaking,
      (isSpeaking) => {
        if (!isSpeaking) this.submitDeferred()
      },
    )
    return () => {
      stop()
      this.deferred = undefined
    }
  }

  /** Answers whether the coach speaks. */
  submitSpeechRequest(remark: Remark): boolean {
    const { id, event, evidenceSource } = remark
    if (!id.trim() || this.handledIds.has(id)) return false
    if (evidenceSource === 'clientLifecycle' && needEvidence.has(event)) return false
    if (remark.about === 'review' && remark.isStillRelevant && this.isIntroducingStep()) {
      this.deferred = remark
      return false
    }
    if (this.isOutranked(remark) || this.isInCooldown(event)) return false
    this.rememberHandledId(id)
    if (reminders.includes(event)) this.lastAcceptedAt.set(event, Date.now())
    const item = this.speech.speakEvent(remark)
    if (item) this.spoken = { remark, item }
    return item !== undefined
  }

  /** Silences the coach, and drops what waits. */
  cancelSpeech() {
    this.deferred = undefined
    this.spoken = undefined
    this.speech.stopSpeaking()
  }

  /** The remark whose line has not come to its end. */
  private get inFlight(): Remark | undefined {
    const { isSpeaking, currentItem } = this.speech
    return isSpeaking && currentItem === this.spoken?.item ? this.spoken?.remark : undefined
  }

  private isIntroducingStep(): boolean {
    const { inFlight } = this
    return inFlight?.about === 'review' && inFlight.step !== undefined
  }

  private isOutranked(remark: Remark): boolean {
    const { inFlight } = this
    if (!inFlight || speechPriorityClass(remark.event) <= speechPriorityClass(inFlight.event)) return false
    const isAnswerToHint =
      remark.about === 'problem' &&
      verdicts.includes(remark.event) &&
      inFlight.about === 'problem' &&
      inFlight.event === 'hintRequested' &&
      inFlight.problem === remark.problem
    return !isAnswerToHint
  }

  private isInCooldown(event: CoachEvent): boolean {
    const last = this.lastAcceptedAt.get(event)
    return last !== undefined && Date.now() - last < reminderPause
  }

  private rememberHandledId(id: string) {
    this.handledIds.add(id)
    if (this.handledIds.size > rememberedIds) this.handledIds.delete(this.handledIds.values().next().value!)
  }

  private submitDeferred() {
    const { deferred } = this
    this.deferred = undefined
    if (deferred?.isStillRelevant?.()) this.submitSpeechRequest(deferred)
  }
}
