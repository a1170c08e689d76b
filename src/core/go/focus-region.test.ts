import { expect, it } from 'vitest'
import { stones } from './fixtures/board-picture.ts'
import { focusRegionAround } from './focus-region.ts'

const corner = stones('..XO.........', 'XXXO.........', 'OOOO.........', '.............')

it.each([
  ['a small board whole', 9, [], { column: 0, row: 0 }, [0, 0, 8, 8]],
  ['everything after a pass', 19, corner, undefined, [0, 0, 18, 18]],
  ['the enclosed corner and what encloses it', 19, corner, { column: 0, row: 0 }, [0, 0, 3, 4]],
  ['four lines around a point in the open', 19, corner, { column: 16, row: 9 }, [5, 12, 13, 18]],
  [
    'the area beyond a dead group inside',
    13,
    stones('.O.XO.', 'XXXXO.', 'OOOOO.'),
    { column: 2, row: 0 },
    [0, 0, 3, 5],
  ],
] as const)('shows %s', (_, size, placed, point, [top, left, bottom, right]) => {
  expect(focusRegionAround(size, placed, point)).toEqual({ top, left, bottom, right })
})
