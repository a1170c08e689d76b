/** How strong a player is, and how sure that is, on the scale of the Glicko-2 system. */
export interface Strength {
  readonly rating: number
  readonly deviation: number
  /** How much the player's results vary. */
  readonly volatility: number
}

export const newcomer: Strength = { rating: 1500, deviation: 350, volatility: 0.06 }

const scale = 173.7178
/** How quickly volatility may change. */
const tau = 0.5
const precision = 0.000001

/** A player's strength after one game, by one step of Glicko-2: 1 for a win, 0.5 for a draw, 0 for a loss. */
export function strengthAfter(
  { rating, deviation, volatility }: Strength,
  opponent: Pick<Strength, 'rating' | 'deviation'>,
  result: number,
): Strength {
  const phi = deviation / scale
  const weight = 1 / Math.sqrt(1 + (3 * (opponent.deviation / scale) ** 2) / Math.PI ** 2)
  const expected = expectedResult(rating, opponent)
  const variance = 1 / (weight ** 2 * expected * (1 - expected))
  const change = variance * weight * (result - expected)
  const sigma = newVolatility(phi, volatility, variance, change)
  const after = 1 / Math.sqrt(1 / (phi ** 2 + sigma ** 2) + 1 / variance)
  return {
    rating: rating + scale * after ** 2 * weight * (result - expected),
    deviation: scale * after,
    volatility: sigma,
  }
}

/** The share of games that a player should win against this opponent. */
function expectedResult(rating: number, opponent: Pick<Strength, 'rating' | 'deviation'>): number {
  const weight = 1 / Math.sqrt(1 + (3 * (opponent.deviation / scale) ** 2) / Math.PI ** 2)
  return 1 / (1 + Math.exp((-weight * (rating - opponent.rating)) / scale))
}

function newVolatility(phi: number, sigma: number, variance: number, change: number): number {
  const a = Math.log(sigma ** 2)
  const f = (x: number) => {
    const grown = phi ** 2 + variance + Math.exp(x)
    return (Math.exp(x) * (change ** 2 - grown)) / (2 * grown ** 2) - (x - a) / tau ** 2
  }
  let low = a
  let high: number
  if (change ** 2 > phi ** 2 + variance) high = Math.log(change ** 2 - phi ** 2 - variance)
  else {
    let steps = 1
    while (f(a - steps * tau) < 0) steps++
    high = a - steps * tau
  }
  let [atLow, atHigh] = [f(low), f(high)]
  while (Math.abs(high - low) > precision) {
    const middle = low + ((low - high) * atLow) / (atHigh - atLow)
    const atMiddle = f(middle)
    if (atMiddle * atHigh <= 0) [low, atLow] = [high, atHigh]
    else atLow /= 2
    ;[high, atHigh] = [middle, atMiddle]
  }
  return Math.exp(low / 2)
}
