import { ranks } from '#core/rating/ranks.ts'

/** A game against somebody of known strength. */
export interface Evidence {
  readonly rank: number
  /** 1 for a win, 0 for a loss. */
  readonly result: number
}

/** Between two neighbouring ranks the stronger side wins about three games of five. */
const steepness = 0.4
const enoughOpponents = 3
const manyOpponents = 6
/** How much less likely than the likeliest strength one may be and still belong to the range. */
const doubt = 0.5

function likelihood(strength: number, games: readonly Evidence[]): number {
  return games.reduce((sum, { rank, result }) => {
    const chance = 1 / (1 + Math.exp(-steepness * (strength - rank)))
    return sum + result * Math.log(chance) + (1 - result) * Math.log(1 - chance)
  }, 0)
}

/**
 * How strong somebody looks who had these results: the ranks that explain them about as well as the best one does. Who
 * has only won is at least as strong as whom they beat, and who has only lost at most as strong as whom they lost to.
 */
export function rangeOf(games: readonly Evidence[]) {
  if (games.length === 0) return undefined
  const beaten = games.filter(({ result }) => result > 0).map(({ rank }) => rank)
  const lostTo = games.filter(({ result }) => result < 1).map(({ rank }) => rank)
  const isBounded = beaten.length > 0 && lostTo.length > 0
  const likelihoods = ranks.map((_, strength) => likelihood(strength, games))
  const best = Math.max(...likelihoods)
  const likely = ranks.filter((_, strength) => likelihoods[strength]! >= best - doubt)
  const isMedium = isBounded && games.length >= manyOpponents
  return {
    minRank: isBounded ? likely[0] : beaten.length > 0 ? ranks[Math.max(...beaten)] : undefined,
    maxRank: isBounded ? likely.at(-1) : lostTo.length > 0 ? ranks[Math.min(...lostTo)] : undefined,
    lowerOpen: beaten.length === 0,
    upperOpen: lostTo.length === 0,
    confidence: isMedium ? 'MEDIUM' : 'LOW',
    sampleSufficient: games.length >= enoughOpponents,
  }
}
