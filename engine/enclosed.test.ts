import { expect, test } from 'vitest'
import { Board } from './board.ts'
import { settleGroups } from './enclosed.ts'
import { BLACK, EMPTY, POINTS, pointAt, WHITE } from './points.ts'

/** A drawing (x black, o white) with a map of owners on which small letters are in doubt. */
function draw(drawing: string) {
  const rows = drawing.trim().split('\n')
  const board = new Board(rows.length)
  const owners = new Float32Array(POINTS)
  rows.forEach((row, y) => {
    ;[...row.replaceAll(' ', '')].forEach((mark, x) => {
      const colour = { x: BLACK, o: WHITE }[mark.toLowerCase()] ?? EMPTY
      if (colour === EMPTY) return
      board.play(pointAt(x, y), colour)
      owners[pointAt(x, y)] = (colour === BLACK ? 1 : -1) * (mark === mark.toLowerCase() ? 0.3 : 0.95)
    })
  })
  return { board, owners }
}

const race = `
  . X . O X . . . .
  o X X O X X X O .
  . o X O X . X X O
  . o o X X X X O .
  . x o o o o o o o
  x x x x x O X O X
  . x O O O X X X X
  . O . O . O X . X
  . . . O . O O X .`

test.each([
  ['dies between walls that stand', race.replaceAll('o', 'O'), false, -0.95],
  ['stays open while its walls are in doubt themselves', race, true, 0.15],
])('a group %s', (_, drawing, races, owner) => {
  const { board, owners } = draw(drawing)
  expect(settleGroups(board, owners, BLACK)).toBe(races)
  expect(owners[pointAt(0, 5)]).toBeCloseTo(owner)
})

test('stones that are surely taken stay so while the rest of their group lives', () => {
  const { board, owners } = draw(`
    . X . X . O O O X
    X . . X O . O X .
    X X X O O . O X X
    . X O O . O X . X
    . . X O O O X X .
    O X X X O O O X .
    X X X X X O X X X
    O O O O X O O X .
    . . . O X O O O X`)
  const taken = pointAt(2, 4)
  for (let point = 0; point < POINTS; point++) if (board.chain[point] === board.chain[taken]) owners[point] = -0.95
  settleGroups(board, owners, WHITE)
  expect(owners[taken]).toBeCloseTo(-0.95)
  expect(owners[pointAt(0, 1)]).toBeCloseTo(0.95)
})
