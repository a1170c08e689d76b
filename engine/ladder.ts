import { Board } from './board.ts'
import { EDGE, EMPTY, LARGEST_BOARD, STEPS } from './points.ts'

const DEEPEST = 80

/** Reads whether chains with one or two liberties can be taken by chasing them. */
export class LadderReader {
  private readonly boards = Array.from({ length: DEEPEST + 2 }, () => new Board(LARGEST_BOARD))
  private effort = 0

  /** Whether the owner of a chain in atari can save it when he plays on `point`. */
  saves(board: Board, stone: number, point: number): boolean {
    this.effort = 0
    return this.getsAway(board, stone, point, 0)
  }

  /** Whether a chain with two liberties is lost when the other side plays on `point`, one of them. */
  catches(board: Board, stone: number, point: number): boolean {
    this.effort = 0
    return this.isCaught(board, stone, point, 0)
  }

  private getsAway(board: Board, stone: number, point: number, depth: number): boolean {
    const colour = board.stones[stone]!
    if (!board.isLegal(point, colour)) return false
    const after = this.boards[depth]!
    after.copyFrom(board)
    after.play(point, colour)
    const liberties = after.countLiberties(stone, 3)
    return liberties === 3 || (liberties === 2 && !this.isLost(after, stone, depth + 1))
  }

  private isLost(board: Board, stone: number, depth: number): boolean {
    const liberties = board.countLiberties(stone, 3)
    if (liberties < 2) return true
    // What takes long to read is no plain ladder: the chain counts as safe.
    if (liberties > 2 || depth > DEEPEST || ++this.effort > 120) return false
    const one = board.found[0]!
    const other = board.found[1]!
    return this.isCaught(board, stone, one, depth) || this.isCaught(board, stone, other, depth)
  }

  private isCaught(board: Board, stone: number, point: number, depth: number): boolean {
    const colour = board.stones[stone]!
    if (!board.isLegal(point, 3 - colour)) return false
    const after = this.boards[depth]!
    after.copyFrom(board)
    after.play(point, 3 - colour)
    if (!after.inAtari(stone)) return false
    if (this.getsAway(after, stone, after.lastLiberty(stone), depth + 1)) return false
    return !this.takesAndLives(after, stone, depth)
  }

  /** Whether the chain gets away by taking a chain next to it. */
  private takesAndLives(board: Board, stone: number, depth: number): boolean {
    const enemy = 3 - board.stones[stone]!
    let at = stone
    do {
      for (let step = 0; step < 4; step++) {
        const neighbour = at + STEPS[step]!
        if (board.stones[neighbour] !== enemy || !board.inAtari(neighbour)) continue
        if (this.getsAway(board, stone, board.lastLiberty(neighbour), depth + 1)) return true
      }
      at = board.next[at]!
    } while (at !== stone)
    return false
  }
}

/** Whether a stone on the point would stand in a chain with a single liberty, and takes nothing. */
export function isSelfAtari(board: Board, point: number, colour: number): boolean {
  const { stones, found } = board
  let liberty = 0
  for (let step = 0; step < 4; step++) {
    const neighbour = point + STEPS[step]!
    const stone = stones[neighbour]!
    if (stone === EDGE) continue
    if (stone === EMPTY) {
      if (liberty !== 0 && liberty !== neighbour) return false
      liberty = neighbour
    } else if (stone !== colour) {
      if (board.inAtari(neighbour)) return false
    } else if (!board.inAtari(neighbour)) {
      if (board.countLiberties(neighbour, 3) > 2) return false
      const other = found[0] === point ? found[1]! : found[0]!
      if (liberty !== 0 && liberty !== other) return false
      liberty = other
    }
  }
  return true
}
