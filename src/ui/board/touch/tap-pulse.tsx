import './tap-pulse.css'
import type { BoardPoint } from '#core/go/stone.ts'
import { type BoardGeometry, placeOf } from '../shape/geometry.ts'

/** Two rings that run out from a tapped point, on a board that is laid out `enlarged` times. */
export function TapPulse({
  geometry,
  point,
  enlarged,
}: {
  geometry: BoardGeometry
  point: BoardPoint
  enlarged: number
}) {
  const { cell, stoneRadius } = geometry
  const { x, y } = placeOf(geometry, point.column, point.row)
  const radius = 1.9 * stoneRadius
  const style = {
    left: (x - radius) * enlarged,
    top: (y - radius) * enlarged,
    width: 2 * radius * enlarged,
    borderWidth: Math.max(2, 0.07 * cell) * enlarged,
  }
  return (
    <>
      <span className="board-pulse" style={style} />
      <span className="board-pulse board-pulse-late" style={style} />
    </>
  )
}
