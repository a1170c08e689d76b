export type StoneColor = 'black' | 'white'

/** Column and row count from 0, from the top left corner. */
export interface BoardPoint {
  readonly column: number
  readonly row: number
}

/** A rectangle of points, its edges included. */
export interface BoardRegion {
  readonly top: number
  readonly left: number
  readonly bottom: number
  readonly right: number
}

/** A stone of a colour at a point: placed at the start or played. */
export interface Move extends BoardPoint {
  readonly color: StoneColor
}

export function opponentOf(color: StoneColor): StoneColor {
  return color === 'black' ? 'white' : 'black'
}

/** The points of a board are numbered row by row from the top left corner. */
export function pointNumber({ column, row }: BoardPoint, boardSize: number): number {
  return row * boardSize + column
}

export function numberedPoint(number: number, boardSize: number): BoardPoint {
  return { column: number % boardSize, row: Math.floor(number / boardSize) }
}

export function samePoint(a: BoardPoint, b: BoardPoint): boolean {
  return a.column === b.column && a.row === b.row
}

/** How far apart, as a king walks. */
export const pointDistance = (a: BoardPoint, b: BoardPoint): number =>
  Math.max(Math.abs(a.column - b.column), Math.abs(a.row - b.row))

/** The same where either may be a pass. */
export const isSamePlace = (a: BoardPoint | undefined, b: BoardPoint | undefined): boolean =>
  a?.column === b?.column && a?.row === b?.row

interface Placing {
  readonly point: BoardPoint
}

/** The last stone that was played, whatever passes followed. */
export function lastStoneMove<T extends Partial<Placing>>(moves: readonly T[]): (T & Placing) | undefined {
  return moves.findLast((move): move is T & Placing => move.point !== undefined)
}
