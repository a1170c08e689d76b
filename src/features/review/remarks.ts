import { bestPointOf, isBestMove, isMistake, type JudgedMove } from '#core/engine/judged-move.ts'
import type { KeyMoveDetail } from '#core/engine/key-move.ts'
import { severityOf } from '#core/engine/review-formulas.ts'
import type { BoardPosition } from '#core/go/board-position.ts'
import { formatPointLabel } from '#core/go/notation.ts'
import type { BoardPoint } from '#core/go/stone.ts'
import type { AppLocalizations } from '#core/l10n/table.ts'
import { moveNameLabel, nameOfMove } from './move-names/name-of-move.ts'
import type { ShapeRule } from './move-names/shapes.ts'

interface Remarked {
  readonly move: JudgedMove
  /** The board before it. */
  readonly before: BoardPosition
  readonly detail: KeyMoveDetail | undefined
  /** Missing while they are on their way. */
  readonly shapes: readonly ShapeRule[] | undefined
}

/** What there is to say of a move beside its figures, a line each. */
export function moveRemarkLines({ move, before, detail, shapes }: Remarked, texts: AppLocalizations): string[] {
  const { color, point, grade, winrateLoss } = move
  const nameOf = (point: BoardPoint | undefined) => {
    const id = shapes && moveNameLabel(nameOfMove(shapes, before, color, point))
    return id && texts[id]
  }
  const remarks: string[] = []
  if (isMistake(move) && grade !== severityOf(winrateLoss) && isDecided(move))
    remarks.push(texts.theGameWasNearlyDecidedSo)
  const playedName = nameOf(point)
  const best = isBestMove(move) ? undefined : bestPointOf(move)
  const bestName = best && nameOf(best)
  if (playedName && bestName) remarks.push(texts.shapeYouPlayedAXThe(playedName, bestName))
  else if (playedName) remarks.push(texts.shapeYouPlayedAX(playedName))
  else if (bestName) remarks.push(texts.theAiSuggestsAX(bestName))
  if (detail?.kind === 'onlyMove') remarks.push(texts.onlyXMoveSHoldHere(Math.max(detail.bestArea.length, 1), 8))
  if (detail?.endangered.length) remarks.push(texts.stonesInDanger)
  if (remarks.length && isMistake(move)) remarks.push(texts.onDeviceEstimateNotReviewedBy)
  return remarks
}

const isDecided = ({ before: { winrateBlack = 0.5 } }: JudgedMove) => winrateBlack < 0.1 || winrateBlack > 0.9

export const titleOfMove = ({ moveNumber, color }: JudgedMove, texts: AppLocalizations) =>
  texts.moveXX(moveNumber, texts[color])

/** What a move cost and what would have been better, in one line. */
export function moveFigures(move: JudgedMove, boardSize: number, texts: AppLocalizations): string {
  const { point, winrateLoss, scoreLoss = 0 } = move
  const best = isBestMove(move) ? undefined : bestPointOf(move)
  const labelOf = ({ column, row }: BoardPoint) => formatPointLabel(boardSize, column, row)
  return [
    point ? labelOf(point) : texts.pass,
    texts.winrateLossX((100 * winrateLoss).toFixed(1)),
    ...(scoreLoss >= 0.5 ? [texts.lostXPts(scoreLoss.toFixed(1))] : []),
    texts[move.grade],
    ...(best ? [texts.recommendedMoveX(labelOf(best))] : []),
  ].join(' · ')
}
