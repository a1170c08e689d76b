import { expect, test } from 'vitest'
import { candidate, testTable } from '#core/engine/test-table.ts'
import type { BoardPoint } from '#core/go/stone.ts'
import { findHints } from './hints.ts'
import { gameOf } from './teaching-record.ts'
import { testRecord } from './test-game.ts'

test.each([
  ['good', [3, 0, -1], 3],
  ['good, and one that loses too much', [3, -2, 0], 2],
  ['urgent, and two that only seemed as good', [20, 4, 5], 1],
])('of moves that are %s, a hint shows the good ones', async (_, leads, shown) => {
  const judge = (played: readonly (BoardPoint | undefined)[]) => ({
    moves: leads.map((_, column) => candidate(column, 2, { scoreLeadBlack: leads[0] })),
    scoreLeadBlack: leads[played.at(-1)?.column ?? 0],
  })
  const table = testTable({ judge }).newTable()
  expect(await findHints(table, gameOf(testRecord()), 'black', new AbortController().signal)).toHaveLength(shown)
})

test.each([
  ['while others have the engine is not looked for', true, 0],
  ['ends with the search that runs', false, 1],
])('a hint that is given up %s', async (_, isBefore, searches) => {
  const search = new AbortController()
  const judge = () => {
    search.abort()
    return { moves: [candidate(0, 2), candidate(1, 2), candidate(2, 2)] }
  }
  const { newTable, calls } = testTable({ judge })
  const table = newTable()
  const game = gameOf(testRecord())
  void table.ask(game.record, async () => isBefore && search.abort())
  await findHints(table, game, 'black', search.signal)
  expect(calls.filter((call) => call.startsWith('analyse'))).toHaveLength(searches)
})
