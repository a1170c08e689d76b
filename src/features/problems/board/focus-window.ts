import { clamp } from '#core/clamp.ts'
import type { BoardPoint, BoardRegion } from '#core/go/stone.ts'

/** The smallest region that holds the points; undefined without any. */
export function boundsOf(points: readonly BoardPoint[]): BoardRegion | undefined {
  if (points.length === 0) return undefined
  const rows = points.map((point) => point.row)
  const columns = points.map((point) => point.column)
  return {
    top: Math.min(...rows),
    left: Math.min(...columns),
    bottom: Math.max(...rows),
    right: Math.max(...columns),
  }
}

export const isOnBoard = ({ column, row }: BoardPoint, size: number) =>
  column >= 0 && row >= 0 && column < size && row < size

/**
 * A square part of the board with some room around what happens in it; undefined where the whole board shows as well.
 * Scattered stones get more room than a crowd.
 */
export function focusWindow(
  size: number,
  allPoints: readonly BoardPoint[],
  { widest = Math.max(9, size - 2), fewest = 2 }: { readonly widest?: number; readonly fewest?: number } = {},
): BoardRegion | undefined {
  const points = allPoints.filter((point) => isOnBoard(point, size))
  const bounds = boundsOf(points)
  if (size <= 1 || !bounds || points.length < fewest) return undefined
  const height = bounds.bottom - bounds.top + 1
  const width = bounds.right - bounds.left + 1
  const extent = Math.max(height, width)
  const density = points.length / (height * width)

  let room = extent >= 5 && extent <= 10 ? 2 : 1
  if (density < 0.3) room += 1
  if (density > 0.72) room -= 1
  if (points.length <= 4 && extent <= 6) room = Math.max(1, room - 1)
  const least = extent <= 4 ? 5 : extent <= 8 ? 7 : 9
  const side = Math.max(extent + 2 * clamp(room, 1, 3), least)
  if (side >= size || side > widest) return undefined

  const start = (low: number, high: number) => clamp(Math.round((low + high - side) / 2), 0, size - side)
  const top = start(bounds.top, bounds.bottom)
  const left = start(bounds.left, bounds.right)
  return { top, left, bottom: top + side - 1, right: left + side - 1 }
}
