import { type BoardChange, type BoardPosture, boardChange, isNewPosture, stoneMotionMs } from './change.ts'
import { paintOverlay } from './overlay.ts'
import type { BoardScene } from './scene.ts'
import { StoneImages } from './stone-images.ts'
import { changedPoints, type PointLooks, paintStones, pointLooks, repaintStones } from './stones.ts'
import { paintSurface } from './surface.ts'

/** What the surface shows; all else lies above it. */
const surfaceParts = [
  'style',
  'perspective',
  'showCoordinates',
  'showCropEdges',
  'coordinatesWhenCropped',
  'starPointsWhenCropped',
  'extendGridToEdges',
] as const satisfies (keyof BoardScene)[]

const noStones: ReadonlySet<string> = new Set()

/** Keeps the three canvases of a board up to date: each is painted again only where something changed. */
export class BoardPicture {
  private readonly surface: CanvasRenderingContext2D
  private readonly stones: CanvasRenderingContext2D
  private readonly overlay: CanvasRenderingContext2D
  private images: StoneImages | undefined
  private looks: PointLooks | undefined
  private shown: { readonly scene: BoardScene; readonly posture: BoardPosture } | undefined
  private change: BoardChange | undefined
  private changedAt = 0
  private frame = 0
  private readonly reducedMotion = matchMedia('(prefers-reduced-motion: reduce)')

  constructor(surface: HTMLCanvasElement, stones: HTMLCanvasElement, overlay: HTMLCanvasElement) {
    this.surface = surface.getContext('2d')!
    this.stones = stones.getContext('2d')!
    this.overlay = overlay.getContext('2d')!
  }

  show(scene: BoardScene, posture: BoardPosture) {
    const before = this.shown
    this.shown = { scene, posture }
    if (!before || !this.change || isNewPosture(before.posture, posture)) {
      this.change = boardChange(before?.posture.stones ?? posture.stones, posture)
      this.changedAt = performance.now()
    }

    const { geometry, style, perspective } = scene
    const resized = JSON.stringify(before?.scene.geometry) !== JSON.stringify(geometry)
    if (resized) {
      for (const { canvas } of [this.surface, this.stones, this.overlay]) {
        canvas.width = canvas.height = Math.round(geometry.side * geometry.pixelRatio)
      }
      for (const context of [this.surface, this.stones, this.overlay]) {
        context.scale(geometry.pixelRatio, geometry.pixelRatio)
      }
    }
    if (resized || before?.scene.style !== style || before.scene.perspective !== perspective) {
      this.images?.dispose()
      this.images = new StoneImages(geometry.stoneRadius, geometry.pixelRatio, style, perspective)
      this.looks = undefined
    }
    if (resized || surfaceParts.some((part) => before?.scene[part] !== scene[part])) {
      this.surface.clearRect(0, 0, geometry.side, geometry.side)
      paintSurface(this.surface, scene)
    }
    this.paint()
  }

  dispose() {
    cancelAnimationFrame(this.frame)
    this.images?.dispose()
    this.images = undefined
    this.looks = undefined
    this.shown = undefined
  }

  /** Paints stones and overlay as they are now, and again with the next frame while something moves. */
  private readonly paint = () => {
    const { scene } = this.shown!
    const change = this.change!
    const reduceMotion = this.reducedMotion.matches
    const elapsed = performance.now() - this.changedAt
    const moving = change.placement && !reduceMotion && elapsed < stoneMotionMs ? change.added : noStones

    const looks = pointLooks(scene, moving)
    if (this.looks) repaintStones(this.stones, scene, this.images!, looks, changedPoints(this.looks, looks))
    else paintStones(this.stones, scene, this.images!, looks)
    this.looks = looks

    paintOverlay(this.overlay, scene, this.images!, change, elapsed, reduceMotion)
    cancelAnimationFrame(this.frame)
    if (elapsed < change.duration) this.frame = requestAnimationFrame(this.paint)
  }
}
