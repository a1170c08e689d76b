import type { StoneColor } from '#core/go/stone.ts'
import type { BoardContext } from './brush.ts'
import { paintStone } from './stone.ts'
import type { BoardStyle } from './style.ts'

/** A picture is this many radii wide, so that the shadow finds room. */
const pictureWidth = 3.5

/**
 * Stones as bitmaps: a shaded stone takes several gradients, and a full board holds 361 of them. A bitmap also fades
 * and grows as a whole, shadow included.
 */
export class StoneImages {
  private readonly images = new Map<string, ImageBitmap>()

  constructor(
    readonly radius: number,
    readonly pixelRatio: number,
    readonly style: BoardStyle,
    readonly realistic: boolean,
  ) {}

  draw(context: BoardContext, color: StoneColor, x: number, y: number, { opacity = 1, scale = 1, grain = 0 } = {}) {
    const image = this.image(color, color === 'white' && this.realistic ? grain : 0)
    const side = image.width * scale
    const left = x * this.pixelRatio - side / 2
    const top = y * this.pixelRatio - side / 2
    context.save()
    context.globalAlpha = opacity
    // In device pixels, where a resting stone is copied as it is.
    context.resetTransform()
    if (scale === 1) context.drawImage(image, Math.round(left), Math.round(top))
    else context.drawImage(image, left, top, side, side)
    context.restore()
  }

  dispose() {
    for (const image of this.images.values()) image.close()
    this.images.clear()
  }

  private image(color: StoneColor, grain: number): ImageBitmap {
    const key = color + grain
    let image = this.images.get(key)
    if (!image) {
      image = this.render(color, grain)
      this.images.set(key, image)
    }
    return image
  }

  private render(color: StoneColor, grain: number): ImageBitmap {
    // An even side puts the centre on a corner of device pixels, where the lines cross too.
    const side = 2 * Math.ceil((pictureWidth / 2) * this.radius * this.pixelRatio)
    const canvas = new OffscreenCanvas(side, side)
    const context = canvas.getContext('2d')!
    context.scale(this.pixelRatio, this.pixelRatio)
    const center = side / 2 / this.pixelRatio
    paintStone(context, center, center, this.radius, color, this.style, this.realistic, { grain })
    return canvas.transferToImageBitmap()
  }
}
