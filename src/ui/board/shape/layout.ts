import type { BoardRegion } from '#core/go/stone.ts'
import { boardPerspectiveMatrix, cameraShot, type Fades, type Projection, project } from './camera.ts'
import { cropExtent, isWholeBoard, wholeBoard, widened } from './extent.ts'
import { type BoardGeometry, boardGeometry, type Offset } from './geometry.ts'
import type { ViewBox } from './use-box.ts'

/** How a board lies in its view. */
export interface BoardLayout {
  readonly geometry: BoardGeometry
  readonly transform: string
  /** The board is laid out this many times as big as it looks: browsers paint what lies in perspective for its own size. */
  readonly enlarged: number
  /** Tilted boards only. */
  readonly projection: Projection | null
  /** The camera's only. */
  readonly fades: Fades | null
  /** From a place on the flat board to the place in the view where it is seen. */
  readonly placeInView: (place: Offset) => Offset
}

interface BoardShape {
  readonly boardSize: number
  readonly region: BoardRegion | null
  readonly cropMargin: number
  readonly quarterTurns: number
  readonly paddingFraction: number
  readonly perspective: boolean
  readonly perspectiveCamera: boolean
}

/** A camera close to the board would ask for canvases that phones refuse. */
const mostPixels = 2400

export function boardLayout(box: ViewBox, shape: BoardShape): BoardLayout {
  const { boardSize, quarterTurns, paddingFraction, perspective } = shape
  // A camera sees more to the sides by itself: a long fight on a tilted board is shown as large as its view allows.
  const seen = widened(boardSize, shape.region, shape.cropMargin)
  const shot =
    perspective && shape.perspectiveCamera && !isWholeBoard(seen, boardSize) && box.width > 0
      ? cameraShot(box, boardSize, seen, quarterTurns, paddingFraction)
      : null

  const room = Math.min(box.width, box.height)
  const side = shot?.projection.side ?? Math.floor(room * box.pixelRatio) / box.pixelRatio
  const [x, y] = [(box.width - side) / 2, (box.height - side) / 2]
  const pixelRatio = Math.min(box.pixelRatio, mostPixels / Math.max(1, side))
  const extent = shot ? wholeBoard(boardSize) : cropExtent(boardSize, shape.region, shape.cropMargin)
  const geometry = boardGeometry(side, boardSize, extent, quarterTurns, paddingFraction, pixelRatio)

  if (!perspective || side === 0) {
    return {
      geometry,
      transform: `translate(${x}px, ${y}px)`,
      enlarged: 1,
      projection: null,
      fades: null,
      placeInView: (place) => ({ x: x + place.x, y: y + place.y }),
    }
  }
  const projection = shot?.projection ?? { side, vanishing: 0.5, x, y }
  return {
    geometry,
    transform: boardPerspectiveMatrix(projection, pixelRatio),
    enlarged: pixelRatio,
    projection,
    fades: shot?.fades ?? null,
    placeInView: (place) => project(projection, place),
  }
}
