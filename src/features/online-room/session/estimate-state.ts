import { type AuthoritativeGameState, positionReached } from '#core/engine/estimate/game-state.ts'
import { pointNumber } from '#core/go/stone.ts'
import type { GameSession } from './game-session.ts'

/** Whether the room lets its players ask the engine how they stand. */
export const mayEstimate = ({ positionEstimate, status, moves, positionHash }: GameSession): boolean =>
  positionEstimate.allowed && status === 'playing' && moves.length > 0 && positionHash !== ''

/** The game for an estimate: only as the server has it, and only when its moves lead to its board. */
export function buildAuthoritativeGameState(session: GameSession): AuthoritativeGameState {
  const { positionEstimate, positionHash, boardSize, rules, komi, initialStones, moves, stones } = session
  if (!mayEstimate(session) || !rules) throw new Error('Position estimate is not available')
  if (moves.some(({ number }, index) => number !== index + 1)) {
    throw new Error('Authoritative move history is incomplete')
  }
  const state: AuthoritativeGameState = {
    size: boardSize,
    rules,
    komi,
    firstStones: initialStones,
    firstPlayer: moves[0]?.color ?? 'black',
    moves,
    positionHash,
    revision: positionEstimate.revision,
  }
  const { board, stones: replayed } = positionReached(state)
  const isSame =
    replayed.length === new Set(stones.map((stone) => pointNumber(stone, boardSize))).size &&
    stones.every(({ column, row, color }) => board.stoneAt(column, row) === color)
  if (!isSame) throw new Error('Move replay does not match the authoritative board')
  return state
}
