import { type BoardPoint, pointNumber } from '#core/go/stone.ts'
import { reducedMotion } from '../../kit/motion.ts'
import { contains } from '../shape/extent.ts'
import { placeOf } from '../shape/geometry.ts'
import { type BoardChange, type BoardPosture, boardChange, canMove, isNewPosture, stoneMotionMs } from './change.ts'
import { paintEffect } from './effect.ts'
import { paintMotion } from './motion.ts'
import { changedPoints, type PointLook, type PointLooks, pointLooks } from './point-look.ts'
import { paintPreview } from './preview.ts'
import type { BoardScene } from './scene.ts'
import { StoneImages } from './stone-images.ts'
import { paintStones, repaintStones } from './stones.ts'
import { paintSurface } from './surface.ts'

/** What the surface shows, beside the geometry. */
const surfaceParts = [
  'style',
  'perspective',
  'showCoordinates',
  'showCropEdges',
  'coordinatesWhenCropped',
  'starPointsWhenCropped',
  'extendGridToEdges',
] as const satisfies (keyof BoardScene)[]

/** Keeps the three canvases of a board up to date: each is painted again only where something changed. */
export class BoardPicture {
  /** Shows a finished picture, which costs nothing while the stones above it change. */
  private readonly surface: ImageBitmapRenderingContext
  private readonly stones: CanvasRenderingContext2D
  /** Stones on their way, effects and the move in the making. Most boards never need it. */
  private overlay: CanvasRenderingContext2D | undefined
  private images: StoneImages | undefined
  private resting: PointLooks | undefined
  private shown: { readonly scene: BoardScene; readonly posture: BoardPosture } | undefined
  private change: BoardChange | undefined
  private changedAt = 0
  private frame = 0
  private readonly reducedMotion = reducedMotion()

  constructor(
    surface: HTMLCanvasElement,
    stones: HTMLCanvasElement,
    private readonly overlayCanvas: HTMLCanvasElement,
  ) {
    this.surface = surface.getContext('bitmaprenderer')!
    this.stones = stones.getContext('2d')!
  }

  show(scene: BoardScene, posture: BoardPosture) {
    const before = this.shown
    this.shown = { scene, posture }
    if (!canMove(posture)) {
      this.change = undefined
    } else if (!before || isNewPosture(before.posture, posture)) {
      this.change = boardChange(before?.posture.stones ?? posture.stones, posture)
      this.changedAt = performance.now()
    }

    const { geometry, style, perspective } = scene
    const resized = JSON.stringify(before?.scene.geometry) !== JSON.stringify(geometry)
    const pixels = Math.round(geometry.side * geometry.pixelRatio)
    if (resized) {
      resize(this.stones, pixels, geometry.pixelRatio)
      if (this.overlay) resize(this.overlay, pixels, geometry.pixelRatio)
    }
    if (resized || before?.scene.style !== style || before.scene.perspective !== perspective) {
      this.images?.dispose()
      this.images = new StoneImages(geometry.stoneRadius, geometry.pixelRatio, style, perspective)
      this.resting = undefined
    }
    if (resized || surfaceParts.some((part) => before?.scene[part] !== scene[part])) {
      const canvas = new OffscreenCanvas(pixels, pixels)
      const context = canvas.getContext('2d')!
      context.scale(geometry.pixelRatio, geometry.pixelRatio)
      paintSurface(context, scene)
      this.surface.transferFromImageBitmap(canvas.transferToImageBitmap())
    }
    this.paint()
  }

  dispose() {
    cancelAnimationFrame(this.frame)
    this.images?.dispose()
    this.images = undefined
    this.resting = undefined
    this.shown = undefined
  }

  /** Paints all but the surface as it is now, and again with the next frame while something moves. */
  private readonly paint = () => {
    const { scene } = this.shown!
    const { geometry } = scene
    const { change } = this
    const images = this.images!
    const elapsed = performance.now() - this.changedAt
    const looks = pointLooks(scene)
    const arriving = change?.placement && !this.reducedMotion.matches && elapsed < stoneMotionMs ? change.added : []
    const arrivingLooks = arriving.flatMap((point) => looks.get(pointNumber(point, geometry.boardSize)) ?? [])
    for (const look of arrivingLooks) looks.delete(pointNumber(look, geometry.boardSize))

    if (this.resting) repaintStones(this.stones, geometry, images, looks, changedPoints(this.resting, looks))
    else paintStones(this.stones, geometry, images, looks)
    this.resting = looks

    this.overlay?.clearRect(0, 0, geometry.side, geometry.side)
    const moving = change && elapsed < change.duration
    if (moving) this.paintChange(change, arrivingLooks, elapsed)
    this.paintIntention()
    cancelAnimationFrame(this.frame)
    if (moving) this.frame = requestAnimationFrame(this.paint)
  }

  private paintChange(change: BoardChange, arriving: readonly PointLook[], elapsed: number) {
    const { scene } = this.shown!
    const overlay = this.openOverlay()
    const reduceMotion = this.reducedMotion.matches
    if (!reduceMotion) paintMotion(overlay, scene.geometry, this.images!, change, arriving, elapsed)
    for (const effect of change.effects) paintEffect(overlay, scene, this.images!, effect, elapsed, reduceMotion)
  }

  /** The moves that are thought of, but not played. */
  private paintIntention() {
    const { scene } = this.shown!
    const { geometry, ghostStone, preview } = scene
    const isFree = (point: BoardPoint) => !this.resting?.get(pointNumber(point, geometry.boardSize))?.stone
    if (ghostStone && contains(geometry.extent, ghostStone) && isFree(ghostStone)) {
      const { x, y } = placeOf(geometry, ghostStone.column, ghostStone.row)
      this.images!.draw(this.openOverlay(), ghostStone.color, x, y, { opacity: 0.5 })
    }
    if (preview && contains(geometry.extent, preview)) paintPreview(this.openOverlay(), scene, this.images!, preview)
  }

  private openOverlay(): CanvasRenderingContext2D {
    if (!this.overlay) {
      const { side, pixelRatio } = this.shown!.scene.geometry
      this.overlay = this.overlayCanvas.getContext('2d')!
      resize(this.overlay, Math.round(side * pixelRatio), pixelRatio)
    }
    return this.overlay
  }
}

function resize(context: CanvasRenderingContext2D, pixels: number, pixelRatio: number) {
  context.canvas.width = context.canvas.height = pixels
  context.scale(pixelRatio, pixelRatio)
}
