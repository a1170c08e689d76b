/** How a player of some rank plays. */
export interface Level {
  readonly rank: string
  /** The visit limit that means this level where callers name a level so. */
  readonly visits: number
  /** Players without reading: which network they see with, and how they choose. Between two networks there are more. */
  readonly sight?: { readonly network: number; readonly clarity: number; readonly floor: number }
  /** How much is searched for a move, and for how long at most. */
  readonly playouts: number
  readonly seconds: number
}

/** So much must be searched to see that a game is over, or lost. */
const WATCHING = { playouts: 100, seconds: 0.5 }

const sight = (rank: string, visits: number, network: number, clarity = 1, floor = 0.1): Level => ({
  rank,
  visits,
  sight: { network, clarity, floor },
  ...WATCHING,
})

/** From one who has just learnt the rules to the best that the engine can do. */
export const LEVELS: readonly Level[] = [
  sight('30k', 2, 0),
  sight('25k', 8, 0.5),
  sight('20k', 12, 1),
  sight('17k', 16, 1.5),
  sight('14k', 20, 2),
  sight('11k', 24, 3),
  sight('8k', 32, 4),
  sight('5k', 40, 5),
  { rank: '3k', visits: 48, playouts: 100, seconds: 1 },
  { rank: '1k', visits: 56, playouts: 500, seconds: 1.5 },
  { rank: '1d', visits: 64, playouts: Number.POSITIVE_INFINITY, seconds: 1 },
]

/** The strongest level that a visit limit reaches. */
export const levelOfVisits = (visits: number): Level => LEVELS.findLast((level) => level.visits <= visits) ?? LEVELS[0]!

/** Ranks as one number: the higher, the stronger. */
function heightOf(rank: string): number {
  const [, number, kind] = /^(\d+)\s*([kdp])/i.exec(rank) ?? []
  if (!number) throw new Error(`No such rank: ${rank}`)
  return kind!.toLowerCase() === 'k' ? 1 - Number(number) : Number(number)
}

/** The level that comes nearest to a rank such as "12k" or "1d". */
export function levelOfRank(rank: string): Level {
  const height = heightOf(rank)
  const distance = (level: Level) => Math.abs(heightOf(level.rank) - height)
  return LEVELS.reduce((best, level) => (distance(level) < distance(best) ? level : best))
}
