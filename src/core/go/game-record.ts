import type { GameRule } from './rules.ts'
import type { BoardPoint, Move, StoneColor } from './stone.ts'

/** A game from its first position on, wherever it was written down. */
export interface GameRecord {
  readonly size: number
  readonly rules: GameRule
  readonly komi: number
  /** What stood there before the first move. */
  readonly firstStones: readonly Move[]
  readonly firstPlayer: StoneColor
  readonly moves: readonly RecordMove[]
}

export interface RecordMove {
  readonly color: StoneColor
  /** Missing for a pass. */
  readonly point?: BoardPoint
}
