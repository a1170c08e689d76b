import { expect, it } from 'vitest'
import { BoardPosition } from '../go/board-position.ts'
import type { Move } from '../go/stone.ts'
import { playOut } from './play-out.ts'

/** X is the hunter, who has just moved; the drawing begins in the top left corner of a board of 9 lines. */
function positionOf(...rows: readonly string[]): BoardPosition {
  const stones = rows.flatMap((line, row) =>
    [...line].flatMap((sign, column): Move[] =>
      sign === '.' ? [] : [{ column, row, color: sign === 'X' ? 'black' : 'white' }],
    ),
  )
  return new BoardPosition(9, { stones })
}

it.each([
  ['a stone that can only run along the edge', ['.XO.', '..X.'], 2],
  ['a stone in a ladder', ['....', '..X.', '.XOX', '.XO.', '..X.'], 12],
  ['a stone in a net', ['.....', '..XX.', '.XO..', '.X.X.'], 4],
  ['a chain that gets out, but no further than the edge', ['......', '......', '...XOX', '...XOX', '....X.'], 8],
])('takes %s', (_, rows, least) => {
  const position = positionOf(...rows)
  const moves = playOut(position, 'black')
  expect(moves.length).toBeGreaterThanOrEqual(least)
  for (const { column, row, color } of moves) expect(position.placeStoneCaptures(column, row, color)).toBeDefined()
  expect(position.listPlacedStones().filter(({ color }) => color === 'white')).toEqual([])
})

it.each([
  ['nobody is caught', ['....', '.XO.']],
  ['a stone gets out', ['....', '..X.', '.XO.', '..X.']],
  ['the hunted side takes a hunter first', ['O.XOO', 'OXOXO', 'O...O']],
])('shows nothing when %s', (_, rows) => expect(playOut(positionOf(...rows), 'black')).toEqual([]))
