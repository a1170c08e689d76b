const byWord: Readonly<Record<string, number>> = { beginner: 10, intermediate: 20, advanced: 25 }

/** How strong a player is, from 0, 30 kyu, to 38, 9 dan; undefined for what is no rank. */
export function strengthIndexForRank(rank: string | undefined): number | undefined {
  const text = rank?.trim().toLowerCase() ?? ''
  const [, grade, letter] = /^([1-9]\d?)([kd])$/.exec(text) ?? []
  const number = Number(grade)
  if (letter === 'k') return number <= 30 ? 30 - number : undefined
  if (letter === 'd') return number <= 9 ? 29 + number : undefined
  return Object.hasOwn(byWord, text) ? byWord[text] : undefined
}
