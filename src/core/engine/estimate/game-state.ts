import { BoardPosition } from '../../go/board-position.ts'
import type { RecordMove } from '../../go/game-record.ts'
import type { GameRule } from '../../go/rules.ts'
import type { Move, StoneColor } from '../../go/stone.ts'

/** Two online rooms, a game on this device, and a record with its variations. */
export type PositionEstimateSourceKind = 'managedAi' | 'assistedRealtime' | 'localAi' | 'recordReview'

/** A position with all that led to it; every estimate is made from one. */
export interface AuthoritativeGameState {
  readonly gameId: string
  readonly sourceKind: PositionEstimateSourceKind
  readonly moveNo: number
  readonly positionHash: string
  /** Of the rule by which this game may be estimated. */
  readonly revision: string
  readonly boardSize: number
  readonly rules: GameRule
  readonly komi: number
  readonly handicap: number
  /** All stones that stood before the first move, handicap stones too. */
  readonly initialStones: readonly Move[]
  readonly firstPlayer: StoneColor
  readonly moves: readonly RecordMove[]
  /** How many black stones have been captured, and how many white ones. */
  readonly capturedBlack: number
  readonly capturedWhite: number
  readonly toPlay: StoneColor
  readonly finished: boolean
}

/** Lets a state pass when it makes sense and its moves can be played; throws otherwise. */
export function checkGameState(state: AuthoritativeGameState): AuthoritativeGameState {
  const { boardSize, moveNo, moves, positionHash } = state
  if (![9, 13, 19].includes(boardSize)) throw new RangeError(`boardSize: ${boardSize}`)
  if (moveNo !== moves.length) throw new RangeError('moveNo must match the authoritative move list')
  if (positionHash === '') throw new RangeError('positionHash is required')
  replayAuthoritativeMoves(state)
  return state
}

export function replayAuthoritativeMoves(
  state: Pick<AuthoritativeGameState, 'boardSize' | 'rules' | 'firstPlayer' | 'initialStones' | 'moves'>,
): BoardPosition {
  const { boardSize, rules, firstPlayer, initialStones, moves } = state
  const position = new BoardPosition(boardSize, { toPlay: firstPlayer, stones: initialStones, rules })
  for (const { color, point } of moves) {
    if (!point) position.recordPass(color)
    else if (position.tryPlayStone(point.column, point.row, color).rejection) {
      throw new Error('Move history cannot be replayed')
    }
  }
  return position
}

export const authoritativeBoardStones = (state: AuthoritativeGameState): Move[] =>
  replayAuthoritativeMoves(state).listPlacedStones()

/** Whether an estimate of the one holds for the other. */
export const sameEstimateIdentity = (a: AuthoritativeGameState, b: AuthoritativeGameState): boolean =>
  a.moveNo === b.moveNo && a.positionHash === b.positionHash && a.revision === b.revision
