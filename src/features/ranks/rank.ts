import type { AppLocalizations } from '#core/l10n/table.ts'

export { ranks } from '#core/rating/ranks.ts'

export const weakestRank = '30k'

export function rankLabel(texts: AppLocalizations, rank: string): string {
  const grade = Number.parseInt(rank.slice(0, -1), 10) || 0
  return rank.endsWith('d') ? texts.xDan(grade) : texts.xKyu(grade)
}

export type RecommendedBoardSize = 9 | 13 | 19

/** Small boards are for those who still learn to finish a game. */
export function recommendedBoardSize(rank: string): RecommendedBoardSize {
  const kyu = rank.endsWith('k') ? Number.parseInt(rank, 10) : 0
  if (kyu >= 25) return 9
  return kyu >= 16 ? 13 : 19
}

/** On which board the player wants to play next, on this device. */
export const chosenBoardKey = 'settings.play_lobby_board_size'

export function recommendedBoardText(texts: AppLocalizations, rank: string): string {
  return texts.recommendedBoardX(texts.boardSizeX(recommendedBoardSize(rank)))
}
