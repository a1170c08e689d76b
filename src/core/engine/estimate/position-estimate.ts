import type { Move } from '../../go/stone.ts'
import type { EngineClient } from '../engine-client.ts'
import { KatagoEngineException } from '../exceptions.ts'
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

const replayMs = 8000
const replayMsPerMove = 20
const searchMs = 14_000

/** Plays a game into the engine and asks whom each point belongs to. */
export async function estimatePositionOwnership(
  engine: EngineClient,
  state: AuthoritativeGameState,
  signal?: AbortSignal,
): Promise<PositionEstimate> {
  const { boardSize, rules, komi, toPlay } = state
  const limited = <T>(milliseconds: number, work: Promise<T>, message: string) =>
    within(milliseconds, work, new TimeLimitError(message), () => engine.interrupt())

  const moves = state.moves.slice(0, state.moves.findLastIndex(({ point }) => point) + 1)
  const replay = replayIntoEstimateEngine(engine, { ...state, moves }, signal)
  await limited(replayMs + moves.length * replayMsPerMove, replay, 'Position estimate replay timed out')
  const answer = await limited(searchMs, engine.ownership(boardSize, toPlay), 'Position estimate search timed out')
  requireWanted(signal)
  checkOwnershipAnswer(boardSize, answer)

  const { values: ownership, winrateBlack: blackWinRate, scoreLeadBlack: lead } = answer
  const position = replayAuthoritativeMoves(state)
  const deadStones = findDeadStones(position, ownership)
  const { capturedBlack, capturedWhite } = state
  const score = countScore({ position, ownership, deadStones, rules, komi, capturedBlack, capturedWhite })
  return { ownership, deadStones, ...score, blackWinRate, lead }
}

async function replayIntoEstimateEngine(engine: EngineClient, state: AuthoritativeGameState, signal?: AbortSignal) {
  await engine.reset(state.boardSize, state.rules, state.komi)
  for (const { color, ...point } of state.initialStones) await engine.play(color, point)
  for (const { color, point } of state.moves) {
    requireWanted(signal)
    await engine.play(color, point)
  }
}

function requireWanted(signal?: AbortSignal) {
  if (signal?.aborted) throw new KatagoEngineException('归属估计已取消')
}
