/** How a player of some rank plays. */
export interface Level {
  readonly rank: string
  /** The visit limit that means this level where callers name a level so. */
  readonly visits: number
  /** Players without reading: which network they see with, and how they choose. Between two networks there are more. */
  readonly sight?: Sight
  /** How much is searched for a move on 9 lines, and for how long at most. */
  readonly playouts: number
  readonly seconds: number
}

interface Sight {
  readonly network: number
  /** See `Taste`. */
  readonly clarity: number
  readonly floor: number
}

/** So much must be searched to see that a game is over, or lost. */
const WATCHING = { playouts: 100, seconds: 0.5 }

const sight = (rank: string, visits: number, network: number, clarity = 1): Level => ({
  rank,
  visits,
  sight: { network, clarity, floor: 0.1 },
  ...WATCHING,
})

const search = (rank: string, visits: number, playouts: number): Level => ({ rank, visits, playouts, seconds: 1 })

/** From one who has just learnt the rules to the best that the engine can do; each beats the one before in 3 of 4 games. */
export const LEVELS: readonly Level[] = [
  sight('30k', 2, 0),
  sight('25k', 8, 0.35),
  sight('20k', 12, 1),
  sight('16k', 16, 1.8),
  sight('13k', 20, 3.2),
  sight('10k', 24, 4.6, 1.4),
  sight('8k', 28, 5.5, 2),
  search('6k', 32, 400),
  search('4k', 40, 1200),
  search('2k', 48, 3000),
  search('1d', 56, 7500),
  search('2d', 64, Number.POSITIVE_INFINITY),
]

/** The strongest level that a visit limit reaches. */
export const levelOfVisits = (visits: number): Level => LEVELS.findLast((level) => level.visits <= visits) ?? LEVELS[0]!

/** Ranks as one number, from kyu over dan to professionals: the higher, the stronger. */
function heightOf(rank: string): number {
  const [, number, kind] = /^(\d+)\s*([kdp])/i.exec(rank) ?? []
  if (!number) throw new Error(`No such rank: ${rank}`)
  return { k: 1 - Number(number), d: Number(number), p: 9 + Number(number) }[kind!.toLowerCase()]!
}

/** The level that comes nearest to a rank such as "12k" or "1d". */
export function levelOfRank(rank: string): Level {
  const height = heightOf(rank)
  const distance = (level: Level) => Math.abs(heightOf(level.rank) - height)
  return LEVELS.reduce((best, level) => (distance(level) < distance(best) ? level : best))
}
