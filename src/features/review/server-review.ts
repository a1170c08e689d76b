import type { Line, Outlook } from '#core/engine/analysis.ts'
import { gradeOf, type JudgedMove, lossesBetween, lossOf } from '#core/engine/judged-move.ts'
import { sgfColorLetter } from '#core/go/sgf-text.ts'
import type { BoardPoint } from '#core/go/stone.ts'
import { type PlayedGame, type ReviewAnalysis, reviewOf } from './analysis.ts'
import type { CandidateMove, GameAnalysisResult, KeyMove, PvMove } from './analysis-result.ts'
import { type Why, whyOf, whyOfKeyPoints } from './why.ts'

/** What the server says of a game, as every review tells it. */
export function readServerReview(result: GameAnalysisResult, game: PlayedGame): ReviewAnalysis {
  const { moves, size } = game.record
  const curve: (Outlook | undefined)[] = Array.from({ length: moves.length + 1 }, () => undefined)
  for (const { moveNumber, ...outlook } of result.winrateCurve) {
    if (moveNumber >= 0 && moveNumber < curve.length) curve[moveNumber] = outlook
  }
  const told = toldOnce(result.keyMoves)
  const assessed = new Map(
    result.review?.moveAssessments?.flatMap((each) =>
      each.evidenceStatus === 'valid' ? [[each.moveNumber, each]] : [],
    ),
  )
  const whys = new Map<number, Why>()
  const judged = moves.flatMap(({ color, point }, index): JudgedMove | [] => {
    const moveNumber = index + 1
    const [before, after] = [curve[index], curve[moveNumber]]
    const keyMove = told.get(moveNumber)
    const isOfGame = keyMove?.color.toUpperCase().startsWith(sgfColorLetter(color)) && isAt(keyMove, point)
    const candidates = isOfGame ? keyMove!.candidates.map(lineOf) : []
    if (keyMove && isOfGame) {
      const { detail, keyPoints = [] } = keyMove
      const { board } = game.positions[index]!
      whys.set(moveNumber, detail ? whyOf(detail, { color, point, candidates }, board) : whyOfKeyPoints(keyPoints))
    }
    if (before?.winrateBlack === undefined || after?.winrateBlack === undefined) return []
    const lost = assessed.get(moveNumber) ?? lossesBetween(color, before, after)
    const { winrateLoss, scoreLoss } = lossOf({ candidates, point }, lost)
    const { severity = 'unknown', punishLine = [], keyPoints } = isOfGame ? keyMove! : {}
    return {
      moveNumber,
      color,
      ...(point && { point }),
      before,
      after,
      winrateLoss,
      scoreLoss,
      grade: severity === 'unknown' ? 'good' : gradeOf(size, winrateLoss, scoreLoss),
      candidates,
      punishment: punishLine.map(pointOf),
      keyPoints,
      rechecked: result.review !== undefined,
    }
  })
  return reviewOf(game, {
    by: result.review ? 'review' : 'quick',
    specKey: result.specKey,
    ...(result.specKey === 'quick-v1' && { isUnguided: true }),
    curve,
    moves: judged,
    whys,
    swings: result.intervalSwings.map(({ fromMoveNumber, toMoveNumber }) => ({
      fromMove: fromMoveNumber,
      toMove: toMoveNumber,
    })),
  })
}

/** A move of which two things are told is not spoken of. */
function toldOnce(keyMoves: readonly KeyMove[]): ReadonlyMap<number, KeyMove> {
  const told = new Map<number, KeyMove>()
  const doubtful = new Set<number>()
  for (const keyMove of keyMoves) {
    const known = told.get(keyMove.moveNumber)
    if (known && JSON.stringify(known) !== JSON.stringify(keyMove)) doubtful.add(keyMove.moveNumber)
    told.set(keyMove.moveNumber, keyMove)
  }
  for (const moveNumber of doubtful) told.delete(moveNumber)
  return told
}

const isAt = ({ pass, row, col }: KeyMove, point: BoardPoint | undefined) =>
  point ? !pass && row === point.row && col === point.column : pass

export const pointOf = ({ row, col, pass }: CandidateMove | PvMove): BoardPoint | undefined =>
  pass || row === undefined || col === undefined ? undefined : { column: col, row }

export const lineOf = (candidate: CandidateMove): Line => ({
  points: [pointOf(candidate), ...candidate.pv.slice(1).map(pointOf)],
  visits: 0,
  winrateBlack: candidate.winrateBlack,
  scoreLeadBlack: candidate.scoreLeadBlack,
})
