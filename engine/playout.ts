import { Board } from './board.ts'
import { isSelfAtari } from './ladder.ts'
import { BLACK, EMPTY, LARGEST_BOARD, PASS, POINTS, ROW, STEPS } from './points.ts'
import type { Random } from './random.ts'
import { countArea } from './score.ts'
import { EYES, OPEN } from './surroundings.ts'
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

/** Plays positions to their end. */
export interface Playouts {
  /** Which colour was first to play on a point, 0 for none. */
  readonly first: Uint8Array
  /** How often black more than white held each point at the end. */
  readonly held: Int32Array
  /** Leaves the board in any state. Gives black's points less white's. */
  run(board: Board, toMove: number, lastMove: number, moveBefore: number): number
}

/**
 * Plays a position to its end with quick moves that know the obvious. Each empty point has a weight for each colour that
 * follows from the eight points around it, and moves are drawn by weight; near the last move other weights count.
 */
export class Playout implements Playouts {
  readonly first = new Uint8Array(POINTS)
  readonly held = new Int32Array(POINTS)
  private readonly owners = new Int8Array(POINTS)
  private board = new Board(LARGEST_BOARD)
  private readonly urgent = new UrgentMoves()
  /** The weight of each empty point, both colours in one number as in the tables. */
  private readonly chances = new Uint32Array(POINTS)
  /** The sums of each row, black's in even places; those of the whole board stand before the first row. */
  private readonly sums = new Int32Array(2 * ROW + 2)

  constructor(
    private readonly weights: PlayoutWeights,
    private readonly random: Random,
  ) {}

  run(board: Board, toMove: number, lastMove: number, moveBefore: number): number {
    const { first, held, owners } = this
    this.board = board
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
    const balance = countArea(board, owners)
    for (let point = 0; point < POINTS; point++) held[point]! += owners[point]!
    return balance
  }

  private choose(colour: number, last: number, before: number): number {
    const { board, random, urgent, weights } = this
    const { near } = weights
    const { around, stones } = board
    const half = colour === BLACK ? 0 : 16
    urgent.look(board, colour, last, before)
    const anywhere = this.sums[colour - 1]!
    let local = 0
    if (last !== PASS) {
      for (let step = 0; step < 8; step++) {
        const point = last + STEPS[step]!
        if (stones[point] === EMPTY) local += (near[around[point]!]! >>> half) & 0xffff
      }
    }
    for (let i = 0; i < urgent.count; i++) local += weights.urgent[urgent.kinds[i]!]!
    for (let tries = 0; tries < 6; tries++) {
      const drawn = random.below(anywhere + local)
      const point =
        drawn < anywhere ? this.drawAnywhere(colour, half, drawn) : this.drawLocal(last, half, drawn - anywhere)
      if (point === PASS) break
      if (this.isSensible(point, colour)) return point
    }
    return this.anyMove(colour)
  }

  /** The point on which a number below the sum of all weights falls. */
  private drawAnywhere(colour: number, half: number, drawn: number): number {
    const { sums, chances } = this
    let left = drawn
    let place = colour + 1
    while (left >= sums[place]!) {
      left -= sums[place]!
      place += 2
    }
    let point = (place >> 1) * ROW + 1
    for (;;) {
      left -= (chances[point]! >>> half) & 0xffff
      if (left < 0) return point
      point++
    }
  }

  private drawLocal(last: number, half: number, drawn: number): number {
    const { board, urgent, weights } = this
    const { around, stones } = board
    let left = drawn
    for (let i = 0; i < urgent.count; i++) {
      left -= weights.urgent[urgent.kinds[i]!]!
      if (left < 0) return urgent.points[i]!
    }
    if (last === PASS) return PASS
    for (let step = 0; step < 8; step++) {
      const point = last + STEPS[step]!
      if (stones[point] !== EMPTY) continue
      left -= (weights.near[around[point]!]! >>> half) & 0xffff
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
    if (OPEN[board.around[point]!]! > 1) return true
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
    this.sums.fill(0)
    this.chances.fill(0)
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
    const { board, chances, sums } = this
    const weight = board.stones[point] === EMPTY ? this.weights.far[board.around[point]!]! : 0
    const old = chances[point]!
    if (weight === old) return
    chances[point] = weight
    const black = (weight & 0xffff) - (old & 0xffff)
    const white = (weight >>> 16) - (old >>> 16)
    const row = 2 * ((point / ROW) | 0)
    sums[row]! += black
    sums[row + 1]! += white
    sums[0]! += black
    sums[1]! += white
  }
}
