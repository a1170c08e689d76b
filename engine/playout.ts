import type { Board } from './board.ts'
import { EDGE, EMPTY, PASS, POINTS, STEPS } from './points.ts'
import type { Random } from './random.ts'
import { EYES, OPEN } from './surroundings.ts'

/** Plays a position to its end with quick moves that know the obvious. */
export class Playout {
  /** Which colour was first to play on a point, 0 for none. */
  readonly first = new Uint8Array(POINTS)

  constructor(
    private readonly board: Board,
    private readonly random: Random,
  ) {}

  run(toMove: number, lastMove: number): void {
    const { board, first } = this
    let colour = toMove
    let last = lastMove
    let passes = 0
    for (let left = 3 * board.size * board.size; left > 0 && passes < 2; left--) {
      const point = this.choose(colour, last)
      if (point === PASS) {
        board.pass()
        passes++
      } else {
        board.play(point, colour)
        if (first[point] === 0) first[point] = colour
        passes = 0
      }
      last = point
      colour = 3 - colour
    }
  }

  private choose(colour: number, last: number): number {
    if (last !== PASS) {
      const urgent = this.answerAtari(colour, last)
      if (urgent !== PASS) return urgent
    }
    return this.anywhere(colour)
  }

  /** Takes what the last move left in atari, or saves what it put in atari. */
  private answerAtari(colour: number, last: number): number {
    const { board } = this
    if (board.stones[last] !== EMPTY && board.inAtari(last)) {
      const point = board.lastLiberty(last)
      if (board.isLegal(point, colour)) return point
    }
    for (let step = 0; step < 4; step++) {
      const neighbour = last + STEPS[step]!
      if (board.stones[neighbour] !== colour || !board.inAtari(neighbour)) continue
      const point = board.lastLiberty(neighbour)
      if (board.isLegal(point, colour) && !this.isSelfAtari(point, colour)) return point
    }
    return PASS
  }

  private anywhere(colour: number): number {
    const { board } = this
    const { empty, emptyCount, around } = board
    const start = this.random.below(emptyCount)
    for (let i = 0; i < emptyCount; i++) {
      const point = empty[start + i < emptyCount ? start + i : start + i - emptyCount]!
      if (EYES[around[point]!]! & colour || !board.isLegal(point, colour) || this.isSelfAtari(point, colour)) continue
      return point
    }
    return PASS
  }

  /** Whether a stone on the point would stand in a chain with a single liberty, and takes nothing. */
  private isSelfAtari(point: number, colour: number): boolean {
    const { board } = this
    let liberty = PASS
    for (let step = 0; step < 4; step++) {
      const neighbour = point + STEPS[step]!
      const stone = board.stones[neighbour]!
      if (stone === EDGE) continue
      if (stone === EMPTY) {
        if (liberty !== PASS && liberty !== neighbour) return false
        liberty = neighbour
      } else if (stone !== colour) {
        if (board.inAtari(neighbour)) return false
      } else if (!board.inAtari(neighbour)) {
        const count = board.countLiberties(neighbour, 3)
        if (count > 2) return false
        const other = board.found[0] === point ? board.found[1]! : board.found[0]!
        if (liberty !== PASS && liberty !== other) return false
        liberty = other
      }
    }
    return true
  }
}

/** The points each side holds at the end of a playout, black's less white's. */
export function countArea(board: Board, owner: Int8Array): number {
  let balance = 0
  const { stones, around, size } = board
  for (let y = 1; y <= size; y++) {
    for (let point = y * 20 + 1; point <= y * 20 + size; point++) {
      let colour = stones[point]!
      if (colour === EMPTY) colour = OPEN[around[point]!] ? 0 : sidesAround(around[point]!)
      const value = colour === 1 ? 1 : colour === 2 ? -1 : 0
      owner[point] = value
      balance += value
    }
  }
  return balance
}

function sidesAround(surroundings: number): number {
  let sides = 0
  for (let step = 0; step < 4; step++) {
    const stone = (surroundings >> (2 * step)) & 3
    if (stone !== EDGE) sides |= stone
  }
  return sides
}
