import { expect, test } from 'vitest'
import { countBoard, pointsOf } from './board-count.ts'
import { BoardPosition } from './board-position.ts'
import { parseBoardText } from './notation.ts'

// Black holds the left, white the right; D is shared, and a white stone lies dead in the corner.
const board = ['WB.W.', '.B.W.', 'BB.WW', '.B.W.', '.B.W.'].join('')
const position = new BoardPosition(5, { stones: parseBoardText(5, board) })
const corner = { column: 0, row: 0 }

test('points between the colours belong to nobody, those under dead stones to whoever took them', () => {
  expect(countBoard(position, [corner, corner])).toEqual({
    black: { stones: 6, territory: 4, dead: 0 },
    white: { stones: 6, territory: 4, dead: 1 },
  })
  expect(countBoard(position).black).toEqual({ stones: 6, territory: 2, dead: 0 })
})

test.each([
  ['chinese', 10, 16.5],
  ['aga', 10, 16.5],
  ['ing', 10, 16.5],
  ['japanese', 8, 11.5],
  ['korean', 8, 11.5],
] as const)('counts by the rules: %s', (rules, black, white) => {
  const count = countBoard(position, [corner])
  expect(pointsOf(count, { rules, komi: 6.5, captured: { black: 1, white: 3 } })).toEqual({ black, white })
})

test('an empty board belongs to nobody', () => {
  expect(countBoard(new BoardPosition(9)).black.territory).toBe(0)
})
