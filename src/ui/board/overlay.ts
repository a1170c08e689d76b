import { type BoardContext, strokeCircle } from './brush.ts'
import type { BoardChange } from './change.ts'
import { paintEffect } from './effect.ts'
import { placeOf } from './geometry.ts'
import { paintMark } from './mark.ts'
import { paintMotion } from './motion.ts'
import { paintPreview } from './preview.ts'
import type { BoardScene } from './scene.ts'
import type { StoneImages } from './stone-images.ts'
import { contains } from './window.ts'

/** All that lies over the resting stones, `elapsed` milliseconds after the last change. */
export function paintOverlay(
  context: BoardContext,
  scene: BoardScene,
  images: StoneImages,
  change: BoardChange,
  elapsed: number,
  reduceMotion: boolean,
) {
  const { geometry, lastMove, ghostStone, preview, stones } = scene
  const { side, stoneRadius, window } = geometry
  const stoneAt = (column: number, row: number) => stones.find((stone) => stone.column === column && stone.row === row)

  context.clearRect(0, 0, side, side)
  if (!reduceMotion) paintMotion(context, scene, images, change, elapsed)
  if (lastMove && contains(window, lastMove)) {
    const { x, y } = placeOf(geometry, lastMove.column, lastMove.row)
    const onBlack = stoneAt(lastMove.column, lastMove.row)?.color === 'black'
    strokeCircle(context, x, y, 0.42 * stoneRadius, Math.max(1.5, 0.14 * stoneRadius), onBlack ? '#ffffff' : '#000000')
  }
  for (const mark of scene.marks) {
    if (!contains(window, mark)) continue
    const { x, y } = placeOf(geometry, mark.column, mark.row)
    paintMark(context, mark, x, y, stoneRadius)
  }
  for (const effect of change.effects) paintEffect(context, scene, images, effect, elapsed, reduceMotion)
  if (ghostStone && contains(window, ghostStone) && !stoneAt(ghostStone.column, ghostStone.row)) {
    const { x, y } = placeOf(geometry, ghostStone.column, ghostStone.row)
    images.draw(context, ghostStone.color, x, y, { opacity: 0.5 })
  }
  if (preview && contains(window, preview)) paintPreview(context, scene, images, preview)
}
