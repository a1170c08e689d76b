import { clamp } from '#core/clamp.ts'
import type { BoardRegion } from '#core/go/stone.ts'
import { type Offset, turned } from './geometry.ts'

/** How a tilted board of a given side lies in the view. */
export interface Projection {
  readonly side: number
  /** Where the lines that lead away from the player meet: 0 left, 0.5 in the middle, 1 right. */
  readonly vanishing: number
  readonly x: number
  readonly y: number
}

const tilt = 0.20430107526881724
const height = 0.5582795698924731

/**
 * The board leans back: its far edge is narrower, its near edge stands on the front of the wood. The element is laid
 * out `enlarged` times as big as it will look: browsers paint what lies in perspective for its own size.
 */
export function boardPerspectiveMatrix({ side, vanishing, x, y }: Projection, enlarged: number): string {
  const depth = -tilt / side
  const columns = [
    [0.74 / enlarged, 0, 0, 0],
    [(x * depth - tilt * vanishing) / enlarged, (height + y * depth) / enlarged, 0, depth / enlarged],
    [0, 0, 1, 0],
    [0.26 * side * vanishing + x, 0.13 * side + y, 0, 1],
  ]
  return `matrix3d(${columns.flat().join(',')})`
}

/** From a place on the flat board to its place in the view. */
export function project({ side, vanishing, x, y }: Projection, place: Offset): Offset {
  const depth = 1 - (tilt * place.y) / side
  return {
    x: x + (0.74 * place.x - tilt * vanishing * place.y + 0.26 * side * vanishing) / depth,
    y: y + (height * place.y + 0.13 * side) / depth,
  }
}

/** The front of the wood under the near edge. */
export function boardThickness(side: number): number {
  return clamp(0.035 * side, 0, 14)
}

/** Shares of the board's side. */
interface Frame {
  readonly left: number
  readonly top: number
  readonly right: number
  readonly bottom: number
}

/** Where the view shows that the board goes on: widths of the fading edges, 0 where it ends. */
export type Fades = Frame

/** From here on a view has room around its board. */
const tabletView = 560

interface CameraShot {
  readonly projection: Projection
  readonly fades: Fades
}

/** Moves the camera over the whole tilted board so that the wanted part fills a view of `width` and `height`. */
export function cameraShot(
  box: { readonly width: number; readonly height: number },
  boardSize: number,
  extent: BoardRegion,
  quarterTurns: number,
  paddingFraction: number,
): CameraShot {
  const frame = frameOf(boardSize, extent, quarterTurns, paddingFraction)
  const vanishing = clamp((frame.left + frame.right) / 2, 0, 1)
  const unit = { side: 1, vanishing, x: 0, y: 0 }
  const corners = [
    project(unit, { x: frame.left, y: frame.top }),
    project(unit, { x: frame.right, y: frame.top }),
    project(unit, { x: frame.left, y: frame.bottom }),
    project(unit, { x: frame.right, y: frame.bottom }),
  ]
  const left = Math.min(...corners.map(({ x }) => x))
  const right = Math.max(...corners.map(({ x }) => x))
  const [top, bottom] = [corners[0]!.y, corners[2]!.y]

  const atEdge = Math.min(20, 0.07 * Math.min(box.width, box.height))
  const insetLeft = frame.left === 0 ? atEdge : Math.min(16, 0.05 * box.width)
  const insetRight = frame.right === 1 ? atEdge : Math.min(16, 0.05 * box.width)
  const insetTop = frame.top === 0 ? atEdge : Math.min(18, 0.06 * box.height)
  const insetBottom = frame.bottom === 1 ? clamp(0.08 * box.height, 22, 28) : Math.min(18, 0.06 * box.height)
  const freeWidth = box.width - insetLeft - insetRight
  const freeHeight = box.height - insetTop - insetBottom

  const side = Math.max(1, Math.min(freeWidth / (right - left), freeHeight / (bottom - top)))
  // Room that is left over shows more of the board, not what lies beside it.
  const spare = freeWidth - (right - left) * side
  const spareLeft = spare * (Number(frame.left > 0) + Number(frame.right === 1)) * 0.5
  // On a phone the board stands close to the question below it, on a tablet in the middle.
  const spareBelow = Math.min(box.width, box.height) < tabletView ? 0 : (freeHeight - (bottom - top) * side) / 2
  const projection = {
    side,
    vanishing,
    x: insetLeft + spareLeft - left * side,
    y: box.height - insetBottom - spareBelow - bottom * side,
  }
  return { projection, fades: fadesOf(projection, box) }
}

function frameOf(boardSize: number, extent: BoardRegion, quarterTurns: number, padding: number): Frame {
  const cell = (1 - 2 * padding) / Math.max(1, boardSize - 1)
  const reach = 0.7 * cell
  const from = turned(padding + extent.left * cell - reach, padding + extent.top * cell - reach, 1, quarterTurns)
  const to = turned(padding + extent.right * cell + reach, padding + extent.bottom * cell + reach, 1, quarterTurns)
  const edge = padding + 0.5 * cell
  const low = (a: number, b: number) => (Math.min(a, b) <= edge ? 0 : Math.min(a, b))
  const high = (a: number, b: number) => (Math.max(a, b) >= 1 - edge ? 1 : Math.max(a, b))
  return { left: low(from.x, to.x), top: low(from.y, to.y), right: high(from.x, to.x), bottom: high(from.y, to.y) }
}

function fadesOf(
  projection: Projection,
  { width, height }: { readonly width: number; readonly height: number },
): Fades {
  const { side } = projection
  const farLeft = project(projection, { x: 0, y: 0 })
  const nearLeft = project(projection, { x: 0, y: side })
  const farRight = project(projection, { x: side, y: 0 })
  const nearRight = project(projection, { x: side, y: side })
  const across = Math.min(12, 0.2 * width)
  const along = Math.min(16, 0.2 * height)
  return {
    left: Math.min(farLeft.x, nearLeft.x) < -1 ? across : 0,
    right: Math.max(farRight.x, nearRight.x) > width + 1 ? across : 0,
    top: farLeft.y < -1 ? along : 0,
    bottom: nearLeft.y + boardThickness(side) > height + 1 ? along : 0,
  }
}
