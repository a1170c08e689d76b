import { type BoardGroup, boardGroups, neighbourPoints } from './board-groups.ts'
import { BoardPosition } from './board-position.ts'
import { type BoardPoint, type BoardRegion, type Move, numberedPoint, pointNumber } from './stone.ts'

const maxEmptyPoints = 12

/** Shows the fight around a point: the smallest enclosed area that it lies in, or else its surroundings. */
export function focusRegionAround(size: number, stones: readonly Move[], point?: BoardPoint): BoardRegion {
  if (size <= 9 || !point) return { top: 0, left: 0, bottom: size - 1, right: size - 1 }
  const area = smallestAreaWith(point, new BoardPosition(size, { stones }))
  return area ? regionOf(size, area, 1) : regionOf(size, [point], 4)
}

function regionOf(size: number, points: readonly BoardPoint[], margin: number): BoardRegion {
  const rows = points.map((point) => point.row)
  const columns = points.map((point) => point.column)
  return {
    top: Math.max(Math.min(...rows) - margin, 0),
    left: Math.max(Math.min(...columns) - margin, 0),
    bottom: Math.min(Math.max(...rows) + margin, size - 1),
    right: Math.min(Math.max(...columns) + margin, size - 1),
  }
}

interface Area {
  readonly points: ReadonlySet<number>
  readonly emptyPoints: number
  readonly groupSize: number
  readonly firstStone: number
}

function smallestAreaWith(point: BoardPoint, position: BoardPosition): BoardPoint[] | undefined {
  const { size } = position
  const groups = boardGroups(position)
  const [best] = groups
    .flatMap((group) => enclosedArea(position, groups, group) ?? [])
    .filter((area) => area.points.has(pointNumber(point, size)))
    .sort((a, b) => a.emptyPoints - b.emptyPoints || b.groupSize - a.groupSize || a.firstStone - b.firstStone)
  return best && Array.from(best.points, (number) => numberedPoint(number, size))
}

/**
 * Where a group can spread to without crossing the opponent's stones, with the stones that stop it. Opposing groups
 * without a liberty outside are part of the inside.
 */
function enclosedArea(position: BoardPosition, groups: readonly BoardGroup[], group: BoardGroup): Area | undefined {
  const { size } = position
  const numberOf = (point: BoardPoint) => pointNumber(point, size)
  const firstStone = Math.min(...group.stones.map(numberOf))
  const inside = new Map(group.stones.map((stone) => [numberOf(stone), stone]))
  const opponents = new Set(groups.filter((other) => other.color !== group.color))
  const border = new Set<number>()
  let emptyPoints = 0

  for (let growing = true; growing; ) {
    border.clear()
    // The map grows while it is walked.
    for (const point of inside.values()) {
      for (const next of neighbourPoints(size, point)) {
        const number = numberOf(next)
        if (inside.has(number)) continue
        const color = position.stoneAt(next.column, next.row)
        if (color && color !== group.color) border.add(number)
        else {
          inside.set(number, next)
          if (!color && ++emptyPoints > maxEmptyPoints) return undefined
        }
      }
    }
    growing = false
    for (const other of opponents) {
      const enclosed =
        other.stones.some((stone) => border.has(numberOf(stone))) &&
        other.liberties.every((liberty) => inside.has(numberOf(liberty)))
      if (!enclosed) continue
      for (const stone of other.stones) inside.set(numberOf(stone), stone)
      opponents.delete(other)
      growing = true
    }
  }
  if (border.size === 0 || emptyPoints === 0) return undefined
  return { points: new Set([...inside.keys(), ...border]), emptyPoints, groupSize: group.stones.length, firstStone }
}
