import { stonesLost } from '../../go/game-position.ts'
import type { Move } from '../../go/stone.ts'
import { KatagoEngineException } from '../exceptions.ts'
import type { EngineTable } from '../table.ts'
import { TimeLimitError, within } from '../time-limit.ts'
import { type AuthoritativeGameState, positionReached } from './game-state.ts'
import { checkOwnershipAnswer, countScore, findDeadStones } from './score.ts'

export interface PositionEstimate {
  /** Row by row from the top left corner, from 1 (black's) to -1 (white's). */
  readonly ownership: readonly number[]
  readonly deadStones: readonly Move[]
  readonly blackScore: number
  /** Komi included. */
  readonly whiteScore: number
  readonly blackWinRate?: number
  /** In points; positive when black leads. */
  readonly lead?: number
}

const replayMs = (moves: number) => 8000 + 20 * moves
const searchMs = 14_000

/** Asks whom each point of a game belongs to. */
export async function estimatePositionOwnership(
  table: EngineTable,
  state: AuthoritativeGameState,
): Promise<PositionEstimate> {
  const { size, rules, komi } = state
  const { board: position, toPlay, moves: played } = positionReached(state)
  const moves = state.moves.slice(0, state.moves.findLastIndex(({ point }) => point) + 1)
  const once = { attempts: 1 }
  const replay = table.ask({ ...state, moves }, async () => {}, once)
  await within(replayMs(moves.length), replay, new TimeLimitError('Position estimate replay timed out'))
  const late = new TimeLimitError('Position estimate search timed out')
  const answer = await table.ask(
    { ...state, moves },
    (engine) => within(searchMs, engine.ownership(toPlay), late, () => engine.interrupt()),
    once,
  )
  if (!answer) throw table.failure ?? new KatagoEngineException('归属估计已取消')
  checkOwnershipAnswer(size, answer)

  const { values: ownership, winrateBlack: blackWinRate, scoreLeadBlack: lead } = answer
  const deadStones = findDeadStones(position, ownership)
  const captured = { black: stonesLost(played, 'black'), white: stonesLost(played, 'white') }
  const score = countScore({ position, ownership, deadStones, rules, komi, captured })
  return { ownership, deadStones, ...score, blackWinRate, lead }
}
