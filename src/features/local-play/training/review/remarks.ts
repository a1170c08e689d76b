import type { KeyMoveDetail } from '#core/engine/key-move.ts'
import type { BoardPosition } from '#core/go/board-position.ts'
import { formatPointLabel } from '#core/go/notation.ts'
import type { AppLocalizations } from '#core/l10n/table.ts'
import { moveNameLabel, nameOfMove } from '#features/review/move-names/name-of-move.ts'
import type { ShapeRule } from '#features/review/move-names/shapes.ts'
import { effectiveGrade, isPass, isReviewMistake, type MoveAnalysis } from '../data/analysis.ts'

interface Remarked {
  readonly move: MoveAnalysis
  /** The board before it. */
  readonly before: BoardPosition
  readonly detail: KeyMoveDetail | undefined
  /** Missing while they are on their way. */
  readonly shapes: readonly ShapeRule[] | undefined
}

/** What there is to say of a move beside its figures, a line each. */
export function moveRemarkLines({ move, before, detail, shapes }: Remarked, texts: AppLocalizations): string[] {
  const { color, played, best, playedIsBest, pointsLoss } = move
  const nameOf = (point: typeof played) => {
    const id = shapes && moveNameLabel(nameOfMove(shapes, before, color, point))
    return id && texts[id]
  }
  const remarks: string[] = []
  if (pointsLoss) remarks.push(texts.theGameWasNearlyDecidedSo)
  const playedName = nameOf(played)
  const bestName = !best || isPass(best) || playedIsBest ? undefined : nameOf(best)
  if (playedName && bestName) remarks.push(texts.shapeYouPlayedAXThe(playedName, bestName))
  else if (playedName) remarks.push(texts.shapeYouPlayedAX(playedName))
  else if (bestName) remarks.push(texts.theAiSuggestsAX(bestName))
  if (detail?.kind === 'onlyMove') remarks.push(texts.onlyXMoveSHoldHere(Math.max(detail.bestArea.length, 1), 8))
  if (detail?.endangered.length) remarks.push(texts.stonesInDanger)
  if (remarks.length && isReviewMistake(move)) remarks.push(texts.onDeviceEstimateNotReviewedBy)
  return remarks
}

export const titleOfMove = ({ moveNumber, color }: MoveAnalysis, texts: AppLocalizations) =>
  texts.moveXX(moveNumber, texts[color])

/** What a move cost and what would have been better, in one line. */
export function moveFigures(move: MoveAnalysis, boardSize: number, texts: AppLocalizations): string {
  const { played, best, playedIsBest, loss, scoreLoss = 0 } = move
  const labelOf = (point: typeof played) => point && formatPointLabel(boardSize, point.column, point.row)
  return [
    labelOf(played) ?? texts.pass,
    texts.winrateLossX((100 * loss).toFixed(1)),
    ...(scoreLoss >= 0.5 ? [texts.lostXPts(scoreLoss.toFixed(1))] : []),
    texts[effectiveGrade(move)],
    ...(best && !isPass(best) && !playedIsBest ? [texts.recommendedMoveX(labelOf(best)!)] : []),
  ].join(' · ')
}
