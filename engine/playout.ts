import type { Board } from './board.ts'
import { isSelfAtari } from './ladder.ts'
import { EDGE, EMPTY, PASS, POINTS, ROW, STEPS } from './points.ts'
import type { Random } from './random.ts'
import { EYES } from './surroundings.ts'
import type { PlayoutWeights } from './weights.ts'

/** Moves that chains in atari ask for. The order is that of the weights. */
export const URGENT = [
  'take the stone just played',
  'take the stones just joined',
  'save a stone just put in atari',
  'save stones just put in atari',
  'take a stone left in atari',
  'take stones left in atari',
] as const

/** Finds the urgent moves after the last two moves. */
export class UrgentMoves {
  readonly points = new Int32Array(12)
  readonly kinds = new Int32Array(12)
  count = 0

  look(board: Board, colour: number, last: number, before: number): void {
    const { stones } = board
    this.count = 0
    if (last !== PASS && stones[last] !== EMPTY) {
      if (board.inAtari(last)) this.add(board, last, 0)
      for (let step = 0; step < 4; step++) {
        const neighbour = last + STEPS[step]!
        if (stones[neighbour] === colour && board.inAtari(neighbour)) this.add(board, neighbour, 2)
      }
    }
    if (before === PASS || stones[before] !== colour) return
    for (let step = 0; step < 4; step++) {
      const neighbour = before + STEPS[step]!
      if (stones[neighbour] === 3 - colour && board.inAtari(neighbour)) this.add(board, neighbour, 4)
    }
  }

  private add(board: Board, stone: number, kind: number): void {
    this.points[this.count] = board.lastLiberty(stone)
    this.kinds[this.count++] = board.chainSize[board.chain[stone]!] === 1 ? kind : kind + 1
  }
}

/**
 * Plays a position to its end with quick moves that know the obvious. Each empty point has a weight for each colour that
 * follows from the eight points around it, and moves are drawn by weight; near the last move other weights count.
 */
export class Playout {
  /** Which colour was first to play on a point, 0 for none. */
  readonly first = new Uint8Array(POINTS)
  private readonly urgent = new UrgentMoves()
  private readonly chances = [new Int32Array(), new Int32Array(POINTS), new Int32Array(POINTS)] as const
  private readonly rowSums = [new Int32Array(), new Int32Array(ROW + 1), new Int32Array(ROW + 1)] as const

  constructor(
    private readonly board: Board,
    private readonly random: Random,
    private readonly weights: PlayoutWeights,
  ) {}

  run(toMove: number, lastMove: number, moveBefore: number): void {
    const { board, first } = this
    this.weighAll()
    let colour = toMove
    let last = lastMove
    let before = moveBefore
    let passes = 0
    for (let left = 3 * board.size * board.size; left > 0 && passes < 2; left--) {
      const point = this.choose(colour, last, before)
      if (point === PASS) {
        board.pass()
        passes++
      } else {
        board.play(point, colour)
        this.weighChanged()
        if (first[point] === 0) first[point] = colour
        passes = 0
      }
      before = last
      last = point
      colour = 3 - colour
    }
  }

  private choose(colour: number, last: number, before: number): number {
    const { board, random, urgent, weights } = this
    const near = weights.near[colour]!
    const far = weights.far[colour]!
    const { around, stones } = board
    urgent.look(board, colour, last, before)
    const rowSums = this.rowSums[colour]!
    const anywhere = rowSums[0]!
    let local = 0
    if (last !== PASS) {
      for (let step = 0; step < 8; step++) {
        const point = last + STEPS[step]!
        if (stones[point] === EMPTY) local += near[around[point]!]!
      }
    }
    for (let i = 0; i < urgent.count; i++) {
      const point = urgent.points[i]!
      local += weights.urgent[urgent.kinds[i]!]! * far[around[point]!]!
    }
    for (let tries = 0; tries < 6; tries++) {
      const point = this.draw(colour, last, random.below(anywhere + local), anywhere)
      if (point === PASS) break
      if (this.isSensible(point, colour)) return point
    }
    return this.anyMove(colour)
  }

  /** The point on which a number below the sum of all weights falls. */
  private draw(colour: number, last: number, drawn: number, anywhere: number): number {
    const { urgent, weights } = this
    const { around, stones } = this.board
    let left = drawn
    if (left < anywhere) {
      const rowSums = this.rowSums[colour]!
      const chances = this.chances[colour]!
      let row = 1
      while (left >= rowSums[row]!) left -= rowSums[row++]!
      let point = row * ROW + 1
      while (left >= chances[point]!) left -= chances[point++]!
      return point
    }
    left -= anywhere
    for (let i = 0; i < urgent.count; i++) {
      const point = urgent.points[i]!
      left -= weights.urgent[urgent.kinds[i]!]! * weights.far[colour]![around[point]!]!
      if (left < 0) return point
    }
    for (let step = 0; step < 8; step++) {
      const point = last + STEPS[step]!
      if (stones[point] !== EMPTY) continue
      left -= weights.near[colour]![around[point]!]!
      if (left < 0) return point
    }
    return PASS
  }

  private anyMove(colour: number): number {
    const { board } = this
    const { empty, emptyCount, around } = board
    const start = this.random.below(emptyCount)
    for (let i = 0; i < emptyCount; i++) {
      const point = empty[start + i < emptyCount ? start + i : start + i - emptyCount]!
      if (!(EYES[around[point]!]! & colour) && this.isSensible(point, colour)) return point
    }
    return PASS
  }

  /** A stone that can be taken at once is wasted, unless it kills: few stones inside the last two liberties of a chain. */
  private isSensible(point: number, colour: number): boolean {
    const { board } = this
    if (!board.isLegal(point, colour)) return false
    if (!isSelfAtari(board, point, colour)) return true
    let stones = 1
    let kills = false
    for (let step = 0; step < 4; step++) {
      const neighbour = point + STEPS[step]!
      const stone = board.stones[neighbour]!
      if (stone === colour) stones += board.chainSize[board.chain[neighbour]!]!
      else if (stone === 3 - colour && board.countLiberties(neighbour, 3) === 2) kills = true
    }
    return kills && stones <= 4
  }

  private weighAll(): void {
    for (const colour of [1, 2] as const) {
      this.rowSums[colour].fill(0)
      this.chances[colour].fill(0)
    }
    const { empty, emptyCount } = this.board
    for (let i = 0; i < emptyCount; i++) this.weigh(empty[i]!)
  }

  private weighChanged(): void {
    const { changed, changedCount } = this.board
    for (let i = 0; i < changedCount; i++) {
      const point = changed[i]!
      this.weigh(point)
      for (let step = 0; step < 8; step++) this.weigh(point + STEPS[step]!)
    }
  }

  private weigh(point: number): void {
    const { board, chances, rowSums, weights } = this
    const stone = board.stones[point]
    if (stone === EDGE) return
    const around = board.around[point]!
    const black = stone === EMPTY ? weights.far[1][around]! : 0
    const white = stone === EMPTY ? weights.far[2][around]! : 0
    const blackChange = black - chances[1][point]!
    const whiteChange = white - chances[2][point]!
    if (blackChange === 0 && whiteChange === 0) return
    const row = (point / ROW) | 0
    chances[1][point] = black
    chances[2][point] = white
    rowSums[1][row]! += blackChange
    rowSums[2][row]! += whiteChange
    // The sum of all rows stands before the first one.
    rowSums[1][0]! += blackChange
    rowSums[2][0]! += whiteChange
  }
}
