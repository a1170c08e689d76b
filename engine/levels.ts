/** A player of some rank. */
export interface Level {
  readonly rank: string
  /** The visit limit that means this level where callers name a level so. */
  readonly visits: number
  /** On 19 lines small differences between players add up to more, so there the levels lie closer together. */
  readonly onSmallBoards: Skill
  readonly on19Lines: Skill
}

export interface Skill {
  /** Players without reading: which network they see with, and how they choose. Between two networks there are more. */
  readonly sight?: Sight
  /** How much is searched for a move, and for how long at most. */
  readonly playouts: number
  readonly seconds: number
}

export interface Sight {
  readonly network: number
  /** See `Taste`. */
  readonly clarity: number
  readonly floor: number
}

/** Who plays at first sight searches only to see that a game is over, or lost. */
const sight = (network: number, clarity = 1): Skill => ({
  sight: { network, clarity, floor: 0.1 },
  playouts: 100,
  seconds: 0.5,
})

/** Who has seen a few games begins like those who played them. */
export const OPENING: Sight = { network: 3.1, clarity: 1, floor: 0.1 }

const search = (playouts: number): Skill => ({ playouts, seconds: 1 })

const level = (rank: string, visits: number, onSmallBoards: Skill, on19Lines: Skill): Level => ({
  rank,
  visits,
  onSmallBoards,
  on19Lines,
})

/**
 * From one who has just learnt the rules to the best that the engine can do; each beats the one before in 3 of 4 games. People
 * choose among 8, 20, 40 and 64 visits, or 8, 24 and 64: each choice lies about half way between those beside it.
 */
export const LEVELS: readonly Level[] = [
  level('30k', 2, sight(0), sight(0.45)),
  level('25k', 8, sight(0.35), sight(0.7)),
  level('20k', 12, sight(1), sight(1.05)),
  level('16k', 16, sight(1.8), sight(1.4)),
  level('13k', 20, sight(3.2), sight(1.9)),
  level('10k', 22, sight(4.6, 1.4), sight(3.2)),
  level('8k', 24, sight(5.5, 2), sight(3.8, 1.1)),
  level('6k', 40, search(400), sight(4.7, 1.5)),
  level('4k', 48, search(1200), sight(5.3, 2.2)),
  level('2k', 52, search(2600), sight(5.8, 4)),
  level('1d', 56, search(9000), search(150)),
  level('2d', 64, search(Number.POSITIVE_INFINITY), search(Number.POSITIVE_INFINITY)),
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
