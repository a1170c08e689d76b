/** What a series is mixed by. */
export interface Mixable {
  /** What it asks for: capture, live, endgame … */
  readonly kind: string
  /** Problems that look alike have the same one. */
  readonly family?: string | undefined
}

/**
 * In an order that chance decides, but in which rare kinds come up more often than their number tells: who solves ten of
 * a grade meets most of what it has.
 */
export function mixed<T extends Mixable>(problems: readonly T[]): T[] {
  const counts = new Map<string, number>()
  for (const { kind } of problems) counts.set(kind, (counts.get(kind) ?? 0) + 1)
  return problems
    .map((problem) => ({ problem, place: -Math.log(1 - Math.random()) * Math.sqrt(counts.get(problem.kind)!) }))
    .sort((a, b) => a.place - b.place)
    .map(({ problem }) => problem)
}

/** Puts look-alikes of earlier problems behind all others: a series shows one of each family as long as there are enough. */
export function apart<T extends Mixable>(problems: readonly T[], shown: readonly T[] = []): T[] {
  const families = new Set(shown.map(({ family }) => family))
  const isFresh = ({ family }: T) => {
    const isNew = !family || !families.has(family)
    families.add(family)
    return isNew
  }
  const fresh = new Set(problems.filter(isFresh))
  return [...fresh, ...problems.filter((problem) => !fresh.has(problem))]
}
