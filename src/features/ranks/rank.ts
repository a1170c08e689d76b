import type { AppLocalizations } from '#core/l10n/table.ts'
import { recommendedBoardSize } from '#core/rating/ranks.ts'

export { ranks, recommendedBoardSize } from '#core/rating/ranks.ts'

export const weakestRank = '30k'

export function rankLabel(texts: AppLocalizations, rank: string): string {
  const grade = Number.parseInt(rank.slice(0, -1), 10) || 0
  return rank.endsWith('d') ? texts.xDan(grade) : texts.xKyu(grade)
}

/** On which board the player wants to play next, on this device. */
export const chosenBoardKey = 'settings.play_lobby_board_size'

export function recommendedBoardText(texts: AppLocalizations, rank: string): string {
  return texts.recommendedBoardX(texts.boardSizeX(recommendedBoardSize(rank)))
}
