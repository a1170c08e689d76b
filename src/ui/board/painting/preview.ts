import { formatColumnLabel } from '#core/go/notation.ts'
import type { BoardPoint } from '#core/go/stone.ts'
import { isWholeBoard } from '../shape/extent.ts'
import { type BoardGeometry, type Offset, placeOf } from '../shape/geometry.ts'
import { type BoardContext, drawText, fillCircle, squareAround, strokeCircle } from './brush.ts'
import type { BoardScene } from './scene.ts'
import type { StoneImages } from './stone-images.ts'

/** A move in the making: a cross of lines over the board and, once it waits for a confirmation, its stone. */
export function paintPreview(context: BoardContext, scene: BoardScene, images: StoneImages, point: BoardPoint) {
  const { geometry, confirmMode: pending } = scene
  const { cell, stoneRadius, extent } = geometry
  const place = placeOf(geometry, point.column, point.row)
  const cross = [
    [placeOf(geometry, extent.left, point.row), placeOf(geometry, extent.right, point.row)],
    [placeOf(geometry, point.column, extent.top), placeOf(geometry, point.column, extent.bottom)],
  ] as const

  const width = pending ? Math.max(2, 0.07 * cell) : Math.max(1.4, 0.045 * cell)
  const color = pending ? '#ffd45c' : '#f59e0be0'
  strokeCross(context, cross, pending ? width + 2 : Math.max(2.5, 0.08 * cell), pending ? '#30200ddd' : '#30200d99')
  strokeCross(context, cross, width, color)

  if (pending) {
    if (scene.previewColor) images.draw(context, scene.previewColor, place.x, place.y)
    else fillCircle(context, place.x, place.y, 0.88 * stoneRadius, '#30200ddd')
    strokeCircle(context, place.x, place.y, 0.92 * stoneRadius, width, color)
  } else {
    fillCircle(context, place.x, place.y, 0.88 * stoneRadius, '#f59e0b28')
    const ring = Math.max(1.5, 0.12 * stoneRadius)
    strokeCircle(context, place.x, place.y, 0.92 * stoneRadius, ring + 1.4, '#30200d99')
    strokeCircle(context, place.x, place.y, 0.92 * stoneRadius, ring, '#f59e0b')
  }
  if (scene.showCoordinates && isWholeBoard(extent, geometry.boardSize) && geometry.margin > 12) {
    paintBadges(context, geometry, point)
  }
}

function strokeCross(
  context: BoardContext,
  lines: readonly (readonly [from: Offset, to: Offset])[],
  width: number,
  color: string,
) {
  context.strokeStyle = color
  context.lineWidth = width
  context.lineCap = 'round'
  context.beginPath()
  for (const [from, to] of lines) {
    context.moveTo(from.x, from.y)
    context.lineTo(to.x, to.y)
  }
  context.stroke()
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
