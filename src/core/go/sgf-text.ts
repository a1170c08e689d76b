import type { RecordMove } from './game-record.ts'
import type { BoardPoint, Move, StoneColor } from './stone.ts'

/** A point as SGF writes it: "aa" is the top left corner. */
export function sgfPointLetters({ column, row }: BoardPoint): string {
  return String.fromCharCode(97 + column, 97 + row)
}

/** A text made safe to stand between brackets, on one line. */
export function escapeSgfText(text: string): string {
  return text
    .replace(/[\\\]]/g, '\\$&')
    .replaceAll('\r', '')
    .replaceAll('\n', ' ')
}

export function sgfColorLetter(color: StoneColor): 'B' | 'W' {
  return color === 'black' ? 'B' : 'W'
}

export function sgfMoveNode({ color, point }: RecordMove): string {
  return `;${sgfColorLetter(color)}[${point ? sgfPointLetters(point) : ''}]`
}

/** How a game ended: B+R, W+3.5, or 0 when nobody won. */
export const sgfResult = (winner: StoneColor | undefined, by?: string | number): string =>
  winner ? `${sgfColorLetter(winner)}+${by ?? ''}` : '0'

/** AB and AW, each only when there are such stones. */
export function sgfSetupStones(stones: readonly Move[]): string {
  return (['black', 'white'] as const)
    .map((color) => {
      const points = stones.filter((stone) => stone.color === color).map(sgfPointLetters)
      return points.length > 0 ? `A${sgfColorLetter(color)}[${points.join('][')}]` : ''
    })
    .join('')
}
