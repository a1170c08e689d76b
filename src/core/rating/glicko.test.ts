import { expect, test } from 'vitest'
import { newcomer, strengthAfter } from './glicko.ts'

const known = { rating: 1500, deviation: 200, volatility: 0.06 }

test.each([
  ['a win moves a newcomer far', newcomer, newcomer, 1, 1662.31, 290.32],
  ['a loss as far down', newcomer, newcomer, 0, 1337.69, 290.32],
  ['a draw between equals changes nothing but the doubt', newcomer, newcomer, 0.5, 1500, 290.32],
  ['a win over somebody weaker counts less', known, { rating: 1400, deviation: 30 }, 1, 1563.56, 175.4],
] as const)('%s', (_name, player, opponent, result, rating, deviation) => {
  const after = strengthAfter(player, opponent, result)
  expect(after.rating).toBeCloseTo(rating, 1)
  expect(after.deviation).toBeCloseTo(deviation, 1)
})

test('a result that nobody expected makes a player less predictable', () => {
  const sure = { rating: 2200, deviation: 40, volatility: 0.06 }
  expect(strengthAfter(sure, { rating: 1200, deviation: 40 }, 0).volatility).toBeGreaterThan(0.06)
  expect(strengthAfter(sure, { rating: 1200, deviation: 40 }, 1).volatility).toBeLessThan(0.06001)
})
