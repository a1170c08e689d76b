import type { RecordMove } from '#core/go/game-record.ts'
import type { StoneColor } from '#core/go/stone.ts'
import type { TrainingConfig } from '../data/config.ts'

/** Where a second try is compared with the game as it was. */
export interface RetryCheckpoint {
  /** The move that is tried again. */
  readonly moveNumber: number
  /** So many moves from the start of the game, both sides'. */
  readonly targetMoveCount: number
  /** Black's lead in the reviewed game at that point. */
  readonly baselineLead: number
}

/** What the game page is opened with: a new game, one that waited, or one that begins in the middle of another. */
export interface TrainingSnapshot {
  readonly config: TrainingConfig
  /** Chosen by the configuration when it is missing. */
  readonly human?: StoneColor
  readonly moves?: readonly RecordMove[]
  readonly practice?: boolean
  readonly copiedMoves?: number
  /** The engine takes its time, the more the stronger it is. */
  readonly isUnhurried?: boolean
  /** On boards of more than 12 lines a tap only proposes a point, and a second one plays it; on others a tap plays. */
  readonly proposesFirst?: boolean
  /** The game comes from the disk. */
  readonly savedAt?: Date
  readonly checkpoint?: RetryCheckpoint | undefined
  /** The most points won by move number; the review that started the tries sees what becomes of them. */
  readonly bestRetryResults?: Map<number, number>
}
