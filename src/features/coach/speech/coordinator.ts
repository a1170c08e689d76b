import { reaction } from 'mobx'
import { emptyContext, type RemarkContext } from './remark-context.ts'
import type { CoachSpeechController, CoachSpeechItem } from './speech-controller.ts'
import type { CoachEvent, CoachFactAuthority, CoachFactTargetType } from './vocabulary.ts'

/** Something has happened that a coach may remark on. */
export interface CoachRemarkRequest {
  /** The same id is spoken of once. */
  readonly id: string
  readonly event: CoachEvent
  readonly evidenceSource: CoachFactAuthority
  readonly scope: CoachFactTargetType
  /** The problem, the step of a review, the moment on the path … */
  readonly targetKey?: string | undefined
  readonly payload?: RemarkContext
}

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
  private spoken: { readonly request: CoachRemarkRequest; readonly item: CoachSpeechItem } | undefined
  private deferred: CoachRemarkRequest | undefined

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
  submitSpeechRequest(request: CoachRemarkRequest): boolean {
    const { id, event, evidenceSource, scope, targetKey, payload = emptyContext } = request
    if (!id.trim() || this.handledIds.has(id)) return false
    if (evidenceSource === 'clientLifecycle' && needEvidence.has(event)) return false
    if (payload.isStillRelevant && this.isIntroducingStep()) {
      this.deferred = request
      return false
    }
    if (this.isOutranked(request) || this.isInCooldown(event)) return false
    this.rememberHandledId(id)
    if (reminders.includes(event)) this.lastAcceptedAt.set(event, Date.now())
    const { facts, data } = payload
    const item = this.speech.speakEvent({ event, targetType: scope, targetKey, facts, data })
    if (item) this.spoken = { request, item }
    return item !== undefined
  }

  /** Silences the coach, and drops what waits. */
  cancelSpeech() {
    this.deferred = undefined
    this.spoken = undefined
    this.speech.stopSpeaking()
  }

  /** The request whose line has not come to its end. */
  private get inFlight(): CoachRemarkRequest | undefined {
    const { isSpeaking, currentItem } = this.speech
    return isSpeaking && currentItem === this.spoken?.item ? this.spoken?.request : undefined
  }

  private isIntroducingStep(): boolean {
    return this.speech.scene === 'gameReview' && this.inFlight?.targetKey?.startsWith('review.flow.') === true
  }

  private isOutranked({ event, targetKey, payload }: CoachRemarkRequest): boolean {
    const { inFlight } = this
    if (!inFlight || speechPriorityClass(event) <= speechPriorityClass(inFlight.event)) return false
    const isAnswerToHint =
      payload?.isVerdictOnProblem &&
      verdicts.includes(event) &&
      inFlight.event === 'hintRequested' &&
      inFlight.targetKey === targetKey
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
    const request = this.deferred
    this.deferred = undefined
    if (request?.payload?.isStillRelevant?.()) this.submitSpeechRequest(request)
  }
}
