import type { Board } from './board.ts'
import { BLACK, EMPTY, ROW } from './points.ts'

/** Who counts points takes one for black from here on, and one for white from the same below zero. */
const COUNTS = 0.2

/** A game is over when so little of the board is still in doubt: then it is counted as it stands. */
const DOUBT_AT_END = 0.1

/** Changes of mind about open points, the smallest first. */
const SHIFTS = Array.from({ length: 61 }, (_, index) => (index % 2 === 0 ? 0.01 : -0.01) * Math.ceil(index / 2))

/**
 * Makes a map of who will own what tell the same score as the lead that is expected, since people count on it: open points
 * go to one side or the other until it does. Gives black's points less white's, as they are counted then.
 */
export function settleScore(board: Board, owners: Float32Array, lead: number): number {
  const open: number[] = []
  let stones = 0
  let doubt = 0
  for (let row = 1; row <= board.size; row++) {
    for (let point = row * ROW + 1; point <= row * ROW + board.size; point++) {
      const stone = board.stones[point]!
      doubt += 1 - Math.abs(owners[point]!)
      if (stone === EMPTY) open.push(point)
      else if (isDead(board, owners, point)) stones += counted(owners[point]!)
      else stones += stone === BLACK ? 1 : -1
    }
  }
  const scoreWith = (shift: number) => open.reduce((sum, point) => sum + counted(owners[point]! + shift), stones)
  if (doubt < DOUBT_AT_END * board.size ** 2) return scoreWith(0)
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
  let sum = 0
  let at = stone
  do {
    sum += owners[at]!
    at = board.next[at]!
  } while (at !== stone)
  return board.stones[stone] === BLACK ? sum < 0 : sum > 0
}
