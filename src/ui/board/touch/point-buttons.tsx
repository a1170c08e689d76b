import type { BoardPoint } from '#core/go/stone.ts'
import { placeOf } from '../shape/geometry.ts'
import type { BoardLayout } from '../shape/layout.ts'

/** The points for screen readers on phones: they have no arrow keys, and their double tap goes to the middle of its target. */
export function PointButtons({
  layout: { geometry, enlarged, shows },
  tell,
  press,
}: {
  layout: BoardLayout
  tell: (point: BoardPoint) => string
  press: (point: BoardPoint) => void
}) {
  const { boardSize, cell } = geometry
  const side = cell * enlarged
  const points = Array.from({ length: boardSize ** 2 }, (_, index) => ({
    column: index % boardSize,
    row: Math.floor(index / boardSize),
  }))
  return points.filter(shows).map((point) => {
    const { x, y } = placeOf(geometry, point.column, point.row)
    return (
      <button
        key={`${point.column},${point.row}`}
        type="button"
        tabIndex={-1}
        aria-label={tell(point)}
        className="absolute z-1 opacity-0"
        style={{ left: x * enlarged - side / 2, top: y * enlarged - side / 2, width: side, height: side }}
        onClick={() => press(point)}
      />
    )
  })
}
