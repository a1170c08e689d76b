/** In pixels of a photo or of a view; a size has neither side of nothing. */
export interface PhotoImageSize {
  readonly width: number
  readonly height: number
}

export interface PhotoPoint {
  readonly x: number
  readonly y: number
}

/** The board's corners on a photo: top left, top right, bottom right, bottom left. */
export type BoardQuad = readonly [PhotoPoint, PhotoPoint, PhotoPoint, PhotoPoint]

const leastSide = 32
const leastShare = 0.05
const inset = 0.05

/** Where the corners stand until somebody moves them. */
export function firstQuad({ width, height }: PhotoImageSize): BoardQuad {
  const [left, top] = [inset * width, inset * height]
  const [right, bottom] = [width - left, height - top]
  return [
    { x: left, y: top },
    { x: right, y: top },
    { x: right, y: bottom },
    { x: left, y: bottom },
  ]
}

const sides = (quad: BoardQuad) => quad.map((corner, index) => [corner, quad[(index + 1) % 4]!] as const)

/** Whether the outline bends the same way at every corner, so that it neither crosses itself nor caves in. */
export function isConvex(quad: BoardQuad): boolean {
  const turns = sides(quad).map(([a, b], index) => {
    const c = quad[(index + 2) % 4]!
    return (b.x - a.x) * (c.y - b.y) - (b.y - a.y) * (c.x - b.x)
  })
  return turns.every((turn) => turn >= 1e-6) || turns.every((turn) => turn <= -1e-6)
}

/** Whether there is enough of a board to look at. */
export function isQuadUsable({ width, height }: PhotoImageSize, quad: BoardQuad): boolean {
  const isInside = quad.every(({ x, y }) => x <= width && y <= height)
  const isLong = sides(quad).every(([a, b]) => Math.hypot(a.x - b.x, a.y - b.y) >= leastSide)
  const area = Math.abs(sides(quad).reduce((sum, [a, b]) => sum + a.x * b.y - b.x * a.y, 0)) / 2
  return isInside && isLong && area / (width * height) >= leastShare
}

/** The outline with one corner moved, as far as the photo goes. A move that would break it is none. */
export function dragCorner(
  quad: BoardQuad,
  index: number,
  by: PhotoPoint,
  { width, height }: PhotoImageSize,
): BoardQuad {
  const within = (value: number, most: number) => Math.min(Math.max(value, 0), most)
  const moved = quad.map(({ x, y }, corner) =>
    corner === index ? { x: within(x + by.x, width), y: within(y + by.y, height) } : { x, y },
  ) as unknown as BoardQuad
  return isConvex(moved) ? moved : quad
}

/** How a photo lies in a view that shows all of it. */
export function fitPhotoToView(view: PhotoImageSize, photo: PhotoImageSize) {
  const scale = Math.min(view.width / photo.width, view.height / photo.height)
  const [left, top] = [(view.width - photo.width * scale) / 2, (view.height - photo.height * scale) / 2]
  return {
    scale,
    left,
    top,
    toView: ({ x, y }: PhotoPoint): PhotoPoint => ({ x: left + x * scale, y: top + y * scale }),
  }
}
