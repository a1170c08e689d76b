import type { Board } from './board.ts'
import { BLACK, EDGE, EMPTY, ROW, WHITE } from './points.ts'
import { neighbourIn } from './surroundings.ts'

const VALUES = Int8Array.of(0, 1, -1, 0)

/** Notes who holds each point after a playout (1 black, -1 white). Gives black's points less white's. */
export function countArea(board: Board, owners: Int8Array): number {
  const { stones, around, size } = board
  let balance = 0
  for (let row = 1; row <= size; row++) {
    for (let point = row * ROW + 1; point <= row * ROW + size; point++) {
      const stone = stones[point]!
      const owner = VALUES[stone === EMPTY ? ownerOfEmpty(around[point]!) : stone]!
      owners[point] = owner
      balance += owner
    }
  }
  return balance
}

/** Whoever alone stands around a point holds it. At the end of a playout that is one step, not a region. */
function ownerOfEmpty(surroundings: number): number {
  let colours = 0
  for (let step = 0; step < 4; step++) {
    const stone = neighbourIn(surroundings, step)
    if (stone !== EDGE) colours |= stone
  }
  return colours === BLACK || colours === WHITE ? colours : EMPTY
}
