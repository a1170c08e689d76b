import type { ReviewKeyPoint } from '#core/engine/key-move.ts'
import type { RemarkValues } from './vocabulary.ts'

/** What a scene knows about the moment on which the coach may remark. */
export interface RemarkContext {
  readonly facts: RemarkValues
  readonly data: RemarkValues
  /** The verdict on a problem may cut short the hint that was given for it. */
  readonly isVerdictOnProblem?: boolean
  /** A remark on a position that may have passed when its turn comes. */
  readonly isStillRelevant?: () => boolean
}

const known = (values: RemarkValues): RemarkValues =>
  Object.fromEntries(Object.entries(values).filter(([, value]) => value !== undefined && value !== null))

export interface ReviewRemarkFacts {
  /** From 1; 0 while the review is at no stop. */
  readonly stopIndex: number
  readonly stopCount: number
  readonly moveNumber?: number | undefined
  readonly playerColor?: string | undefined
  readonly winrateLossPct?: string | undefined
  readonly scoreLoss?: number | undefined
  readonly attempt?: number | undefined
  readonly accuracyPct?: string | undefined
  readonly estimatedRank?: string | undefined
  readonly blunderCount?: number | undefined
  readonly perspective?: string | undefined
}

export interface ReviewRemarkData {
  readonly reviewKeyPoints?: readonly ReviewKeyPoint[] | undefined
  readonly reviewRetryLeft?: boolean | undefined
  readonly reviewMaximTopics?: readonly string[] | undefined
  readonly reviewMaximStop?: number | undefined
}

/** `isStillRelevant` marks a remark on the position shown: it waits while the review introduces a step. */
export function reviewContext(
  facts: ReviewRemarkFacts,
  data: ReviewRemarkData = {},
  isStillRelevant?: () => boolean,
): RemarkContext {
  return { facts: known({ ...facts }), data: known({ ...data }), ...(isStillRelevant && { isStillRelevant }) }
}

export interface ProblemRemarkFacts {
  readonly difficulty: unknown
  readonly problemType: unknown
  readonly boardSize: number
  readonly playerToMove: unknown
  readonly mistakeCount: number
  readonly usedHelp: boolean
}

export function problemContext({ usedHelp, ...facts }: ProblemRemarkFacts): RemarkContext {
  return { facts, data: { usedHelp }, isVerdictOnProblem: true }
}

export interface LessonRemarkFacts {
  readonly lessonSlug: string
  readonly segmentKey?: string | undefined
  readonly segmentKind?: string | undefined
  readonly segmentCount?: number | undefined
}

export function lessonContext(facts: LessonRemarkFacts): RemarkContext {
  return { facts: known({ ...facts }), data: {} }
}

export interface PuzzlePathRemarkFacts {
  readonly streak: number
  readonly tierUp: boolean
  readonly levelInTier: number
}

export function puzzlePathContext(facts: PuzzlePathRemarkFacts): RemarkContext {
  return { facts: { ...facts }, data: {} }
}

/** A moment of a game against the coach, such as "start_black" or "finish_user_win". */
export const coachPlayInsight = (key: string): RemarkContext => ({ facts: { coachPlayInsight: key }, data: {} })

/** Something that happened on the board of a game against the coach, such as "low_liberties". */
export const coachPlayRemark = (key: string): RemarkContext => ({ facts: { coachPlayRemark: key }, data: {} })

/** A saying that fits the game, about one of the topics. */
export const coachPlayMaxim = (topics: readonly string[]): RemarkContext => ({
  facts: { coachPlayMaxim: topics.join(',') },
  data: {},
})

export const emptyContext: RemarkContext = { facts: {}, data: {} }
