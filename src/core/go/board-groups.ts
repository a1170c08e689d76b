import type { BoardPosition } from './board-position.ts'
import { type BoardPoint, pointNumber, type StoneColor, samePoint } from './stone.ts'

/** Connected stones of one colour, and the empty points next to them. */
export interface BoardGroup {
  readonly color: StoneColor
  readonly stones: readonly BoardPoint[]
  readonly liberties: readonly BoardPoint[]
}

/** All groups, in the order in which their first stones were placed. */
export function boardGroups(position: BoardPosition): BoardGroup[] {
  const groups: BoardGroup[] = []
  const listed = new Set<number>()
  for (const { color, ...point } of position.listPlacedStones()) {
    if (listed.has(pointNumber(point, position.size))) continue
    const group = groupFrom(position, point, color)
    for (const stone of group.stones) listed.add(pointNumber(stone, position.size))
    groups.push(group)
  }
  return groups
}

/** The groups that a point touches, each once; for a stone these include its own. */
export function groupsBeside(position: BoardPosition, point: BoardPoint): BoardGroup[] {
  const groups: BoardGroup[] = []
  for (const next of neighbourPoints(position.size, point)) {
    const color = position.stoneAt(next.column, next.row)
    const isListed = groups.some(({ stones }) => stones.some((stone) => samePoint(stone, next)))
    if (color && !isListed) groups.push(groupFrom(position, next, color))
  }
  return groups
}

export function groupFrom(position: BoardPosition, start: BoardPoint, color: StoneColor): BoardGroup {
  const { size } = position
  const stones = [start]
  const liberties: BoardPoint[] = []
  const seen = new Set([pointNumber(start, size)])
  // The list grows while it is walked.
  for (const stone of stones) {
    for (const next of neighbourPoints(size, stone)) {
      const number = pointNumber(next, size)
      const nextColor = position.stoneAt(next.column, next.row)
      if (seen.has(number) || (nextColor && nextColor !== color)) continue
      seen.add(number)
      if (nextColor) stones.push(next)
      else liberties.push(next)
    }
  }
  return { color, stones, liberties }
}

/** The points next to this one: right, left, below, above. */
export function neighbourPoints(size: number, { column, row }: BoardPoint): BoardPoint[] {
  return [
    { column: column + 1, row },
    { column: column - 1, row },
    { column, row: row + 1 },
    { column, row: row - 1 },
  ].filter((point) => Math.min(point.column, point.row) >= 0 && Math.max(point.column, point.row) < size)
}

/** Names a group by its top left stone, the leftmost of its highest row: "3,15". */
export function groupKey(stones: readonly BoardPoint[]): string {
  const { column, row } = stones.reduce((first, stone) =>
    stone.row < first.row || (stone.row === first.row && stone.column < first.column) ? stone : first,
  )
  return `${column},${row}`
}
