import { clamp } from '../clamp.ts'
import type { BoardPoint, BoardRegion } from '../go/stone.ts'

/** The eight ways in which a board can be turned and mirrored; the server's names for them. */
export const transformIds = [
  'identity',
  'rotate-90',
  'rotate-180',
  'rotate-270',
  'mirror',
  'mirror-rotate-90',
  'mirror-rotate-180',
  'mirror-rotate-270',
] as const
export type ProblemOrientation = (typeof transformIds)[number]

type Turn = (row: number, column: number, last: number) => readonly [row: number, column: number]

const turns: Readonly<Record<ProblemOrientation, Turn>> = {
  identity: (row, column) => [row, column],
  'rotate-90': (row, column, last) => [column, last - row],
  'rotate-180': (row, column, last) => [last - row, last - column],
  'rotate-270': (row, column, last) => [last - column, row],
  mirror: (row, column, last) => [row, last - column],
  'mirror-rotate-90': (row, column, last) => [last - column, last - row],
  'mirror-rotate-180': (row, column, last) => [last - row, column],
  'mirror-rotate-270': (row, column) => [column, row],
}

export function orientPoint<T extends BoardPoint>(point: T, size: number, orientation: ProblemOrientation): T {
  const last = size - 1
  const [row, column] = turns[orientation](point.row, point.column, last)
  const onBoard = (line: number) => clamp(line, 0, last)
  return { ...point, column: onBoard(column), row: onBoard(row) }
}

export function orientRegion(region: BoardRegion, size: number, orientation: ProblemOrientation): BoardRegion {
  const corners = [
    orientPoint({ column: region.left, row: region.top }, size, orientation),
    orientPoint({ column: region.right, row: region.bottom }, size, orientation),
  ]
  const rows = corners.map((corner) => corner.row)
  const columns = corners.map((corner) => corner.column)
  return {
    top: Math.min(...rows),
    left: Math.min(...columns),
    bottom: Math.max(...rows),
    right: Math.max(...columns),
  }
}

/** The same key and seed always give the same orientation; other seeds spread over all eight. */
export function pickProblemOrientation(key: string, seed: number): ProblemOrientation {
  let hash = seed | 0
  for (let index = 0; index < key.length; index++) hash = Math.imul(hash ^ key.charCodeAt(index), 0x01000193)
  hash = Math.imul(hash ^ (hash >>> 15), 0x85ebca6b)
  return transformIds[((hash ^ (hash >>> 13)) >>> 0) % transformIds.length]!
}
