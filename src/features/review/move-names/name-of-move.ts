import type { BoardPosition } from '#core/go/board-position.ts'
import type { BoardPoint, StoneColor } from '#core/go/stone.ts'
import type { PlainTextId } from '#core/l10n/table.ts'
import { matchShapePattern, type ShapeRule, type SignedBoard } from './shapes.ts'

/** What a move is called, with the text that says so. */
export const moveNames = {
  pass: 'pass',
  take: 'capture',
  atari: 'atari',
  suicide: 'suicide',
  fill: 'fill',
  connect: 'connect',
  tengen: 'tengen',
  hoshi: 'hoshi',
  'low-chinese-opening': 'lowChineseOpening',
  'high-chinese-opening': 'highChineseOpening',
  'orthodox-opening': 'orthodoxOpening',
  'enclosure-opening': 'enclosureOpening',
  'kobayashi-opening': 'kobayashiOpening',
  'small-chinese-opening': 'smallChineseOpening',
  'micro-chinese-opening': 'microChineseOpening',
  'sanrensei-opening': 'sanrenseiOpening',
  'nirensei-opening': 'nirenseiOpening',
  'shusaku-opening': 'shusakuOpening',
  'low-approach': 'lowApproach',
  'high-approach': 'highApproach',
  'low-enclosure': 'lowEnclosure',
  'high-enclosure': 'highEnclosure',
  'mouth-shape': 'mouthShape',
  'table-shape': 'tableShape',
  'tippy-table': 'tippyTable',
  'bamboo-joint': 'bambooJoint',
  trapezium: 'trapezium',
  diamond: 'diamond',
  'tigers-mouth': 'tigersMouth',
  'empty-triangle': 'emptyTriangle',
  turn: 'turn',
  stretch: 'stretch',
  diagonal: 'diagonal',
  wedge: 'wedge',
  hane: 'hane',
  cut: 'shapeCut',
  square: 'square',
  'throwing-star': 'throwingStar',
  parallelogram: 'parallelogram',
  'dogs-head': 'dogsHead',
  'horses-head': 'horsesHead',
  attachment: 'attachment',
  'one-point-jump': 'onePointJump',
  'big-bulge': 'bigBulge',
  'small-knight': 'smallKnight',
  'two-point-jump': 'twoPointJump',
  'large-knight': 'largeKnight',
  '3-3-point-invasion': 'n33PointInvasion',
  'shoulder-hit': 'shoulderHit',
  'diagonal-jump': 'diagonalJump',
  '3-4-point': 'n34Point',
  '4-4-point': 'n44Point',
  '3-3-point': 'n33Point',
  '3-5-point': 'n35Point',
  '4-5-point': 'n45Point',
  '6-3-point': 'n63Point',
  '6-4-point': 'n64Point',
  '5-5-point': 'n55Point',
} as const satisfies Record<string, PlainTextId>

export const moveNameLabel = (name: string | undefined): PlainTextId | undefined =>
  name !== undefined && Object.hasOwn(moveNames, name) ? moveNames[name as keyof typeof moveNames] : undefined

/** What a move does, or else the shape that it makes. `before` is the position it was played in. */
export function nameOfMove(
  shapes: readonly ShapeRule[],
  before: BoardPosition,
  color: StoneColor,
  point: BoardPoint | undefined,
): string | undefined {
  if (!point) return 'pass'
  const { column, row } = point
  const { size } = before
  if (before.stoneAt(column, row)) return undefined
  const mover = color === 'black' ? 1 : -1
  const cells = Int8Array.from(before.copyCells(), (cell) => [0, 1, -1][cell]!)
  const board: SignedBoard = { size, at: (column, row) => cells[row * size + column]! }

  const around = neighboursOf(board, column, row)
  const theirs = around.filter(([x, y]) => board.at(x, y) === -mover).map(([x, y]) => cappedLiberties(board, x, y))
  if (theirs.includes(1)) return 'take'
  if (theirs.includes(2)) return 'atari'
  const own = around.filter(([x, y]) => board.at(x, y) === mover).length
  cells[row * size + column] = mover
  if (cappedLiberties(board, column, row) === 0) return 'suicide'
  if (own === around.length) return 'fill'
  if (own >= 2) return 'connect'
  const shape = shapes.find((rule) => matchShapePattern(rule, board, column, row))
  if (shape) return shape.name
  return starName(size, column, row)
}

/** The points in the middle of the board and of its sides. */
function starName(size: number, column: number, row: number): string | undefined {
  if (size % 2 === 0) return undefined
  const middle = (size - 1) / 2
  if (column === middle && row === middle) return 'tengen'
  const near = size >= 13 ? 3 : 2
  const isNearEdge = (line: number) => line === near || line === size - 1 - near
  const isSide = (column === middle && isNearEdge(row)) || (row === middle && isNearEdge(column))
  return size > 7 && isSide ? 'hoshi' : undefined
}

function neighboursOf({ size }: SignedBoard, column: number, row: number) {
  const around: readonly (readonly [number, number])[] = [
    [column - 1, row],
    [column + 1, row],
    [column, row - 1],
    [column, row + 1],
  ]
  return around.filter(([x, y]) => x >= 0 && y >= 0 && x < size && y < size)
}

/** More of them make no difference here. */
function cappedLiberties(board: SignedBoard, column: number, row: number): number {
  const color = board.at(column, row)
  const seen = new Set([row * board.size + column])
  const stones = [[column, row] as const]
  let liberties = 0
  // The list grows while it is walked.
  for (const [x, y] of stones) {
    for (const next of neighboursOf(board, x, y)) {
      const number = next[1] * board.size + next[0]
      const cell = board.at(...next)
      if (seen.has(number) || cell === -color) continue
      seen.add(number)
      if (cell === color) stones.push(next)
      else if (++liberties === 3) return 3
    }
  }
  return liberties
}
