export type StoneColor = 'black' | 'white'

/** Column and row count from 0, from the top left corner. */
export interface BoardPoint {
  readonly column: number
  readonly row: number
}

/** A stone of a colour at a point: placed at the start or played. */
export interface Move extends BoardPoint {
  readonly color: StoneColor
}

export function opponentOf(color: StoneColor): StoneColor {
  return color === 'black' ? 'white' : 'black'
}

export function samePoint(a: BoardPoint, b: BoardPoint): boolean {
  return a.column === b.column && a.row === b.row
}
