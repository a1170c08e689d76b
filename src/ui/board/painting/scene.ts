import type { BoardPoint, Move } from '#core/go/stone.ts'
import type { PreviewPoint } from '../props.ts'
import type { BoardGeometry } from '../shape/geometry.ts'
import type { BoardMark } from './mark.ts'
import type { BoardStyle } from './style.ts'

/** All that the painters of a board read. */
export interface BoardScene {
  readonly geometry: BoardGeometry
  readonly style: BoardStyle
  /** The board is shown tilted, with real stones. */
  readonly perspective: boolean

  readonly showCoordinates: boolean
  readonly showCropEdges: boolean
  readonly coordinatesWhenCropped: boolean
  readonly starPointsWhenCropped: boolean
  readonly extendGridToEdges: boolean

  readonly stones: readonly Move[]
  readonly dimmedPoints: readonly BoardPoint[]
  readonly territory: readonly Move[]
  readonly moveNumbers: ReadonlyMap<string, number> | undefined

  readonly lastMove: BoardPoint | null
  readonly marks: readonly BoardMark[]
  readonly ghostStone: Move | null
  readonly preview: PreviewPoint | null
  readonly confirmMode: boolean
}
