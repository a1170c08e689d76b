import { expect, test } from 'vitest'
import { BoardPosition } from '#core/go/board-position.ts'
import type { BoardPoint, Move } from '#core/go/stone.ts'
import { whyOf } from './why.ts'

const at = (column: number, row: number): BoardPoint => ({ column, row })
const corner: Move = { ...at(0, 0), color: 'black' }
const beside: Move = { ...at(0, 1), color: 'white' }

test.each<[string, readonly Move[], string]>([
  ['two liberties before', [corner], 'selfAtari'],
  ['one liberty before', [corner, beside], 'value'],
])('a move is blamed for the atari of stones that had %s: %s', (_, stones, reason) => {
  const endangered = [at(0, 0), at(1, 0)]
  const detail = { kind: 'general', bestArea: [], capturable: [], savable: [], endangered } as const
  const move = { color: 'black', point: at(1, 0), candidates: [] } as const
  expect(whyOf(detail, move, new BoardPosition(9, { stones })).reason).toBe(reason)
})
