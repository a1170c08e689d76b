import { digestOf } from '../digest.ts'
import { FormatError } from '../json.ts'
import type { GameRecord, RecordMove } from './game-record.ts'
import { parseRankText } from './rank-text.ts'
import { defaultKomiFor, type GameRule, parseGameRules } from './rules.ts'
import { SgfReplayException } from './sgf-replay-exception.ts'
import { firstChildChain, parseSgfTree, type SgfNode } from './sgf-tree.ts'
import { type BoardPoint, type Move, pointNumber, type StoneColor } from './stone.ts'

/** The main line of one SGF text. */
export interface SgfRecord extends GameRecord {
  /** SHA-256 of the whole text, in hexadecimal. */
  readonly sourceDigest: string
  readonly handicap: number
  readonly blackPlayer?: string
  readonly whitePlayer?: string
  readonly blackRank?: string
  readonly whiteRank?: string
  readonly result?: string
}

const recordSizes = [9, 13, 19]
const maxMoves = 1000

const wholeNumber = /^[+-]?\d+$/
const realNumber = /^[+-]?(\d+\.?\d*|\.\d+)(e[+-]?\d+)?$/i

/** Reads a record that the board can replay; anything else throws an `SgfReplayException`. */
export function readSgf(text: string): SgfRecord {
  const root = parseSgfTree(text)
  requireOnly(root, 'GM', '1', 'unsupportedGame')
  requireOnly(root, 'FF', '4', 'unsupportedFileFormat')
  if (root.properties.has('AE')) throw new SgfReplayException('unsupportedSetupEdit')

  const size = readSize(root)
  const rules = readRules(root)
  const komi = readKomi(root, rules)
  const firstStones = readSetupStones(root, size)
  const handicap = readHandicap(root, firstStones)
  return {
    size,
    rules,
    komi,
    handicap,
    firstStones,
    firstPlayer: readFirstPlayer(root, handicap),
    moves: readMoves(root, size),
    blackPlayer: firstValue(root, 'PB'),
    whitePlayer: firstValue(root, 'PW'),
    blackRank: readRank(root, 'BR', 'PB'),
    whiteRank: readRank(root, 'WR', 'PW'),
    result: firstValue(root, 'RE'),
    sourceDigest: digestOf(text),
  }
}

function firstValue(node: SgfNode, property: string): string | undefined {
  return node.properties.get(property)?.[0]
}

/** The trimmed value, or undefined when it is missing or blank. */
function filledValue(node: SgfNode, property: string): string | undefined {
  return firstValue(node, property)?.trim() || undefined
}

/** Some records have it in the place of the player's name. */
const readRank = (node: SgfNode, rank: string, player: string) =>
  parseRankText(firstValue(node, rank)) ?? parseRankText(firstValue(node, player))

function malformed(message: string): SgfReplayException {
  return new SgfReplayException('malformedSgf', message)
}

function requireOnly(
  root: SgfNode,
  property: string,
  wanted: string,
  otherwise: 'unsupportedGame' | 'unsupportedFileFormat',
): void {
  const values = root.properties.get(property)
  if (values && (values.length !== 1 || values[0]!.trim() !== wanted)) throw new SgfReplayException(otherwise)
}

function readSize(root: SgfNode): number {
  const value = filledValue(root, 'SZ')
  if (value === undefined) return 19
  if (!wholeNumber.test(value)) throw malformed(`Invalid board size ${firstValue(root, 'SZ')}`)
  const size = Number(value)
  if (!recordSizes.includes(size)) throw malformed(`Unsupported board size ${size}`)
  return size
}

function readRules(root: SgfNode): GameRule {
  try {
    return parseGameRules(firstValue(root, 'RU'))
  } catch (error) {
    if (error instanceof FormatError) throw new SgfReplayException('unsupportedRules')
    throw error
  }
}

function readKomi(root: SgfNode, rules: GameRule): number {
  const value = filledValue(root, 'KM')
  if (value === undefined) return defaultKomiFor(rules)
  const komi = realNumber.test(value) ? Number(value) : Number.NaN
  if (!Number.isFinite(komi)) throw malformed(`Invalid komi ${firstValue(root, 'KM')}`)
  return komi
}

function readHandicap(root: SgfNode, firstStones: readonly Move[]): number {
  const value = filledValue(root, 'HA')
  if (value === undefined) return 0
  const handicap = wholeNumber.test(value) ? Number(value) : -1
  if (handicap < 0) throw malformed(`Invalid handicap ${firstValue(root, 'HA')}`)
  if (handicap > 0 && handicap !== firstStones.filter((stone) => stone.color === 'black').length) {
    throw malformed('HA must match the number of AB stones')
  }
  return handicap
}

function readFirstPlayer(root: SgfNode, handicap: number): StoneColor {
  const value = firstValue(root, 'PL')
  if (value === undefined) return handicap > 0 ? 'white' : 'black'
  switch (value.trim().toUpperCase()) {
    case 'B':
      return 'black'
    case 'W':
      return 'white'
    default:
      throw malformed(`Invalid PL ${value}`)
  }
}

function readSetupStones(root: SgfNode, size: number): Move[] {
  const stones: Move[] = []
  const taken = new Set<number>()
  for (const [property, color] of [
    ['AB', 'black'],
    ['AW', 'white'],
  ] as const) {
    for (const value of root.properties.get(property) ?? []) {
      for (const point of setupPoints(value, size)) {
        const number = pointNumber(point, size)
        if (taken.has(number)) throw malformed('Duplicate or conflicting setup stone')
        taken.add(number)
        stones.push({ ...point, color })
      }
    }
  }
  return stones
}

/** One point, or the rectangle between two corners. */
function setupPoints(value: string, size: number): BoardPoint[] {
  if (value.length === 2) return [readPoint(value, size)]
  if (value.length !== 5 || value[2] !== ':') {
    throw new SgfReplayException('unsupportedSetupEdit', `Unsupported setup point ${value}`)
  }
  const [a, b] = [readPoint(value.slice(0, 2), size), readPoint(value.slice(3), size)]
  const points: BoardPoint[] = []
  for (let row = Math.min(a.row, b.row); row <= Math.max(a.row, b.row); row++) {
    for (let column = Math.min(a.column, b.column); column <= Math.max(a.column, b.column); column++) {
      points.push({ column, row })
    }
  }
  return points
}

function readPoint(value: string, size: number): BoardPoint {
  if (value.length !== 2) throw new SgfReplayException('illegalMove', `Invalid SGF coordinate "${value}"`)
  const [column, row] = [value.charCodeAt(0) - 97, value.charCodeAt(1) - 97] as const
  if (Math.min(column, row) < 0 || Math.max(column, row) >= size) {
    throw new SgfReplayException('illegalMove', `Coordinate ${value} is outside ${size}`)
  }
  return { column, row }
}

function readMoves(root: SgfNode, size: number): RecordMove[] {
  const moves: RecordMove[] = []
  for (const node of firstChildChain(root)) {
    if (node !== root && ['AB', 'AW', 'AE', 'PL'].some((property) => node.properties.has(property))) {
      throw new SgfReplayException('unsupportedSetupEdit')
    }
    const [black, white] = [node.properties.get('B'), node.properties.get('W')]
    if (black && white) throw malformed('Node has both B and W')
    const values = black ?? white
    if (!values) continue
    if (values.length !== 1) throw malformed(`${black ? 'B' : 'W'} must have exactly one value`)
    const color = black ? 'black' : 'white'
    moves.push(values[0] === '' ? { color } : { color, point: readPoint(values[0]!, size) })
    if (moves.length > maxMoves) throw malformed(`Main line exceeds ${maxMoves} moves`)
  }
  return moves
}
