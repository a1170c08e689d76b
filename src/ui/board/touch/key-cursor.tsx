import type { BoardPoint } from '#core/go/stone.ts'
import { type BoardGeometry, type Offset, placeOf, pointAt } from '../shape/geometry.ts'
import type { BoardLayout } from '../shape/layout.ts'

const directions: Readonly<Record<string, Offset>> = {
  ArrowLeft: { x: -1, y: 0 },
  ArrowRight: { x: 1, y: 0 },
  ArrowUp: { x: 0, y: -1 },
  ArrowDown: { x: 0, y: 1 },
}

/** Where an arrow key leads from a point, as the player sees the board; the same point at its edge, and nothing for other keys. */
export function pointBeside(geometry: BoardGeometry, point: BoardPoint, key: string): BoardPoint | undefined {
  const direction = directions[key]
  if (!direction) return undefined
  const { x, y } = placeOf(geometry, point.column, point.row)
  const { cell } = geometry
  return pointAt(geometry, { x: x + cell * direction.x, y: y + cell * direction.y }) ?? point
}

/** The point that the keys are at: the middle one of what is shown, until they have left it. */
export function keyPoint({ subject, shows }: BoardLayout, moved: BoardPoint | null): BoardPoint {
  if (moved && shows(moved)) return moved
  return { column: (subject.left + subject.right) >> 1, row: (subject.top + subject.bottom) >> 1 }
}

/** Shows the point that the keys are at, while they are the board's. */
export function KeyCursor({
  geometry,
  point,
  enlarged,
  told,
}: {
  geometry: BoardGeometry
  point: BoardPoint
  enlarged: number
  /** What is there, for those who can't see it. */
  told: string
}) {
  const { x, y } = placeOf(geometry, point.column, point.row)
  const radius = 0.5 * geometry.cell
  const style = { left: (x - radius) * enlarged, top: (y - radius) * enlarged, width: 2 * radius * enlarged }
  return (
    <span
      className="pointer-events-none absolute hidden aspect-square rounded-lg outline-3 outline-[#1757b8] ring-6 ring-white/80 group-focus:block"
      style={style}
    >
      <span role="status" className="sr-only">
        {told}
      </span>
    </span>
  )
}
