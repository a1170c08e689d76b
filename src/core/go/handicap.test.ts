import { expect, it } from 'vitest'
import { handicapPoints, handicapPointsBySize } from './handicap.ts'

const coach = handicapPoints
const training = handicapPointsBySize

it.each([
  [coach, 19, 0, ''],
  [coach, 19, 2, '3,3 15,3'],
  [coach, 19, 20, '3,3 15,3 3,15 15,15 9,9 3,9 9,3 9,15 15,9'],
  [coach, 13, 3, '3,3 9,3 3,9'],
  [coach, 9, 5, '2,2 6,2 2,6 6,6 4,4'],
  [training, 19, 1, ''],
  [training, 9, 2, '6,2 2,6'],
  [training, 13, 5, '9,3 3,9 9,9 3,3 6,6'],
  [training, 19, 7, '15,3 3,15 15,15 3,3 3,9 15,9 9,9'],
  [training, 19, 8, '15,3 3,15 15,15 3,3 3,9 15,9 9,3 9,15'],
  [training, 19, 9, '15,3 3,15 15,15 3,3 3,9 15,9 9,3 9,15 9,9'],
])('%o on %i lines, %i stones', (points, size, count, expected) => {
  expect(
    points(size, count)
      .map(({ column, row }) => `${column},${row}`)
      .join(' '),
  ).toBe(expected)
})
