import { expect, test } from 'vitest'
import { LEVELS, levelOfRank, levelOfVisits } from './levels.ts'

test.each([
  ['30k', '30k'],
  ['24k', '25k'],
  ['12 kyu', '13k'],
  ['1k', '2k'],
  ['1D', '1d'],
  ['7d', '2d'],
  ['1p', '2d'],
])('%s plays as %s', (rank, level) => expect(levelOfRank(rank).rank).toBe(level))

test('every visit limit that callers use is a level of its own', () => {
  const ranks = [2, 8, 20, 24, 40, 64].map((visits) => levelOfVisits(visits).rank)
  expect(new Set(ranks).size).toBe(6)
  expect(ranks.at(0)).toBe(LEVELS[0]!.rank)
  expect(ranks.at(-1)).toBe(LEVELS.at(-1)!.rank)
})

test.each([[[8, 20, 40, 64]], [[8, 24, 64]]])(
  'levels that people choose lie in the middle between their neighbours: %j',
  (visits) => {
    const places = visits.map((limit) => LEVELS.indexOf(levelOfVisits(limit)))
    for (const [index, place] of places.slice(1, -1).entries()) {
      expect(Math.abs(place - (places[index]! + places[index + 2]!) / 2)).toBeLessThan(1)
    }
  },
)
