import { provider } from '#core/container.ts'

type Triple = readonly [column: number, row: number, value: number]

/** A row of the file of shapes: its head tells what the columns mean. */
export interface ShapeRule {
  readonly name: string
  readonly boardSize: number | undefined
  readonly isCorner: boolean
  /** Where in the pattern the move may stand, with the sign that its side has there. */
  readonly anchors: readonly Triple[]
  readonly pattern: readonly Triple[]
}

/** A board as numbers, row by row: 1 for black, -1 for white, 0 for a free point. */
export interface SignedBoard {
  readonly size: number
  at(column: number, row: number): number
}

/** All ways to turn and mirror a board. */
const directions: readonly ((x: number, y: number) => readonly [number, number])[] = [
  (x: number, y: number) => [x, y],
  (x: number, y: number) => [-x, y],
  (x: number, y: number) => [x, -y],
  (x: number, y: number) => [-x, -y],
  (x: number, y: number) => [y, x],
  (x: number, y: number) => [-y, x],
  (x: number, y: number) => [y, -x],
  (x: number, y: number) => [-y, -x],
]

/** One bad number makes the whole file unusable. */
export function parseShapeFile(text: string): ShapeRule[] {
  return text.split('\n').flatMap((row) => {
    const line = row.trimEnd()
    const [name, size, kind, anchors, pattern] = line.split('\t')
    if (line === '' || line.startsWith('#') || pattern === undefined) return []
    return {
      name: name!,
      boardSize: size ? wholeNumber(size) : undefined,
      isCorner: kind === 'corner',
      anchors: parseShapeTriples(anchors!),
      pattern: parseShapeTriples(pattern),
    }
  })
}

function parseShapeTriples(text: string): Triple[] {
  return text.split(';').flatMap((piece) => {
    const numbers = piece.split(',')
    return numbers.length === 3 ? [numbers.map(wholeNumber) as unknown as Triple] : []
  })
}

function wholeNumber(text: string): number {
  if (!/^[+-]?\d+$/.test(text.trim())) throw new Error(`Not a number in the file of shapes: ${text}`)
  return Number(text)
}

/** Whether the stone that was just played there makes the shape. */
export function matchShapePattern(rule: ShapeRule, board: SignedBoard, column: number, row: number): boolean {
  const { boardSize, isCorner, anchors, pattern } = rule
  const { size } = board
  if (boardSize !== undefined && boardSize !== size) return false
  const mover = board.at(column, row)
  const fromEdge = (line: number) => ((line % (size - 1)) + size - 1) % (size - 1)
  return anchors.some(([x, y, sign]) => {
    const isThere = directions.some((turn) => {
      const [imageColumn, imageRow] = turn(x, y)
      return fromEdge(imageColumn) === column && fromEdge(imageRow) === row
    })
    if (isCorner && !isThere) return false
    return directions.some((turn) =>
      pattern.every(([cellX, cellY, value]) => {
        const [right, down] = turn(cellX - x, cellY - y)
        const [atColumn, atRow] = [column + right, row + down]
        const isOnBoard = atColumn >= 0 && atRow >= 0 && atColumn < size && atRow < size
        return isOnBoard && board.at(atColumn, atRow) === value * mover * sign
      }),
    )
  })
}

/** The file is read once; whoever asks later gets the same answer. Without it moves keep the names that need no shape. */
export const shapesProvider = provider(async (): Promise<readonly ShapeRule[]> => {
  try {
    const response = await fetch('/assets/shapes/patterns.txt')
    if (!response.ok) throw new Error(`${response.status}`)
    return parseShapeFile(await response.text())
  } catch (error) {
    console.debug(`No shapes: ${error}`)
    return []
  }
})
