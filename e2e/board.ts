import type { Locator } from 'playwright-core'
import { parsePointLabel } from '#core/go/notation.ts'
import type { BoardPoint, BoardRegion } from '#core/go/stone.ts'
import { boardGeometry, placeOf } from '#ui/board/shape/geometry.ts'

interface Lines {
  readonly size: number
  /** What can be seen of the board; absent: all of it. */
  readonly extent?: BoardRegion
  /** The margin around the lines, as a share of the board's side. */
  readonly margin?: number
}

/** Taps a point of a flat board once the board lies still. */
export async function tapBoard(board: Locator, point: string | BoardPoint, { size, extent, margin }: Lines) {
  const { column, row } = typeof point === 'string' ? parsePointLabel(size, point)! : point
  const whole = { top: 0, left: 0, bottom: size - 1, right: size - 1 }
  const { width } = (await board.boundingBox())!
  await board.tap({ position: placeOf(boardGeometry(width, size, extent ?? whole, 0, margin), column, row) })
}
