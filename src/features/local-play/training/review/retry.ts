import { isReviewMistake, type MoveAnalysis, type TrainingAnalysis } from '../data/analysis.ts'
import { TrainingGame, type TrainingReviewInput } from '../data/training-game.ts'
import type { RetryCheckpoint, TrainingLaunch } from '../play/launch.ts'

/** So many moves later the second try is compared with the first, always on the player's turn. */
const retryWindow = (boardSize: number) => (boardSize < 13 ? 10 : boardSize < 19 ? 16 : 20)

/** Where a second try at one of the player's mistakes is measured; nothing when the game ended too soon after it. */
export function checkpointFor(
  { moves }: TrainingAnalysis,
  move: MoveAnalysis,
  { config, human }: Pick<TrainingReviewInput, 'config' | 'human'>,
): RetryCheckpoint | undefined {
  const { moveNumber, color } = move
  if (color !== human || !isReviewMistake(move)) return undefined
  const before = moveNumber - 1
  const moved = Math.min(retryWindow(config.boardSize), moves.length - before)
  const targetMoves = before + moved - (moved % 2)
  const baselineLead = moves[targetMoves - 1]?.scoreLeadAfter
  if (targetMoves <= before || baselineLead === undefined) return undefined
  return { moveNumber, targetMoves, baselineLead }
}

/** The game from a move of the review on: the player replaces his own move, or answers the engine's. */
export function launchFrom(
  input: TrainingReviewInput,
  analysis: TrainingAnalysis,
  move: MoveAnalysis,
  bestResults: Map<number, number>,
): TrainingLaunch | undefined {
  const { config, human } = input
  const copiedMoves = move.color === human ? move.moveNumber - 1 : move.moveNumber
  const moves = input.moves.slice(0, copiedMoves)
  if (!new TrainingGame(config, human, moves).isHumansTurn) return undefined
  return { config, human, moves, copiedMoves, checkpoint: checkpointFor(analysis, move, input), bestResults }
}
