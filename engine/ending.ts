import type { Board } from './board.ts'
import { BLACK, EMPTY, ROW, WHITE } from './points.ts'
import { listRegions, SURE } from './territory.ts'

/**
 * A strong player passes at least so likely where borders are left open but nothing can be gained; more likely for each
 * region between both sides, and still more for each point that is in doubt elsewhere.
 */
const LIKELY = 0.25
/** People who count area play every last point. */
const LIKELY_BY_AREA = 0.65
const MORE_FOR_REGION = 0.015
const MORE_FOR_DOUBT = 0.05

/** With more of the board than this between both sides there are borders to be drawn. */
const MOST_OPEN = 0.12

/** On small boards the map alone is enough where every border is closed and no more points than this are in doubt. */
const SMALL_BOARD = 13
const LITTLE = 2

/** A finished game. Who counts area still fills what lies between both sides. */
export interface Ending {
  readonly neutral: readonly number[]
}

/**
 * Whether a game is over, by the map of who will own what (1 is black's, -1 white's) and by how likely a strong player would
 * pass: who has to answer a threat does not.
 */
export function findEnding(
  board: Board,
  owners: Float32Array,
  passing: number,
  countsArea: boolean,
): Ending | undefined {
  if (!board.stones.includes(BLACK) || !board.stones.includes(WHITE)) return undefined
  const between = listRegions(board, owners).filter(({ walls }) => walls.size !== 1)
  const open = new Set(between.flatMap(({ points }) => points))
  if (open.size > MOST_OPEN * board.size ** 2) return undefined
  let doubt = 0
  for (let row = 1; row <= board.size; row++) {
    for (let point = row * ROW + 1; point <= row * ROW + board.size; point++) {
      if (!open.has(point) && Math.abs(owners[point]!) < SURE) doubt++
    }
  }
  const wanted = (countsArea ? LIKELY_BY_AREA : LIKELY) + MORE_FOR_REGION * between.length + MORE_FOR_DOUBT * doubt
  const isClosed = between.every(({ points }) => points.length === 1) && doubt <= LITTLE
  if (!(isClosed && board.size <= SMALL_BOARD) && passing < wanted) return undefined
  const isNeutral = (point: number) => board.stones[point] === EMPTY && Math.abs(owners[point]!) < SURE
  return { neutral: between.flatMap(({ points }) => (points.length === 1 ? points : points.filter(isNeutral))) }
}
