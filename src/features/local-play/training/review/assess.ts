import type { EngineAnalysis } from '#core/engine/analysis.ts'
import { severityOf } from '#core/engine/review-formulas.ts'
import type { RecordMove } from '#core/go/game-record.ts'
import { type BoardPoint, samePoint } from '#core/go/stone.ts'
import { type AnalysisCandidate, candidateOf, isPass, type MoveAnalysis, passPoint } from '../data/analysis.ts'

/** Of moves other than its best the engine first has a guess, which is often far off. */
const isWellSeen = ({ visits }: AnalysisCandidate, index: number) => index === 0 || visits >= 15

/**
 * Judges a move by what the engine thought before and after it. Where it had considered the move itself well enough,
 * that counts: both thoughts then come from one search.
 */
export function assessTrainingMove(
  moveNumber: number,
  { color, point }: RecordMove,
  before: EngineAnalysis,
  after: EngineAnalysis,
): MoveAnalysis {
  const candidates = before.moves.map(candidateOf)
  const isPlayed = (move: BoardPoint) => (point ? samePoint(move, point) : isPass(move))
  const [best] = candidates
  const considered = candidates.find((move, index) => isPlayed(move) && isWellSeen(move, index))
  const winRateBefore = before.winrateBlack ?? 0.5
  const winRateAfter = after.winrateBlack ?? winRateBefore
  const loss = lostBy(color, winRateBefore, considered?.winRate ?? winRateAfter)
  const scoreLeadReached = considered?.scoreLead ?? after.scoreLeadBlack
  return {
    moveNumber,
    color,
    played: point,
    best: best && (isPass(best) ? passPoint : { column: best.column, row: best.row }),
    winRateBefore,
    winRateAfter,
    loss,
    grade: severityOf(loss) ?? 'good',
    playedIsBest: best !== undefined && isPlayed(best),
    scoreLeadBefore: before.scoreLeadBlack,
    scoreLeadAfter: after.scoreLeadBlack,
    scoreLoss:
      before.scoreLeadBlack === undefined || scoreLeadReached === undefined
        ? undefined
        : lostBy(color, before.scoreLeadBlack, scoreLeadReached),
    rechecked: false,
    bestLine: best?.line ?? [],
    punishLine: after.moves[0] ? candidateOf(after.moves[0]).line : [],
    candidates,
    excluded: false,
    pointsLoss: false,
  }
}

/** By whoever moved, of a value that is black's. */
const lostBy = (color: RecordMove['color'], before: number, after: number) =>
  Math.max(color === 'black' ? before - after : after - before, 0)

/** The moves that are known well enough to be kept as answers for practice. */
export const knownAnswers = (candidates: readonly AnalysisCandidate[]) =>
  candidates.filter(isWellSeen).filter(hasWinRate)

const hasWinRate = (move: AnalysisCandidate): move is AnalysisCandidate & { readonly winRate: number } =>
  !isPass(move) && move.winRate !== undefined
