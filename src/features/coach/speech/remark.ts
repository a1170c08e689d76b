import type { ReviewKeyPoint } from '#core/engine/key-move.ts'
import type { BoardPoint, StoneColor } from '#core/go/stone.ts'
import type { PlainTextId } from '#core/l10n/table.ts'
import type { RuntimePosition } from '#core/position-features/runtime-position.ts'
import type { FeatureExposure, FeatureIntent } from '../feature-speech/speech-context.ts'
import type { CoachPathMoment } from './path-lines.ts'
import type { CoachEvent, CoachFactAuthority } from './vocabulary.ts'

/** Something that a coach may remark on, with what decides which line fits. */
export type Happening = LearningHappening | PathHappening | ProblemHappening | GameHappening | ReviewHappening

/** A happening on its way to the coach. */
export type Remark = Happening & {
  /** The same id is spoken of once. */
  readonly id: string
  readonly evidenceSource: CoachFactAuthority
  readonly seen?: SeenPosition | undefined
}

/**
 * What a remark may say of a game: the player's last move was good, or it was not; stones of theirs are lost unless they
 * are helped, are not yet safe, or can't be saved; only the endgame is left.
 */
export type Claim = 'praise' | 'blame' | 'danger' | 'unsettled' | 'lost' | 'calm'

/** The position that a remark is about. What there is to say about its stones goes before every other line. */
export interface SeenPosition {
  readonly position: RuntimePosition
  readonly phase: string
  readonly intent: FeatureIntent
  readonly exposure: FeatureExposure
  readonly perspective: StoneColor
  /** Only what stands around this point matters. */
  readonly near?: BoardPoint | undefined
  /** The line of play; what was said in another one is forgotten. */
  readonly branch: string
  /** What the lines at hand may not speak of, by the names of their rules. */
  readonly excludedRules?: readonly string[]
  /** Names a moment of which the coach speaks once. */
  readonly once?: string
  readonly isStillRelevant: () => boolean
  /** Asked before a line claims something of these stones that the board alone can't prove. */
  readonly holds?: (claim: Claim, stones: readonly BoardPoint[]) => Promise<boolean>
  /** Asked right before something is said: whether the coach may. */
  readonly claim?: () => Promise<boolean>
}

/** A lesson, a streak, the goal of the day. */
export interface LearningHappening {
  readonly about: 'learning'
  readonly event: CoachEvent
}

export interface PathHappening {
  readonly about: 'path'
  readonly event: CoachEvent
  readonly moment: CoachPathMoment
}

export interface ProblemHappening {
  readonly about: 'problem'
  readonly event: CoachEvent
  /** Its key: the verdict on a problem may cut short the hint that was given for it. */
  readonly problem: string
  /** What it asks for: "capture", "live", "endgame". */
  readonly task: string
  readonly usedHelp: boolean
}

/** In a game against the coach. */
export type GameHappening = GameMoment | BoardHappening | SayingHappening

/** A moment of the game, such as "start_black" or "finish_user_win". */
export interface GameMoment {
  readonly about: 'game'
  readonly event: CoachEvent
  readonly moment: string
}

/** Something that happened on the board, such as "low_liberties". */
export interface BoardHappening {
  readonly about: 'board'
  readonly event: CoachEvent
  readonly key: string
}

/** There is time for a saying about one of the topics. */
export interface SayingHappening {
  readonly about: 'saying'
  readonly event: CoachEvent
  readonly topics: readonly string[]
}

export type ReviewStep =
  | 'ready'
  | 'resume'
  | 'observe'
  | 'hint'
  | 'openHint'
  | 'challenge'
  | 'correct'
  | 'miss'
  | 'uncovered'
  | 'solution'
  | 'takeaway'
  | 'summary'
  | 'explainOnly'

export interface ReviewHappening {
  readonly about: 'review'
  readonly event: CoachEvent
  /** The review enters this step, and the coach introduces it. */
  readonly step?: ReviewStep
  readonly facts: ReviewFacts
  /** Why the move at hand was good or bad. */
  readonly keyPoints?: readonly ReviewKeyPoint[]
  /** The player may try once more. */
  readonly hasRetry?: boolean
  /** What a saying could be about. */
  readonly topics?: readonly string[]
  /** The grade of the move at hand and what it was about, as "blunder.endgame_loss". */
  readonly target?: string | undefined
  /** Facts that have a name in every language. */
  readonly names?: Readonly<Partial<Record<'playerColor' | 'perspective' | 'estimatedRank', PlainTextId | undefined>>>
}

/** What a line of a review can tell: "move {moveNumber}". */
export interface ReviewFacts {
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
  readonly phase?: string | undefined
  readonly stoneCount?: number | undefined
  readonly libertyCount?: number | undefined
}
