import type { BoardPoint, BoardRegion } from '#core/go/stone.ts'
import { contains } from './extent.ts'

export interface Offset {
  readonly x: number
  readonly y: number
}

/** Where the lines of a square board lie, in CSS pixels. */
export interface BoardGeometry {
  readonly side: number
  readonly boardSize: number
  readonly extent: BoardRegion
  readonly quarterTurns: number
  /** Device pixels in a CSS pixel: lines and stones lie on whole ones. */
  readonly pixelRatio: number
  readonly margin: number
  readonly cell: number
  readonly stoneRadius: number
}

export function boardGeometry(
  side: number,
  boardSize: number,
  extent: BoardRegion,
  quarterTurns = 0,
  paddingFraction = 0.065,
  pixelRatio = 1,
): BoardGeometry {
  const margin = side * paddingFraction
  const cell = (side - 2 * margin) / Math.max(1, extent.right - extent.left, extent.bottom - extent.top)
  return {
    side,
    boardSize,
    extent,
    quarterTurns: quarterTurns & 3,
    pixelRatio,
    margin,
    cell,
    stoneRadius: 0.44 * cell,
  }
}

/**
 * The place of a point, which may lie between two lines or beyond the edge. Only places turn with the board: light,
 * wood and writing stay upright.
 */
export function placeOf(geometry: BoardGeometry, column: number, row: number): Offset {
  const { side, margin, cell, extent, pixelRatio } = geometry
  const { x, y } = turned(
    margin + (column - extent.left) * cell,
    margin + (row - extent.top) * cell,
    side,
    geometry.quarterTurns,
  )
  return { x: Math.round(x * pixelRatio) / pixelRatio, y: Math.round(y * pixelRatio) / pixelRatio }
}

/** The point under a place, or null in the margin. */
export function pointAt(geometry: BoardGeometry, place: Offset): BoardPoint | null {
  const { side, margin, cell, extent } = geometry
  const { x, y } = turned(place.x, place.y, side, 4 - geometry.quarterTurns)
  const point = {
    column: extent.left + Math.floor((x - margin) / cell + 0.5),
    row: extent.top + Math.floor((y - margin) / cell + 0.5),
  }
  return contains(extent, point) ? point : null
}

/** Turns a place clockwise about the middle of a square. */
export function turned(x: number, y: number, side: number, quarterTurns: number): Offset {
  switch (quarterTurns & 3) {
    case 1:
      return { x: side - y, y: x }
    case 2:
      return { x: side - x, y: side - y }
    case 3:
      return { x: y, y: side - x }
    default:
      return { x, y }
  }
}
