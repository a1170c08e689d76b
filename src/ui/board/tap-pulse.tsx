import type { Offset } from './geometry.ts'

/** Two rings that run out from a tapped point. */
export function TapPulse({ place, cell }: { place: Offset; cell: number }) {
  const radius = 0.44 * cell * 1.9
  return (
    <span
      className="board-pulse pointer-events-none absolute motion-reduce:hidden"
      style={{ left: place.x - radius, top: place.y - radius, width: 2 * radius, height: 2 * radius }}
    />
  )
}
