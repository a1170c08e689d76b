import { reaction } from 'mobx'
import { CurrentRun } from '#core/current-run.ts'
import type { CoachRemarkEngine } from '../feature-speech/remark-engine.ts'
import type { Remark, SeenPosition } from './remark.ts'
import type { CoachSpeechController } from './speech-controller.ts'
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

type RemarkEngine = Pick<CoachRemarkEngine, 'evaluate' | 'revocations'>

/**
 * Decides for one page whether the coach says anything: nothing twice, no result without evidence, reminders seldom, and
 * nothing less important over something more important.
 */
export class CoachSpeechCoordinator {
  private readonly handledIds = new Set<string>()
  private readonly lastAcceptedAt = new Map<CoachEvent, number>()
  private spoken: { readonly remark: Remark; readonly sequenceNo: number | undefined } | undefined
  private deferred: Remark | undefined

  /** A remark on a position, which somebody still looks at. */
  private looking: Remark | undefined
  private readonly looks = new CurrentRun()

  constructor(
    readonly speech: CoachSpeechController,
    /** Without one, positions are spoken of as the scene's lines do. */
    private readonly engine?: RemarkEngine,
  ) {}

  start() {
    const stop = reaction(
      () => this.speech.isSpeaking,
      (isSpeaking) => {
        if (!isSpeaking) this.submitDeferred()
      },
    )
    const stopListening = this.engine?.revocations.listen(this.speech.advanceFollowUp)
    return () => {
      stop()
      stopListening?.()
      this.stopLooking()
      this.deferred = undefined
    }
  }

  /** Answers whether the coach speaks, or looks for something to say. */
  submitSpeechRequest(remark: Remark): boolean {
    const { id, event, evidenceSource } = remark
    if (!id.trim() || this.handledIds.has(id)) return false
    if (evidenceSource === 'clientLifecycle' && needEvidence.has(event)) return false
    if (remark.seen && this.isIntroducingStep()) {
      this.deferred = remark
      return false
    }
    if (this.isOutranked(remark) || this.isInCooldown(event)) return false
    this.rememberHandledId(id)
    if (reminders.includes(event)) this.lastAcceptedAt.set(event, Date.now())
    this.stopLooking()
    if (!remark.seen || !this.engine) return this.speak(remark)
    void this.speakOfPosition(remark, remark.seen, this.engine)
    return true
  }

  /** Silences the coach, and drops what waits. */
  cancelSpeech() {
    this.deferred = undefined
    this.spoken = undefined
    this.stopLooking()
    this.speech.stopSpeaking()
  }

  /** The page is left: ends what was said for it, and nothing that another page has begun meanwhile. */
  endOwnSpeech() {
    const { currentItem } = this.speech
    if (currentItem && currentItem.sequenceNo === this.spoken?.sequenceNo) this.speech.stopSpeaking()
  }

  private speak(remark: Remark): boolean {
    const item = this.speech.speakEvent(remark)
    if (item) this.spoken = { remark, sequenceNo: item.sequenceNo }
    return item !== undefined
  }

  private stopLooking() {
    this.looks.cancel()
    this.looking = undefined
  }

  /** Says what is found out about the stones, else what the scene has for it; nothing once the moment has passed. */
  private async speakOfPosition(remark: Remark, seen: SeenPosition, engine: RemarkEngine) {
    const { speech } = this
    const { coach, locale } = speech
    const isCurrent = this.looks.begin()
    const isMoment = () =>
      isCurrent() && speech.canSpeak && coach === speech.coach && locale === speech.locale && seen.isStillRelevant()
    this.looking = remark
    const found = await engine.evaluate(remark, seen, { coach, locale })
    const mayClaim = () => (found?.isValid() || speech.canAnswer(remark)) && (seen.claim?.() ?? true)
    const maySpeak = isMoment() && (await mayClaim()) && isMoment()
    if (!isCurrent()) return
    this.looking = undefined
    if (!maySpeak) return
    if (!found?.isValid()) return this.speak(remark)
    speech.playTextSequence(found, remark.event)
    this.spoken = { remark, sequenceNo: speech.currentItem?.sequenceNo }
  }

  /** The remark whose line has not come to its end. */
  private get inFlight(): Remark | undefined {
    const { isSpeaking, currentItem } = this.speech
    if (this.looking) return this.looking
    return isSpeaking && currentItem?.sequenceNo === this.spoken?.sequenceNo ? this.spoken?.remark : undefined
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
    if (deferred?.seen?.isStillRelevant()) this.submitSpeechRequest(deferred)
  }
}
