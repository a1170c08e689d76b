import type { Move } from '../../go/stone.ts'
import { KatagoEngineException } from '../exceptions.ts'
import type { EngineTable } from '../table.ts'
import { TimeLimitError, within } from '../time-limit.ts'
import { type AuthoritativeGameState, replayAuthoritativeMoves } from './game-state.ts'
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

const searchMs = 14_000

/** Asks whom each point of a game belongs to. */
export async function estimatePositionOwnership(
  table: EngineTable,
  state: AuthoritativeGameState,
): Promise<PositionEstimate> {
  const { boardSize: size, rules, komi, toPlay, initialStones: firstStones } = state
  const moves = state.moves.slice(0, state.moves.findLastIndex(({ point }) => point) + 1)
  const late = new TimeLimitError('Position estimate search timed out')
  const answer = await table.ask(
    { ...state, size, firstStones, moves },
    (engine) => within(searchMs, engine.ownership(toPlay), late, () => engine.interrupt()),
    { attempts: 1 },
  )
  if (!answer) throw table.failure ?? new KatagoEngineException('归属估计已取消')
  checkOwnershipAnswer(size, answer)

  const { values: ownership, winrateBlack: blackWinRate, scoreLeadBlack: lead } = answer
  const position = replayAuthoritativeMoves(state)
  const deadStones = findDeadStones(position, ownership)
  const { capturedBlack, capturedWhite } = state
  const score = countScore({ position, ownership, deadStones, rules, komi, capturedBlack, capturedWhite })
  return { ownership, deadStones, ...score, blackWinRate, lead }
}
