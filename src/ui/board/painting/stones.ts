import type { BoardPoint } from '#core/go/stone.ts'
import { type BoardGeometry, placeOf } from '../shape/geometry.ts'
import type { BoardContext } from './brush.ts'
import { type PointLook, type PointLooks, paintLooks } from './point-look.ts'
import type { StoneImages } from './stone-images.ts'

/** Beyond this many changes a full repaint costs less. */
const mostPatches = 30

export function paintStones(context: BoardContext, geometry: BoardGeometry, images: StoneImages, looks: PointLooks) {
  context.clearRect(0, 0, geometry.side, geometry.side)
  paintLooks(context, geometry, images, [...looks.values()])
}

/**
 * Repaints the squares around the points that changed. Stones and shadows reach into their neighbours' squares, so
 * these are drawn again under a clip on whole device pixels; the result is the same as that of a full repaint.
 */
export function repaintStones(
  context: BoardContext,
  geometry: BoardGeometry,
  images: StoneImages,
  looks: PointLooks,
  changed: readonly BoardPoint[],
) {
  if (changed.length > mostPatches) {
    paintStones(context, geometry, images, looks)
    return
  }
  const { boardSize, pixelRatio, cell } = geometry
  const reach = Math.ceil(0.65 * cell * pixelRatio) / pixelRatio
  for (const { column, row } of changed) {
    const { x, y } = placeOf(geometry, column, row)
    const around: PointLook[] = []
    for (let nearRow = row - 1; nearRow <= row + 1; nearRow++) {
      for (let nearColumn = column - 1; nearColumn <= column + 1; nearColumn++) {
        const look = looks.get(nearRow * boardSize + nearColumn)
        if (look?.column === nearColumn) around.push(look)
      }
    }
    context.save()
    context.beginPath()
    context.rect(x - reach, y - reach, 2 * reach, 2 * reach)
    context.clip()
    context.clearRect(x - reach, y - reach, 2 * reach, 2 * reach)
    paintLooks(context, geometry, images, around)
    context.restore()
  }
}
