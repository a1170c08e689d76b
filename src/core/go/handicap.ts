import type { BoardPoint } from './stone.ts'

type Point = readonly [column: number, row: number]

const points9: readonly Point[] = [
  [2, 2],
  [6, 2],
  [2, 6],
  [6, 6],
  [4, 4],
]
const points13: readonly Point[] = [
  [3, 3],
  [9, 3],
  [3, 9],
  [9, 9],
  [6, 6],
]
const points19: readonly Point[] = [
  [3, 3],
  [15, 3],
  [3, 15],
  [15, 15],
  [9, 9],
  [3, 9],
  [9, 3],
  [9, 15],
  [15, 9],
]

/** Handicap stones of games with a coach; two of them stand in the upper corners. */
export function handicapPoints(size: number, count: number): BoardPoint[] {
  const points = size === 9 ? points9 : size === 13 ? points13 : points19
  return points.slice(0, Math.max(count, 0)).map(toBoardPoint)
}

/** Handicap stones of training games; two of them stand in opposite corners. */
export function handicapPointsBySize(size: number, count: number): BoardPoint[] {
  if (count < 2) return []
  const near = size === 9 ? 2 : 3
  const far = size - near - 1
  const middle = Math.floor(size / 2)
  const corners: Point[] = [
    [far, near],
    [near, far],
    [far, far],
    [near, near],
  ]
  const points = corners.slice(0, count)
  if (count >= 6) points.push([near, middle], [far, middle])
  if (count >= 8) points.push([middle, near], [middle, far])
  if (count === 5 || count === 7 || count >= 9) points.push([middle, middle])
  return points.map(toBoardPoint)
}

function toBoardPoint([column, row]: Point): BoardPoint {
  return { column, row }
}
