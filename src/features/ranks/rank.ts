import type { AppLocalizations } from '#core/l10n/table.ts'

const countTo = (last: number) => Array.from({ length: last }, (_, index) => index + 1)

/** A rank as it is stored and sent: "30k" to "1k", then "1d" to "9d". All of them, the weakest first. */
export const ranks: readonly string[] = [
  ...countTo(30)
    .reverse()
    .map((kyu) => `${kyu}k`),
  ...countTo(9).map((dan) => `${dan}d`),
]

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

export function recommendedBoardText(texts: AppLocalizations, rank: string): string {
  return texts.recommendedBoardX(texts.boardSizeX(recommendedBoardSize(rank)))
}
