import { formatColumnLabel } from '#core/go/notation.ts'
import type { BoardPoint } from '#core/go/stone.ts'
import type { PreviewPoint } from '../props.ts'
import { isWholeBoard } from '../shape/extent.ts'
import { type BoardGeometry, type Offset, placeOf } from '../shape/geometry.ts'
import { type BoardContext, drawText, fillCircle, squareAround, strokeCircle, strokeLines } from './brush.ts'
import type { BoardScene } from './scene.ts'
import type { StoneImages } from './stone-images.ts'

/** A point in a cross of lines over the board and, where it waits for its confirmation, its stone. */
export function paintPreview(context: BoardContext, scene: BoardScene, images: StoneImages, point: PreviewPoint) {
  const { geometry, confirmMode: pending } = scene
  const { cell, stoneRadius, extent } = geometry
  const { column, row, color } = point
  const { x, y } = placeOf(geometry, column, row)
  const cross = [
    [placeOf(geometry, extent.left, row), placeOf(geometry, extent.right, row)],
    [placeOf(geometry, column, extent.top), placeOf(geometry, column, extent.bottom)],
  ] as const
  if (pending) {
    const width = Math.max(2, 0.07 * cell)
    strokeLines(context, '#30200ddd', width + 2, cross)
    strokeLines(context, '#ffd45c', width, cross)
    if (color) images.draw(context, color, x, y)
    else fillCircle(context, x, y, 0.88 * stoneRadius, '#30200ddd')
    strokeCircle(context, x, y, 0.92 * stoneRadius, width, '#ffd45c')
  } else {
    strokeLines(context, '#00000033', Math.max(2.5, 0.08 * cell), cross)
    strokeLines(context, '#f59e0be0', Math.max(1.4, 0.045 * cell), cross)
    fillCircle(context, x, y, 0.88 * stoneRadius, '#f59e0b28')
    strokeCircle(context, x, y, 0.92 * stoneRadius, Math.max(1.5, 0.12 * stoneRadius), '#f59e0bcc')
  }
  if (scene.showCoordinates && isWholeBoard(extent, geometry.boardSize) && geometry.margin > 12) {
    paintBadges(context, geometry, point)
  }
}

/** The point's two coordinates light up at the edge. */
function paintBadges(context: BoardContext, geometry: BoardGeometry, { column, row }: BoardPoint) {
  const { margin, cell, boardSize } = geometry
  const beyond = (0.55 * margin) / cell
  const badge = (text: string, { x, y }: Offset) => {
    const side = Math.min(margin, Math.max(14, 0.7 * cell))
    const box = squareAround(x, y, side)
    context.fillStyle = '#f59e0be6'
    context.beginPath()
    context.roundRect(box.x, box.y, side, side, Math.max(3, 0.18 * margin))
    context.fill()
    drawText(context, text, x, y, Math.max(8, 0.22 * cell, 0.5 * side), '#ffffff', 800)
  }
  badge(formatColumnLabel(column), placeOf(geometry, column, -beyond))
  badge(String(boardSize - row), placeOf(geometry, -beyond, row))
}
