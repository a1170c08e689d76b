import { expect, test } from 'vitest'
import { wholeBoard } from '../shape/extent.ts'
import { boardGeometry } from '../shape/geometry.ts'
import { keyPoint, pointBeside } from './key-cursor.tsx'

const at = (column: number, row: number) => ({ column, row })

test.each([
  ['lead to the point beside', 0, at(4, 4), 'ArrowUp', at(4, 3)],
  ['lead nowhere over the edge', 0, at(0, 4), 'ArrowLeft', at(0, 4)],
  ['follow what the player sees on a turned board', 1, at(4, 4), 'ArrowRight', at(4, 3)],
  ['leave other keys alone', 0, at(4, 4), 'Tab', undefined],
])('arrow keys %s', (_, quarterTurns, from, key, to) => {
  expect(pointBeside(boardGeometry(360, 9, wholeBoard(9), quarterTurns), from, key)).toEqual(to)
})

test('the keys begin in the middle of what is shown, and return there when it moves away', () => {
  const corner = boardGeometry(360, 19, { top: 0, left: 12, bottom: 6, right: 18 })
  expect([null, at(13, 2), at(3, 3)].map((moved) => keyPoint(corner, moved))).toEqual([at(15, 3), at(13, 2), at(15, 3)])
})
