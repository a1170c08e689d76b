import './board.css'
import type { BoardPoint } from '#core/go/stone.ts'
import { type BoardGeometry, placeOf } from './geometry.ts'

/** Two rings that run out from a tapped point. */
export function TapPulse({ geometry, point }: { geometry: BoardGeometry; point: BoardPoint }) {
  const { side, cell, stoneRadius } = geometry
  const { x, y } = placeOf(geometry, point.column, point.row)
  const ring = { cx: x, cy: y, r: 1.9 * stoneRadius, fill: 'none', stroke: '#f59e0b' }
  const width = Math.max(2, 0.07 * cell)
  return (
    <svg
      aria-hidden="true"
      className="pointer-events-none absolute inset-0 h-full w-full motion-reduce:hidden"
      viewBox={`0 0 ${side} ${side}`}
    >
      <circle {...ring} strokeWidth={width} className="board-pulse" style={{ transformOrigin: `${x}px ${y}px` }} />
      <circle
        {...ring}
        strokeWidth={width}
        className="board-pulse board-pulse-late"
        style={{ transformOrigin: `${x}px ${y}px` }}
      />
    </svg>
  )
}
