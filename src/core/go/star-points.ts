import type { BoardPoint } from './stone.ts'

/** The inner lines on which star points lie. */
const starLines: Readonly<Record<number, readonly number[]>> = {
  5: [2],
  9: [2, 4, 6],
  13: [3, 6, 9],
  19: [3, 9, 15],
}

export function starPointsFor(boardSize: number): BoardPoint[] {
  const lines = starLines[boardSize] ?? []
  const points = lines.flatMap((column) => lines.map((row) => ({ column, row })))
  // Small boards have no star points on the sides.
  const middle = (boardSize - 1) / 2
  return boardSize === 19 ? points : points.filter(({ column, row }) => (column === middle) === (row === middle))
}
