import { expect, test } from 'vitest'
import type { MistakeKind } from '#core/engine/key-move.ts'
import { BoardPosition } from '#core/go/board-position.ts'
import { parseBoardText } from '#core/go/notation.ts'
import { whyOf } from './why.ts'

/** Black plays at the top, one point from the left corner; the rest of the board is empty. */
function whyNot(better: readonly [column: number, row: number], kind: MistakeKind, rows: readonly string[]) {
  const text = rows.map((row) => row.padEnd(9, '.')).join('')
  const board = new BoardPosition(9, { stones: parseBoardText(9, text.padEnd(81, '.'))! })
  const [column, row] = better
  const move = { color: 'black', point: { column: 1, row: 0 }, candidates: [{ points: [{ column, row }], visits: 50 }] }
  return whyOf({ kind, bestArea: [] }, move as Parameters<typeof whyOf>[1], board)
}

test.each<[string, string, readonly string[]]>([
  ['puts itself in atari', 'selfAtari', ['..W', '.W.']],
  ['joins a stone that is in atari already', 'value', ['B.W', 'WW.']],
  ['takes a ko', 'value', ['W.W', 'BW.']],
])('a stone that %s: %s', (_, reason, rows) => {
  expect(whyNot([6, 6], 'general', rows).reason).toBe(reason)
})

test('a move far away is not called the right area because another good one was near', () => {
  expect(whyNot([2, 1], 'wrongPoint', []).reason).toBe('nearby')
  expect(whyNot([6, 6], 'wrongPoint', []).reason).toBe('elsewhere')
})

test('stones in atari are called saved only where they can’t be chased to death', () => {
  const empty = ['', '', '']
  expect(whyNot([5, 4], 'general', [...empty, '....W', '...WB', '....W']).reason).toBe('save')
  expect(whyNot([5, 8], 'general', [...empty, '', '', '', '', '....W', '...WB']).reason).toBe('value')
})
