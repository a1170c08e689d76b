import { isMistake, type JudgedMove, missedPointOf } from '#core/engine/judged-move.ts'
import { type KeyMoveDetail, lostElsewhere } from '#core/engine/key-move.ts'
import { severityOf } from '#core/engine/review-formulas.ts'
import type { BoardPosition } from '#core/go/board-position.ts'
import { formatPointLabel } from '#core/go/notation.ts'
import type { BoardPoint, StoneColor } from '#core/go/stone.ts'
import type { AppLocalizations } from '#core/l10n/table.ts'
import { moveNameLabel, nameOfMove } from './move-names/name-of-move.ts'
import type { ShapeRule } from './move-names/shapes.ts'
import type { ReviewPhrases } from './phrases.ts'
import { whyOf } from './why.ts'

interface Remarked {
  readonly move: JudgedMove
  /** The board before it. */
  readonly before: BoardPosition
  readonly detail: KeyMoveDetail | undefined
  /** Missing while they are on their way. */
  readonly shapes: readonly ShapeRule[] | undefined
  /** Whose game it is. */
  readonly viewer: StoneColor
}

/** Why a move was a mistake, in a sentence; nothing where there was no better one. */
export function whySentence(
  { move, before, detail, viewer }: Omit<Remarked, 'shapes'>,
  phrases: ReviewPhrases,
): string | undefined {
  const best = missedPointOf(move)
  if (!detail || !best) return undefined
  const { reason, count } = whyOf(detail, move, before)
  const better = formatPointLabel(before.size, best.column, best.row)
  return phrases.why({ reason, count, better, own: move.color === viewer })
}

/** What there is to say of a move beside its figures, a line each. */
export function moveRemarkLines(remarked: Remarked, texts: AppLocalizations, phrases: ReviewPhrases): string[] {
  const { move, before, detail, shapes, viewer } = remarked
  const { color, point, grade, winrateLoss } = move
  const nameOf = (point: BoardPoint | undefined) => {
    const id = shapes && moveNameLabel(nameOfMove(shapes, before, color, point))
    return id && texts[id]
  }
  const remarks: string[] = []
  if (isMistake(move) && grade !== severityOf(winrateLoss) && isDecided(move))
    remarks.push(texts.theGameWasNearlyDecidedSo)
  const playedName = nameOf(point)
  const best = missedPointOf(move)
  const bestName = best && nameOf(best)
  const better = bestName !== playedName && bestName
  // The sentences about a played shape speak to who played it.
  if (playedName && color !== viewer) remarks.push(playedName, ...(better ? [texts.theAiSuggestsAX(better)] : []))
  else if (playedName && better) remarks.push(texts.shapeYouPlayedAXThe(playedName, better))
  else if (playedName) remarks.push(texts.shapeYouPlayedAX(playedName))
  else if (bestName) remarks.push(texts.theAiSuggestsAX(bestName))
  const isOnly = detail?.kind === 'onlyMove'
  if (isOnly) remarks.push(texts.onlyXMoveSHoldHere(detail.bestArea.length || 1, lostElsewhere))
  const why = whySentence(remarked, phrases)
  // The same in other words.
  const isSaid = isOnly && whyOf(detail, move, before).reason === 'only'
  if (why && !isSaid) remarks.push(why)
  if (detail?.endangered.length) remarks.push(texts.stonesInDanger)
  return remarks
}

const isDecided = ({ before: { winrateBlack = 0.5 } }: JudgedMove) => winrateBlack < 0.1 || winrateBlack > 0.9

export const titleOfMove = ({ moveNumber, color }: JudgedMove, texts: AppLocalizations) =>
  texts.moveXX(moveNumber, texts[color])

/** An engine is never surer than that: less is not told as a loss. */
export const fewestPoints = 0.5

/** What a move cost, in chances and in points. */
export const lossFacts = (
  { winrateLoss, scoreLoss = 0 }: Pick<JudgedMove, 'winrateLoss' | 'scoreLoss'>,
  texts: AppLocalizations,
): readonly string[] => [
  texts.winrateLossX((100 * winrateLoss).toFixed(1)),
  ...(scoreLoss >= fewestPoints ? [texts.lostXPts(scoreLoss.toFixed(1))] : []),
]

/** What a move cost and what would have been better, in one line. */
export function moveFigures(move: JudgedMove, boardSize: number, texts: AppLocalizations): string {
  const { point } = move
  const best = missedPointOf(move)
  const labelOf = ({ column, row }: BoardPoint) => formatPointLabel(boardSize, column, row)
  return [
    point ? labelOf(point) : texts.pass,
    ...lossFacts(move, texts),
    texts[move.grade],
    ...(best ? [texts.recommendedMoveX(labelOf(best))] : []),
  ].join(' · ')
}
