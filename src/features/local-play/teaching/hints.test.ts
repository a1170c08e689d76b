import { expect, test } from 'vitest'
import { candidate, testTable } from '#core/engine/test-table.ts'
import type { BoardPoint } from '#core/go/stone.ts'
import { findHints } from './hints.ts'
import { gameOf } from './teaching-record.ts'
import { testRecord } from './test-game.ts'

test.each([
  ['good', [3, 2, 2], [0, 1, 2]],
  ['good, and one that loses too much', [3, -2, 2], [0, 2]],
  ['good, but for the one that seemed best', [-9, 3, 4], [2, 1]],
  ['urgent, and two that only seemed as good', [20, 4, 5], [0]],
])('of moves that are %s, a hint shows the good ones, the best first', async (_, leads, shown) => {
  const promised = Math.max(...leads)
  const judge = (played: readonly (BoardPoint | undefined)[]) => ({
    moves: leads.map((_, column) => candidate(column, 2, { scoreLeadBlack: promised })),
    scoreLeadBlack: leads[played.at(-1)?.column ?? 0],
  })
  const table = testTable({ judge }).newTable()
  const hints = await findHints(table, gameOf(testRecord()), 'black', new AbortController().signal)
  expect(hints.map(({ points: [point] }) => point?.column)).toEqual(shown)
})

test.each([
  ['comes first where stones gain nothing', 0.2, [undefined, 1, 2]],
  ['gives way to a stone that gains something', 0.6, [1, undefined, 2]],
])('a pass that the engine would choose %s', async (_, gain, shown) => {
  const judge = (played: readonly (BoardPoint | undefined)[]) => ({
    moves: [-1, 1, 2].map((column) => candidate(column, 2, { scoreLeadBlack: 5 })),
    scoreLeadBlack: 5 + (played.at(-1)?.column === 1 ? gain : 0),
  })
  const { newTable } = testTable({ judge })
  const hints = await findHints(newTable(), gameOf(testRecord()), 'black', new AbortController().signal)
  expect(hints.map(({ points: [point] }) => point?.column)).toEqual(shown)
})

test('hints are good in points also where the game is decided: they are looked for as if it were even', async () => {
  const { newTable, calls } = testTable({ judge: () => ({ scoreLeadBlack: 40 }) })
  const game = gameOf(testRecord())
  await findHints(newTable(), game, 'black', new AbortController().signal)
  const { size, rules, komi } = game.record
  expect(calls).toContain(`reset ${size} ${rules} ${komi + 40}`)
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
