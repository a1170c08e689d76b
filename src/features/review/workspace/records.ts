import type { Outlook } from '#core/engine/analysis.ts'
import { type JudgedMove, worstMistakes } from '#core/engine/judged-move.ts'
import { winRateFor } from '#core/engine/review-formulas.ts'
import type { RecordMove } from '#core/go/game-record.ts'
import { formatPointLabel } from '#core/go/notation.ts'
import type { BoardPoint, StoneColor } from '#core/go/stone.ts'
import type { AppLocalizations } from '#core/l10n/table.ts'
import type { ReviewKeyMove } from '../analysis.ts'
import type { ReviewPhrases, Standing } from '../phrases.ts'
import { fewestPoints } from '../remarks.ts'

/** What is said of points: whole ones from ten on, else with one digit. */
const pointsText = (points: number) => (points < 9.95 ? points.toFixed(1).replace('.0', '') : points.toFixed(0))

/** Where a move was played, as "D16". */
export const pointText = (
  point: BoardPoint | undefined,
  boardSize: number,
  texts: Pick<AppLocalizations, 'passMove'>,
) => (point ? formatPointLabel(boardSize, point.column, point.row) : texts.passMove)

export const titleOfPlay = (
  moveNumber: number,
  { color, point }: RecordMove,
  boardSize: number,
  texts: AppLocalizations,
) => texts.moveWithDetails(moveNumber, texts[color], pointText(point, boardSize, texts))

type Loss = Pick<JudgedMove, 'winrateLoss' | 'scoreLoss'>

/** What a move cost, in short: in a close game it may be chances alone. */
export const lossFigure = ({ winrateLoss, scoreLoss = 0 }: Loss): string =>
  scoreLoss < fewestPoints ? `${Math.round(100 * winrateLoss)}%` : pointsText(scoreLoss)

/** The same in words. */
export const lossWords = (
  { winrateLoss, scoreLoss = 0 }: Loss,
  texts: Pick<AppLocalizations, 'winrateLossX'>,
  phrases: Pick<ReviewPhrases, 'cost'>,
): string =>
  scoreLoss < fewestPoints ? texts.winrateLossX((100 * winrateLoss).toFixed(1)) : phrases.cost(pointsText(scoreLoss))

/**
 * The three moves that somebody should look at first, in the order of the game: where it turned, and what cost the most.
 * Whose game it is sees their own mistakes.
 */
export function movesToLookAt<T extends JudgedMove>(
  keyMoves: readonly T[],
  { viewer, turningPoint }: { viewer?: StoneColor | undefined; turningPoint?: number | undefined },
): T[] {
  return worstMistakes(keyMoves, viewer)
    .sort((a, b) => Number(b.moveNumber === turningPoint) - Number(a.moveNumber === turningPoint))
    .slice(0, 3)
    .sort((a, b) => a.moveNumber - b.moveNumber)
}

/** Who is ahead, and how clearly, by black's chances. */
export function standingOf(winrateBlack: number): { readonly standing: Standing; readonly leader?: StoneColor } {
  const leader = winrateBlack > 0.5 ? 'black' : 'white'
  const rate = winRateFor(leader, winrateBlack)
  if (rate < 0.6) return { standing: 'even' }
  return { standing: rate < 0.85 ? 'ahead' : 'far', leader }
}

/** What a better move is worth, as black's chances and lead: "57% +3.4". */
export function candidateFigures({ winrateBlack, scoreLeadBlack }: Outlook): string {
  const lead = scoreLeadBlack !== undefined && `${scoreLeadBlack >= 0 ? '+' : ''}${scoreLeadBlack.toFixed(1)}`
  return [winrateBlack !== undefined && `${Math.round(100 * winrateBlack)}%`, lead].filter(Boolean).join(' ')
}

/** The move whose loss is the greatest, by points or by chances; of equal ones the first. */
export function biggestMistakeOf(keyMoves: readonly ReviewKeyMove[], byPoints: boolean): ReviewKeyMove | undefined {
  const loss = ({ scoreLoss, winrateLoss }: ReviewKeyMove) => (byPoints ? scoreLoss : winrateLoss) ?? -1
  return keyMoves.reduce<ReviewKeyMove | undefined>(
    (best, move) => (best && loss(move) <= loss(best) ? best : move),
    undefined,
  )
}
