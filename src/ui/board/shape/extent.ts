import { clamp } from '#core/clamp.ts'
import type { BoardPoint, BoardRegion } from '#core/go/stone.ts'

export function wholeBoard(boardSize: number): BoardRegion {
  return { top: 0, left: 0, bottom: boardSize - 1, right: boardSize - 1 }
}

export function isWholeBoard(extent: BoardRegion, boardSize: number): boolean {
  const last = boardSize - 1
  return extent.top === 0 && extent.left === 0 && extent.bottom === last && extent.right === last
}

export function contains(region: BoardRegion, { column, row }: BoardPoint): boolean {
  return column >= region.left && column <= region.right && row >= region.top && row <= region.bottom
}

/** `region` with `margin` more lines around it, as far as the board goes. */
export function widened(boardSize: number, region: BoardRegion | null, margin: number): BoardRegion {
  const last = boardSize - 1
  if (!region || last < 1) return wholeBoard(boardSize)
  const around = Math.max(0, margin)
  const [top, bottom] = range(region.top - around, region.bottom + around, last)
  const [left, right] = range(region.left - around, region.right + around, last)
  return { top, left, bottom, right }
}

/** The square part of the board that shows `region` with `margin` more lines around it. */
export function cropExtent(boardSize: number, region: BoardRegion | null, margin: number): BoardRegion {
  const last = boardSize - 1
  const { top, left, bottom, right } = widened(boardSize, region, margin)
  const span = Math.max(bottom - top, right - left)
  if (span >= last) return wholeBoard(boardSize)
  const start = (low: number, high: number) => clamp(Math.round((low + high - span) / 2), 0, last - span)
  const firstRow = start(top, bottom)
  const firstColumn = start(left, right)
  return { top: firstRow, left: firstColumn, bottom: firstRow + span, right: firstColumn + span }
}

function range(a: number, b: number, last: number): [low: number, high: number] {
  const low = clamp(a, 0, last)
  const high = clamp(b, 0, last)
  return low <= high ? [low, high] : [high, low]
}

/** What a double tap zooms onto: five lines each way, in a corner too. */
export function regionAround({ column, row }: BoardPoint, boardSize: number): BoardRegion {
  const middleRow = clamp(row, 2, boardSize - 3)
  const middleColumn = clamp(column, 2, boardSize - 3)
  return { top: middleRow - 2, left: middleColumn - 2, bottom: middleRow + 2, right: middleColumn + 2 }
}
