import { formatColumnLabel } from '#core/go/notation.ts'
import type { BoardPoint, Move } from '#core/go/stone.ts'
import { isWholeBoard } from '../shape/extent.ts'
import { type BoardGeometry, type Offset, placeOf } from '../shape/geometry.ts'
import { type BoardContext, drawText, squareAround, strokeCircle, strokeLines } from './brush.ts'
import type { BoardScene } from './scene.ts'
import type { StoneImages } from './stone-images.ts'

const gold = '#ffd45c'

/** A move that waits for its confirmation: its stone, in a cross of lines over the board. */
export function paintPreview(context: BoardContext, scene: BoardScene, images: StoneImages, move: Move) {
  const { geometry } = scene
  const { cell, stoneRadius, extent } = geometry
  const { column, row, color } = move
  const { x, y } = placeOf(geometry, column, row)
  const cross = [
    [placeOf(geometry, extent.left, row), placeOf(geometry, extent.right, row)],
    [placeOf(geometry, column, extent.top), placeOf(geometry, column, extent.bottom)],
  ] as const
  const width = Math.max(2, 0.07 * cell)
  strokeLines(context, '#30200ddd', width + 2, cross)
  strokeLines(context, gold, width, cross)
  images.draw(context, color, x, y)
  strokeCircle(context, x, y, 0.92 * stoneRadius, width, gold)
  if (scene.showCoordinates && isWholeBoard(extent, geometry.boardSize) && geometry.margin > 12) {
    paintBadges(context, geometry, move)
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
