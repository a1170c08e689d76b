import type { ReviewKeyPoint } from '#core/engine/key-move.ts'
import type { BoardPoint } from '#core/go/stone.ts'
import { optionalTextForm } from '#core/json.ts'
import type { AppUiLocale } from '#core/l10n/locale.ts'
import { type CoachCatalogue, type CoachLine, hasBlanks } from '../catalogue/catalogue.ts'
import type { CoachLinePicker } from './line-picker.ts'
import { type CoachEvent, type CoachEventRequest, coachEvents, type RemarkValues } from './vocabulary.ts'

/** What a template may ask for; a line with any other blank is never said. */
const blanks = new Set([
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
export function fillLineTemplate(line: CoachLine, facts: RemarkValues): CoachLine | undefined {
  let isComplete = true
  let isTemplate = false
  const text = line.text.replace(/\{([^{}]+)\}/g, (_, name: string) => {
    const fact = blanks.has(name) ? optionalTextForm(facts[name]) : undefined
    isTemplate = true
    isComplete &&= fact !== undefined
    return fact ?? ''
  })
  if (!text || !isComplete || hasBlanks(text)) return undefined
  return isTemplate ? { ...line, text, audioSource: undefined } : line
}

const observe = ['OBSERVE']
const observeOrHint = ['OBSERVE', 'HINT']
const reveal = ['REVEAL']

function exposuresForEvent(event: CoachEvent, retryLeft: boolean): readonly string[] {
  switch (event) {
    case 'keyMoveSelected':
      return observe
    case 'hintRequested':
      return observeOrHint
    case 'wrongMove':
      return retryLeft ? observeOrHint : reveal
    case 'answerCorrect':
    case 'solutionRevealed':
      return reveal
    default:
      return []
  }
}

export interface SpokenKeyPoint {
  readonly line: CoachLine
  readonly stones: readonly BoardPoint[]
}

const maximsInReview = 3

/** Chooses what a coach says in one review, and remembers what they have said in it. */
export class ReviewLineChoice {
  /** By code, the moves at which a key point was spoken of. */
  private readonly keyPointMoves = new Map<string, Set<unknown>>()
  private readonly spokenSlots = new Set<string>()
  private readonly maxims = new Map<number, CoachLine>()

  constructor(
    private readonly catalogue: CoachCatalogue,
    private readonly picker: CoachLinePicker,
  ) {}

  /** A reason for the move at hand that has not been given yet. */
  chooseKeyPointLine(coach: string, locale: AppUiLocale, request: CoachEventRequest): SpokenKeyPoint | undefined {
    const { event, facts, data } = request
    if (event === 'reviewStarted') {
      this.keyPointMoves.clear()
      this.spokenSlots.clear()
      this.maxims.clear()
      return undefined
    }
    const keyPoints = (data.reviewKeyPoints ?? []) as readonly ReviewKeyPoint[]
    const { moveNumber, attempt } = facts
    const slot = `${moveNumber}:${event}:${attempt}`
    if (this.spokenSlots.has(slot)) return undefined
    const exposures = exposuresForEvent(event, data.reviewRetryLeft === true)
    for (const { code, exposure, stoneCount, libertyCount, stones } of keyPoints) {
      const moves = this.keyPointMoves.get(code) ?? new Set()
      if (!exposures.includes(exposure) || moves.has(moveNumber)) continue
      const known = {
        ...facts,
        stoneCount: stoneCount ?? facts.stoneCount,
        libertyCount: libertyCount ?? facts.libertyCount,
      }
      const key = `point.${code.toLowerCase()}`
      for (const lineKey of moves.size ? [`${key}.again`, key] : [key]) {
        const lines = this.candidates(coach, locale, event, 'MOVE', lineKey, known)
        const line = this.picker.pickAvoidingRecent(lines, `review:${coachEvents[event].wireName}:${lineKey}`)
        if (!line) continue
        this.keyPointMoves.set(code, moves.add(moveNumber))
        this.spokenSlots.add(slot)
        return { line, stones }
      }
    }
    return undefined
  }

  /** A saying that fits what went wrong; a stop keeps the one it has, and a review has few. */
  chooseMaximLine(coach: string, locale: AppUiLocale, { data }: CoachEventRequest): CoachLine | undefined {
    const topics = data.reviewMaximTopics as readonly string[] | undefined
    const stop = data.reviewMaximStop as number | undefined
    if (!topics?.length || stop === undefined) return undefined
    const given = this.maxims.get(stop)
    if (given || this.maxims.size === maximsInReview) return given
    const lines = maximLines(this.lines(coach, locale), topics)
    const line = this.picker.pickUnusedInCycle(lines, `maxim:${coach}:${topics}`)
    if (line) this.maxims.set(stop, line)
    return line
  }

  /** A line for the step itself, else for its kind, else for any review. */
  chooseFlowLine(
    coach: string,
    locale: AppUiLocale,
    event: CoachEvent,
    targetType: string,
    targetKey: string,
    facts: RemarkValues,
  ): CoachLine | undefined {
    const targets: [type: string, key: string][] = [[targetType, targetKey]]
    if (targetType === 'MOVE') targets.push(['MOVE', `${targetKey.split('.')[0]}.general`])
    targets.push(['GLOBAL', ''])
    for (const [type, key] of targets) {
      const lines = this.candidates(coach, locale, event, type, key, facts)
      const memoryKey = `review:${coachEvents[event].wireName}:${type}:${key}`
      if (lines.length) return this.picker.pickAvoidingRecent(lines, memoryKey)
    }
    return undefined
  }

  private lines(coach: string, locale: AppUiLocale): readonly CoachLine[] {
    return this.catalogue.reviewLines(coach, locale)
  }

  private candidates(
    coach: string,
    locale: AppUiLocale,
    event: CoachEvent,
    targetType: string,
    targetKey: string,
    facts: RemarkValues,
  ): readonly CoachLine[] {
    const { wireName } = coachEvents[event]
    return this.lines(coach, locale)
      .filter((line) => line.event === wireName && line.targetType === targetType && line.targetKey === targetKey)
      .flatMap((line) => fillLineTemplate(line, facts) ?? [])
  }
}

export function maximLines(lines: readonly CoachLine[], topics: readonly string[]): readonly CoachLine[] {
  return lines.filter(
    (line) =>
      line.event === 'maxim' && line.targetType === 'TOPIC' && topics.includes(line.targetKey) && !hasBlanks(line.text),
  )
}
