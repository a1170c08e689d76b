import { expect, test } from 'vitest'
import { wholeBoard } from '../shape/extent.ts'
import { boardGeometry } from '../shape/geometry.ts'
import { boardLayout } from '../shape/layout.ts'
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

test.each([
  ['a cut board', false, 0],
  ['a camera', true, 0],
  ['a camera, turned', true, 1],
])(
  'the keys begin in the middle of what %s shows, and return there when it moves away',
  (_, perspective, quarterTurns) => {
    const layout = boardLayout(
      { width: 500, height: 400, pixelRatio: 1 },
      {
        boardSize: 19,
        region: { top: 0, left: 12, bottom: 6, right: 18 },
        cropMargin: 0,
        quarterTurns,
        paddingFraction: 0.065,
        perspective,
        perspectiveCamera: true,
      },
    )
    const points = [null, at(13, 2), at(3, 16)].map((moved) => keyPoint(layout, moved))
    expect(points).toEqual([at(15, 3), at(13, 2), at(15, 3)])
  },
)
