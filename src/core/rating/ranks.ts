const countTo = (last: number) => Array.from({ length: last }, (_, index) => index + 1)

/** A rank as it is stored and sent: "30k" to "1k", then "1d" to "9d". All of them, the weakest first. */
export const ranks: readonly string[] = [
  ...countTo(30)
    .reverse()
    .map((kyu) => `${kyu}k`),
  ...countTo(9).map((dan) => `${dan}d`),
]

/** 0 for 30k, 29 for 1k, 30 for 1d; undefined for what is no rank. */
export function rankIndex(rank: string | null | undefined): number | undefined {
  const index = ranks.indexOf(rank ?? '')
  return index < 0 ? undefined : index
}

/** The board on which somebody of this strength learns most. */
export function recommendedBoardSize(rank: string): 9 | 13 | 19 {
  const kyu = rank.endsWith('k') ? Number.parseInt(rank, 10) : 0
  if (kyu >= 25) return 9
  return kyu >= 16 ? 13 : 19
}

/** From the one to the other, both included; the weaker one comes first. */
export const ranksBetween = (weakest: string, strongest: string): readonly string[] =>
  ranks.slice(ranks.indexOf(weakest), ranks.indexOf(strongest) + 1)
