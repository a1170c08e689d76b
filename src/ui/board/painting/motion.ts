import { contains } from '../shape/extent.ts'
import { type BoardGeometry, placeOf } from '../shape/geometry.ts'
import type { BoardContext } from './brush.ts'
import { type BoardChange, stoneMotionMs } from './change.ts'
import { grainOf, type PointLook, paintLooks } from './point-look.ts'
import type { StoneImages } from './stone-images.ts'

/** Draws the stones that come and go, `elapsed` milliseconds after the change. */
export function paintMotion(
  context: BoardContext,
  geometry: BoardGeometry,
  images: StoneImages,
  change: BoardChange,
  arriving: readonly PointLook[],
  elapsed: number,
) {
  const way = Math.min(1, elapsed / stoneMotionMs)
  if (way === 1) return
  if (arriving.length > 0) {
    const arrived = overshoot(way)
    paintLooks(context, geometry, images, arriving, {
      scale: change.placement === 'pop' ? arrived : 0.82 + 0.18 * arrived,
      lift: change.placement === 'drop' ? geometry.cell * (1 - way) * 0.7 : 0,
    })
  }
  if (change.removal) {
    const scale = (1 - way) * (change.removal === 'burst' ? 1 + 0.12 * way : 1)
    for (const stone of change.removed) {
      if (!contains(geometry.extent, stone)) continue
      const { x, y } = placeOf(geometry, stone.column, stone.row)
      images.draw(context, stone.color, x, y, { scale, grain: grainOf(stone) })
    }
  }
}

/** The curve cubic-bezier(0.175, 0.885, 0.32, 1.275): it goes a little too far and settles. */
function overshoot(way: number): number {
  const curve = (t: number, first: number, second: number) =>
    3 * (1 - t) ** 2 * t * first + 3 * (1 - t) * t ** 2 * second + t ** 3
  let low = 0
  let high = 1
  for (let step = 0; step < 20; step++) {
    const middle = (low + high) / 2
    if (curve(middle, 0.175, 0.32) < way) low = middle
    else high = middle
  }
  return curve(low, 0.885, 1.275)
}
