import type { Board } from './board.ts'
import { BLACK, EDGE, EMPTY, POINTS, ROW, WHITE } from './points.ts'

/** Who counts points takes one for black from here on, and one for white from the same below zero. */
const COUNTS = 0.2

/** Somebody surely owns a point from here on. */
export const SURE = 0.7

/** A game is over when so little of the board is still in doubt: then it is counted as it stands. */
const DOUBT_AT_END = 0.1

/** With more in doubt than this, walls are no borders yet. */
const DOUBT_BETWEEN_WALLS = 0.3

/** Changes of mind about open points, the smallest first. */
const SHIFTS = Array.from({ length: 61 }, (_, index) => (index % 2 === 0 ? 0.01 : -0.01) * Math.ceil(index / 2))

/**
 * Makes a map of who will own what tell the same score as the lead that is expected, since people count on it: open points
 * go to one side or the other until it does. Gives black's points less white's, as they are counted then.
 */
export function settleScore(board: Board, owners: Float32Array, lead: number): number {
  const area = board.size ** 2
  const doubt = doubtOn(board, owners)
  if (doubt < DOUBT_AT_END * area) leaveNeutral(board, owners)
  const isClosed = doubt < DOUBT_BETWEEN_WALLS * area && closeRegions(board, owners)
  const open: number[] = []
  let stones = 0
  for (let row = 1; row <= board.size; row++) {
    for (let point = row * ROW + 1; point <= row * ROW + board.size; point++) {
      const stone = board.stones[point]!
      if (stone === EMPTY) open.push(point)
      else if (isDead(board, owners, point)) stones += counted(owners[point]!)
      else stones += stone === BLACK ? 1 : -1
    }
  }
  const scoreWith = (shift: number) => open.reduce((sum, point) => sum + counted(owners[point]! + shift), stones)
  if (isClosed || doubt < DOUBT_AT_END * area) return scoreWith(0)
  let best = 0
  for (const shift of SHIFTS) {
    if (Math.abs(scoreWith(shift) - lead) < Math.abs(scoreWith(best) - lead) - 0.5) best = shift
  }
  for (const point of open) owners[point] = Math.max(-1, Math.min(owners[point]! + best, 1))
  return scoreWith(0)
}

const counted = (owner: number): number => (owner >= COUNTS ? 1 : owner <= -COUNTS ? -1 : 0)

/** Whether the points of a chain go to the other side, all in all. */
function isDead(board: Board, owners: Float32Array, stone: number): boolean {
  const owner = ownerOfChain(board, owners, stone)
  return board.stones[stone] === BLACK ? owner < 0 : owner > 0
}

/** What the points of a chain are on average. */
export function ownerOfChain({ next, chainSize, chain }: Board, owners: Float32Array, stone: number): number {
  let sum = 0
  let at = stone
  do {
    sum += owners[at]!
    at = next[at]!
  } while (at !== stone)
  return sum / chainSize[chain[stone]!]!
}

/** Nobody makes territory of so few points that touch stones of both colours. */
const TOO_FEW = 2

/** What lies between both sides, and is surely nobody's, counts for nobody. */
function leaveNeutral(board: Board, owners: Float32Array): void {
  for (const { points, walls } of listRegions(board, owners)) {
    const isSomebodys = points.length > TOO_FEW && points.some((point) => Math.abs(owners[point]!) > SURE)
    if (walls.size < 2 || isSomebodys) continue
    for (const point of points) owners[point] = 0
  }
}

function doubtOn(board: Board, owners: Float32Array): number {
  let doubt = 0
  for (let row = 1; row <= board.size; row++) {
    for (let column = 1; column <= board.size; column++) doubt += 1 - Math.abs(owners[row * ROW + column]!)
  }
  return doubt
}

/** Points that hang together, empty or with dead stones on them, and the colours of the living stones around them. */
export interface Region {
  readonly points: readonly number[]
  readonly walls: ReadonlySet<number>
}

export function listRegions(board: Board, owners: Float32Array): Region[] {
  const seen = new Uint8Array(POINTS)
  const isOpen = (point: number) => board.stones[point] === EMPTY || isDead(board, owners, point)
  const regions: Region[] = []
  for (let row = 1; row <= board.size; row++) {
    for (let start = row * ROW + 1; start <= row * ROW + board.size; start++) {
      if (seen[start] || !isOpen(start)) continue
      const points = [start]
      seen[start] = 1
      const walls = new Set<number>()
      for (const point of points) {
        for (const next of [point - ROW, point - 1, point + 1, point + ROW]) {
          const stone = board.stones[next]!
          if (stone === EDGE || seen[next]) continue
          if (!isOpen(next)) {
            walls.add(stone)
            continue
          }
          seen[next] = 1
          points.push(next)
        }
      }
      regions.push({ points, walls })
    }
  }
  return regions
}

/**
 * Gives every region that is left open, dead stones and all, to the side whose living stones alone surround it. Answers
 * false, and changes nothing, while a region lies between both sides.
 */
function closeRegions(board: Board, owners: Float32Array): boolean {
  if (!board.stones.includes(BLACK) || !board.stones.includes(WHITE)) return false
  const regions = listRegions(board, owners)
  if (regions.some(({ walls }) => walls.size !== 1)) return false
  for (const { points, walls } of regions) {
    const side = walls.has(BLACK) ? 1 : -1
    for (const point of points) owners[point] = side * Math.max(COUNTS, side * owners[point]!)
  }
  return true
}
