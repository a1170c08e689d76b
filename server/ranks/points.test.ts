import { expect, test } from 'vitest'
import { deltaOf, type FinishedGame, pointsAt, rankAt, valueOfRank, worthOf } from './points.ts'

test.each<[string, Partial<FinishedGame>, number]>([
  ['a win among equals on time', { result: 1 }, 10],
  ['a loss among equals on time', { result: 0 }, -10],
  ['a clear win over somebody stronger', { result: 1, rankGap: 3, reason: 'SCORE_CONFIRMED', margin: 45 }, 11],
  ['a narrow loss to somebody stronger', { result: 0, rankGap: 1, reason: 'SCORE_CONFIRMED', margin: 0.5 }, -9.51],
  ['a quick resignation to somebody weaker', { result: 0, rankGap: -1, reason: 'RESIGN', moveCount: 50 }, -11],
  ['a draw with somebody stronger', { result: 0.5, rankGap: 2, reason: 'DRAW_AGREED' }, 0.5],
])('%s', (_name, game, delta) => {
  const worth = worthOf({ result: 1, rankGap: 0, reason: 'CLOCK_TIMEOUT', moveCount: 120, ...game })
  expect(deltaOf(worth)).toBe(delta)
  expect(worth.capped).toBe(Math.abs(worth.performanceAdj + worth.rankGapAdj) > 1)
})

test.each([
  [valueOfRank('12k'), '12k', 50],
  [1899.99, '12k', 99.99],
  [1900, '11k', 0],
  [2999, '1k', 99],
  [3000, '1d', 0],
  [3950, '9d', 150],
  [0, '30k', 0],
])('the value %d is %s with %d points', (value, rank, points) => {
  expect([rankAt(value), pointsAt(value)]).toEqual([rank, points])
})
