import { expect, it } from 'vitest'
import { ratingScale } from './rating-chart.tsx'

it.each([
  { ratings: [1500, 1500], low: 1488, high: 1512, levels: [15] },
  { ratings: [1480, 1980], low: 1430, high: 2030, levels: [15, 17, 19] },
  { ratings: [0, 3800], low: -380, high: 4180, levels: [-3, 6, 15, 24, 33] },
])('reaches a little beyond $ratings and names a handful of ranks', ({ ratings, ...scale }) => {
  expect(ratingScale(ratings)).toEqual(scale)
})
