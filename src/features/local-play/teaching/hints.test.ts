import { expect, test } from 'vitest'
import { testTable } from '#core/engine/test-table.ts'
import { findHints } from './hints.ts'
import { gameOf } from './teaching-record.ts'
import { testRecord } from './test-game.ts'

test.each([
  [
    'good',
    [
      [90, 3],
      [20, 0],
      [10, -1],
    ],
    3,
  ],
  [
    'good, and one that loses too much',
    [
      [90, 3],
      [20, -2],
      [10, 0],
    ],
    2,
  ],
])('of moves that are %s, a hint shows the good ones', async (_, moves, shown) => {
  const judge = () => ({
    moves: moves.map(([visits, scoreLeadBlack], x) => ({
      points: [{ column: x, row: 2 }],
      visits: visits!,
      scoreLeadBlack,
    })),
  })
  const table = testTable({ judge }).newTable()
  expect(await findHints(table, gameOf(testRecord()), 'black')).toHaveLength(shown)
})
