import type { BoardPoint, BoardRegion } from '#core/go/stone.ts'
import { boardPerspectiveMatrix, cameraShot, type Fades, type Projection, project } from './camera.ts'
import { contains, cropExtent, isWholeBoard, wholeBoard, widened } from './extent.ts'
import { type BoardGeometry, boardGeometry, type Offset, placeOf } from './geometry.ts'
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
  /** What the view is about. */
  readonly subject: BoardRegion
  /** Whether a point can be seen: a camera leaves some of the board's out. */
  readonly shows: (point: BoardPoint) => boolean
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
      subject: extent,
      shows: (point) => contains(extent, point),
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
    subject: shot ? seen : extent,
    shows: (point) => {
      if (!shot) return contains(extent, point)
      const { x, y } = project(projection, placeOf(geometry, point.column, point.row))
      return x >= 0 && x <= box.width && y >= 0 && y <= box.height
    },
  }
}
