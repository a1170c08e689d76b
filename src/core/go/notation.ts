import type { BoardPosition } from './board-position.ts'
import { type BoardPoint, type Move, numberedPoint, type StoneColor } from './stone.ts'

/** The letters above the columns; there is no I. */
const columnLetters = 'ABCDEFGHJKLMNOPQRSTUVWXYZ'
const widestNamed = 19

export function formatColumnLabel(column: number): string {
  return columnLetters[column] ?? String(column + 1)
}

/** What players and the server call a point: column letter, then the row counted from the bottom, as in D4. */
export function formatPointLabel(size: number, column: number, row: number): string {
  if (Math.min(column, row) < 0 || Math.max(column, row) >= size) throw new RangeError('out of bounds')
  if (column >= widestNamed) throw new RangeError('unsupported column')
  return `${columnLetters[column]}${size - row}`
}

/** Undefined for a pass and for anything that is no label. The column may lie beyond a small board. */
export function parsePointLabel(size: number, label: unknown): BoardPoint | undefined {
  const parts = /^([A-HJ-T])([+-]?\d+)$/i.exec(String(label ?? '').trim())
  if (!parts) return undefined
  const number = Number(parts[2])
  if (number < 1 || number > size) return undefined
  return { column: columnLetters.indexOf(parts[1]!.toUpperCase()), row: size - number }
}

export function parseStoneColorWire(value: unknown): StoneColor | undefined {
  const name = String(value ?? '').toUpperCase()
  return name === 'BLACK' ? 'black' : name === 'WHITE' ? 'white' : undefined
}

const boardTextColors: Readonly<Record<string, StoneColor>> = { B: 'black', b: 'black', W: 'white', w: 'white' }

/** The stones of a board written as one character for each point, row by row; undefined when the length is wrong. */
export function parseBoardText(size: number, text: string): Move[] | undefined {
  if (text.length !== size * size) return undefined
  const stones: Move[] = []
  for (let index = 0; index < text.length; index++) {
    const color = boardTextColors[text.charAt(index)]
    if (color) stones.push({ ...numberedPoint(index, size), color })
  }
  return stones
}

/** Writes a board so that `parseBoardText` reads it. */
export const boardText = (position: BoardPosition): string =>
  Array.from(position.copyCells(), (cell) => '.BW'[cell]).join('')
