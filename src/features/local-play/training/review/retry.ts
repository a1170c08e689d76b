import { isMistake, type JudgedGame, type JudgedMove } from '#core/engine/judged-move.ts'
import { TrainingGame, type TrainingReviewInput } from '../data/training-game.ts'
import type { RetryCheckpoint, TrainingSnapshot } from '../play/launch.ts'

/** So many moves later the second try is compared with the first, always on the player's turn. */
const retryWindow = (boardSize: number) => (boardSize < 13 ? 10 : boardSize < 19 ? 16 : 20)

/** Where a second try at one of the player's mistakes is measured; nothing when the game ended too soon after it. */
export function retryCheckpointFor(
  { moves }: Pick<JudgedGame, 'moves'>,
  move: JudgedMove,
  { config, human }: Pick<TrainingReviewInput, 'config' | 'human'>,
): RetryCheckpoint | undefined {
  const { moveNumber, color } = move
  if (color !== human || !isMistake(move)) return undefined
  const before = moveNumber - 1
  const moved = Math.min(retryWindow(config.boardSize), moves.length - before)
  const targetMoveCount = before + moved - (moved % 2)
  const baselineLead = moves[targetMoveCount - 1]?.after.scoreLeadBlack
  if (targetMoveCount <= before || baselineLead === undefined) return undefined
  return { moveNumber, targetMoveCount, baselineLead }
}

/** The game from a move of the review on: the player replaces his own move, or answers the engine's. */
export function practiceFromReviewMove(
  input: TrainingReviewInput,
  analysis: Pick<JudgedGame, 'moves'>,
  move: JudgedMove,
  bestRetryResults: Map<number, number>,
): TrainingSnapshot | undefined {
  const { config, human } = input
  const copiedMoves = move.color === human ? move.moveNumber - 1 : move.moveNumber
  const moves = input.moves.slice(0, copiedMoves)
  if (!new TrainingGame(config, human, moves).isHumansTurn) return undefined
  return { config, human, moves, copiedMoves, checkpoint: retryCheckpointFor(analysis, move, input), bestRetryResults }
}
