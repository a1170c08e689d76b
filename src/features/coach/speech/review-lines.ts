import type { ReviewKeyPoint } from '#core/engine/key-move.ts'
import type { CoachLine } from '../catalogue/catalogue.ts'
import { hasBlanks } from '../catalogue/catalogue.ts'
import { maximLines } from './game-lines.ts'
import type { Happening, ReviewFacts, ReviewHappening, ReviewStep } from './remark.ts'
import { type ChosenLine, GeneralLines, type Speaker } from './scene-lines.ts'
import { type CoachEvent, coachEvents } from './vocabulary.ts'

/** What a template may ask for; a line with any other blank is never said. */
const blanks: ReadonlySet<string> = new Set<keyof ReviewFacts>([
  'moveNumber',
  'playerColor',
  'winrateLossPct',
  'scoreLoss',
  'stopIndex',
  'stopCount',
  'attempt',
  'accuracyPct',
  'estimatedRank',
  'blunderCount',
  'phase',
  'perspective',
  'stoneCount',
  'libertyCount',
])

/** Fills a template's blanks; undefined when a fact is missing. A filled line has no recording. */
export function fillLineTemplate(line: CoachLine, facts: Partial<ReviewFacts>): CoachLine | undefined {
  let isComplete = true
  let isTemplate = false
  const text = line.text.replace(/\{([^{}]+)\}/g, (_, name: string) => {
    const fact = blanks.has(name) ? facts[name as keyof ReviewFacts] : undefined
    isTemplate = true
    isComplete &&= fact !== undefined
    return `${fact}`
  })
  if (!text || !isComplete || hasBlanks(text)) return undefined
  return isTemplate ? { ...line, text, audioSource: undefined } : line
}

const observe = ['OBSERVE']
const observeOrHint = ['OBSERVE', 'HINT']
const reveal = ['REVEAL']

function exposuresForEvent(event: CoachEvent, hasRetry: boolean): readonly string[] {
  switch (event) {
    case 'keyMoveSelected':
      return observe
    case 'hintRequested':
      return observeOrHint
    case 'wrongMove':
      return hasRetry ? observeOrHint : reveal
    case 'answerCorrect':
    case 'solutionRevealed':
      return reveal
    default:
      return []
  }
}

/** Which step of a review an event belongs to, where its sender does not say it. */
const stepOfEvent: Partial<Readonly<Record<CoachEvent, ReviewStep>>> = {
  reviewStarted: 'ready',
  keyMoveSelected: 'observe',
  segmentStarted: 'challenge',
  hintRequested: 'observe',
  solutionRevealed: 'solution',
  answerCorrect: 'correct',
  wrongMove: 'miss',
  reviewCompleted: 'summary',
}

/** Steps that have no text of their own. */
const likeObserve: readonly ReviewStep[] = ['resume', 'hint', 'openHint']

const maximsInReview = 3

/** What lines are about: "MOVE" and "blunder.endgame_loss". */
type Target = readonly [type: string, key: string]
const everywhere: Target = ['GLOBAL', '']

/** From the very kind of mistake to any. */
const targetsOf = ({ target }: ReviewHappening): readonly Target[] =>
  target ? [['MOVE', target], ['MOVE', `${target.split('.')[0]}.general`], everywhere] : [everywhere]

const namesIn = ({ names = {} }: ReviewHappening, { texts }: Speaker): Partial<ReviewFacts> =>
  Object.fromEntries(Object.entries(names).map(([fact, name]) => [fact, name && texts?.[name]]))

/** What a coach says in one review. */
export class ReviewLines extends GeneralLines {
  /** By code, the moves at which a key point was spoken of. */
  private readonly keyPointMoves = new Map<string, Set<unknown>>()
  private readonly spokenSlots = new Set<string>()
  private readonly maxims = new Map<number, CoachLine>()

  override choose(happening: Happening, speaker: Speaker): ChosenLine | undefined {
    if (happening.about !== 'review') return undefined
    return this.lineFor({ ...happening, facts: { ...happening.facts, ...namesIn(happening, speaker) } }, speaker)
  }

  private lineFor(happening: ReviewHappening, speaker: Speaker): ChosenLine | undefined {
    const { event, facts } = happening
    if (event === 'reviewStarted') this.forget()
    const reason = this.reason(happening, speaker)
    if (reason) return reason
    const step = happening.step ?? stepOfEvent[event]
    if (!step) return this.firstOf(event, targetsOf(happening), facts, speaker)
    // Their lines ask for another try.
    const asksAgain = step === 'miss' || step === 'uncovered'
    if (asksAgain && !happening.hasRetry) return undefined
    const line =
      (step === 'takeaway' && this.saying(happening, speaker)) ||
      this.firstOf('segmentStarted', [['SEGMENT', `review.flow.${step}`], everywhere], facts, speaker)
    if (line) return line
    const text = speaker.texts?.coachReviewPhase(likeObserve.includes(step) ? 'observe' : step)
    return text ? { text, expression: 'thinking', isMissing: true } : undefined
  }

  private forget() {
    this.keyPointMoves.clear()
    this.spokenSlots.clear()
    this.maxims.clear()
  }

  /** Why the move at hand was good or bad, if that was not said yet. */
  private reason(
    { event, facts, keyPoints = [], hasRetry = false }: ReviewHappening,
    speaker: Speaker,
  ): ChosenLine | undefined {
    const { moveNumber, attempt } = facts
    const slot = `${moveNumber}:${event}:${attempt}`
    if (this.spokenSlots.has(slot)) return undefined
    const exposures = exposuresForEvent(event, hasRetry)
    for (const keyPoint of keyPoints) {
      const moves = this.keyPointMoves.get(keyPoint.code) ?? new Set()
      if (!exposures.includes(keyPoint.exposure) || moves.has(moveNumber)) continue
      const line = this.keyPointLine(event, keyPoint, moves.size > 0, facts, speaker)
      if (!line) continue
      this.keyPointMoves.set(keyPoint.code, moves.add(moveNumber))
      this.spokenSlots.add(slot)
      return { ...line, stones: keyPoint.stones }
    }
    return undefined
  }

  private keyPointLine(
    event: CoachEvent,
    { code, stoneCount, libertyCount }: ReviewKeyPoint,
    isAgain: boolean,
    facts: ReviewFacts,
    speaker: Speaker,
  ): CoachLine | undefined {
    const known = {
      ...facts,
      stoneCount: stoneCount ?? facts.stoneCount,
      libertyCount: libertyCount ?? facts.libertyCount,
    }
    const key = `point.${code.toLowerCase()}`
    for (const lineKey of isAgain ? [`${key}.again`, key] : [key]) {
      const lines = this.candidates(event, 'MOVE', lineKey, known, speaker)
      const line = this.picker.pickAvoidingRecent(lines, `${event}:${lineKey}`)
      if (line) return line
    }
    return undefined
  }

  /** A saying that fits what went wrong; a stop keeps the one it has, and a review has few. */
  private saying({ topics, facts }: ReviewHappening, speaker: Speaker): CoachLine | undefined {
    if (!topics?.length) return undefined
    const given = this.maxims.get(facts.stopIndex)
    if (given || this.maxims.size === maximsInReview) return given
    const line = this.picker.pickUnusedInCycle(
      maximLines(this.own(speaker), topics),
      `maxim:${speaker.coach}:${topics}`,
    )
    if (line) this.maxims.set(facts.stopIndex, line)
    return line
  }

  /** A line for the first target that has some. */
  private firstOf(
    event: CoachEvent,
    targets: readonly Target[],
    facts: ReviewFacts,
    speaker: Speaker,
  ): CoachLine | undefined {
    for (const [type, key] of targets) {
      const lines = this.candidates(event, type, key, facts, speaker)
      if (lines.length) return this.picker.pickAvoidingRecent(lines, `${event}:${type}:${key}`)
    }
    return undefined
  }

  private own({ coach, locale }: Speaker): readonly CoachLine[] {
    return this.catalogue.reviewLines(coach, locale)
  }

  private candidates(
    event: CoachEvent,
    targetType: string,
    targetKey: string,
    facts: ReviewFacts,
    speaker: Speaker,
  ): readonly CoachLine[] {
    const { wireName } = coachEvents[event]
    return this.own(speaker)
      .filter((line) => line.event === wireName && line.targetType === targetType && line.targetKey === targetKey)
      .flatMap((line) => fillLineTemplate(line, facts) ?? [])
  }
}
