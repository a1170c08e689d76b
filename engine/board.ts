import { EDGE, EMPTY, PASS, POINTS, pointAt, STEPS } from './points.ts'
import { OPEN } from './surroundings.ts'

const FIELDS = 10

/**
 * A position that is quick to play on and quick to copy. Chains keep their liberties as count, sum and sum of squares of
 * the point numbers, one for each stone that touches the liberty: enough to see at once whether only one is left.
 */
export class Board {
  /** All that follows, one field after the other. */
  readonly memory = new Int32Array(FIELDS * POINTS)
  readonly stones = this.field(0)
  /** The eight points around each point, see surroundings.ts. */
  readonly around = this.field(1)
  /** One stone of the chain that a stone belongs to. What follows is kept under that stone. */
  readonly chain = this.field(2)
  readonly chainSize = this.field(3)
  readonly liberties = this.field(4)
  private readonly libertySum = this.field(5)
  private readonly libertySquares = this.field(6)
  /** The next stone of the same chain, in a ring. */
  readonly next = this.field(7)
  /** The empty points, the first `emptyCount` of them, in no order. */
  readonly empty = this.field(8)
  private readonly emptyIndex = this.field(9)
  emptyCount = 0
  /** Where the player to move may not retake at once. */
  ko = PASS
  /** How many stones the last move took. */
  captured = 0
  /** The points that the last move filled or emptied, the first `changedCount` of them. */
  readonly changed = new Int32Array(POINTS)
  changedCount = 0
  /** The liberties that `countLiberties` has just found. */
  readonly found = new Int32Array(8)

  constructor(public size: number) {
    this.clear(size)
  }

  private field(index: number): Int32Array {
    return this.memory.subarray(index * POINTS, (index + 1) * POINTS)
  }

  clear(size: number): void {
    this.size = size
    this.memory.fill(0)
    this.stones.fill(EDGE)
    this.emptyCount = 0
    this.ko = PASS
    for (let y = 0; y < size; y++) for (let x = 0; x < size; x++) this.addEmpty(pointAt(x, y))
    for (let y = 0; y < size; y++) {
      for (let x = 0; x < size; x++) {
        const point = pointAt(x, y)
        for (let step = 0; step < 8; step++) this.around[point]! |= this.stones[point + STEPS[step]!]! << (2 * step)
      }
    }
  }

  copyFrom(other: Board): void {
    this.memory.set(other.memory)
    this.size = other.size
    this.emptyCount = other.emptyCount
    this.ko = other.ko
    this.captured = other.captured
  }

  /** Whether the chain of a stone has a single liberty left. */
  inAtari(stone: number): boolean {
    const chain = this.chain[stone]!
    const count = this.liberties[chain]!
    if (count > 4) return false
    const sum = this.libertySum[chain]!
    return count * this.libertySquares[chain]! === sum * sum
  }

  /** The single liberty of a chain in atari. */
  lastLiberty(stone: number): number {
    const chain = this.chain[stone]!
    return this.libertySum[chain]! / this.liberties[chain]!
  }

  /** Whether a colour may play on an empty point, as far as the position alone can tell: no suicide, no retaken ko. */
  isLegal(point: number, colour: number): boolean {
    if (OPEN[this.around[point]!]! > 0) return true
    if (point === this.ko) return false
    for (let step = 0; step < 4; step++) {
      const neighbour = point + STEPS[step]!
      const stone = this.stones[neighbour]!
      if (stone !== EDGE && (stone === colour) !== this.inAtari(neighbour)) return true
    }
    return false
  }

  /** Plays a stone on an empty point. A chain that is left without liberties is taken, one's own last. */
  play(point: number, colour: number): void {
    const { stones, chain, liberties } = this
    const intoEnemyEye = !OPEN[this.around[point]!] && !this.touches(point, colour)
    this.captured = 0
    this.changedCount = 0
    this.ko = PASS
    this.removeEmpty(point)
    this.put(point, colour)
    chain[point] = point
    this.next[point] = point
    this.chainSize[point] = 1
    liberties[point] = 0
    this.libertySum[point] = 0
    this.libertySquares[point] = 0

    let touchesOwn = false
    let takes = false
    for (let step = 0; step < 4; step++) {
      const neighbour = point + STEPS[step]!
      const stone = stones[neighbour]!
      if (stone === EMPTY) this.addLiberty(point, neighbour)
      else if (stone !== EDGE) {
        this.dropLiberty(neighbour, point)
        if (stone === colour) touchesOwn = true
        else if (liberties[chain[neighbour]!] === 0) takes = true
      }
    }
    if (touchesOwn) this.joinNeighbours(point, colour)
    if (takes) this.takeNeighbours(point, 3 - colour, intoEnemyEye)
    if (liberties[chain[point]!] === 0) this.remove(point)
  }

  private joinNeighbours(point: number, colour: number): void {
    for (let step = 0; step < 4; step++) {
      const neighbour = point + STEPS[step]!
      if (this.stones[neighbour] === colour && this.chain[neighbour] !== this.chain[point]) this.join(neighbour, point)
    }
  }

  private takeNeighbours(point: number, enemy: number, intoEnemyEye: boolean): void {
    let taken = PASS
    for (let step = 0; step < 4; step++) {
      const neighbour = point + STEPS[step]!
      if (this.stones[neighbour] !== enemy || this.liberties[this.chain[neighbour]!] !== 0) continue
      this.remove(neighbour)
      taken = neighbour
    }
    if (this.captured === 1 && intoEnemyEye) this.ko = taken
  }

  pass(): void {
    this.ko = PASS
    this.changedCount = 0
    this.captured = 0
  }

  /** Counts the different liberties of a chain, but stops at `enough` (8 at most). They stand in `found`. */
  countLiberties(stone: number, enough: number): number {
    const { stones, next, found } = this
    let count = 0
    let at = stone
    do {
      for (let step = 0; step < 4; step++) {
        const neighbour = at + STEPS[step]!
        if (stones[neighbour] !== EMPTY) continue
        let known = 0
        while (known < count && found[known] !== neighbour) known++
        if (known < count) continue
        found[count++] = neighbour
        if (count === enough) return count
      }
      at = next[at]!
    } while (at !== stone)
    return count
  }

  private touches(point: number, colour: number): boolean {
    for (let step = 0; step < 4; step++) if (this.stones[point + STEPS[step]!] === colour) return true
    return false
  }

  private put(point: number, stone: number): void {
    const { around } = this
    const change = stone - this.stones[point]!
    this.changed[this.changedCount++] = point
    this.stones[point] = stone
    // Each neighbour sees this point on its opposite side.
    around[point - 20]! += change << 4
    around[point + 1]! += change << 6
    around[point + 20]! += change
    around[point - 1]! += change << 2
    around[point - 19]! += change << 12
    around[point + 21]! += change << 14
    around[point + 19]! += change << 8
    around[point - 21]! += change << 10
  }

  private addEmpty(point: number): void {
    this.stones[point] = EMPTY
    this.emptyIndex[point] = this.emptyCount
    this.empty[this.emptyCount++] = point
  }

  private removeEmpty(point: number): void {
    const last = this.empty[--this.emptyCount]!
    const index = this.emptyIndex[point]!
    this.empty[index] = last
    this.emptyIndex[last] = index
  }

  private addLiberty(stone: number, point: number): void {
    const chain = this.chain[stone]!
    this.liberties[chain]!++
    this.libertySum[chain]! += point
    this.libertySquares[chain]! += point * point
  }

  private dropLiberty(stone: number, point: number): void {
    const chain = this.chain[stone]!
    this.liberties[chain]!--
    this.libertySum[chain]! -= point
    this.libertySquares[chain]! -= point * point
  }

  private join(one: number, other: number): void {
    const { chain, chainSize, next } = this
    let from = chain[one]!
    let into = chain[other]!
    if (chainSize[from]! > chainSize[into]!) [from, into] = [into, from]
    let at = from
    do {
      chain[at] = into
      at = next[at]!
    } while (at !== from)
    const after = next[from]!
    next[from] = next[into]!
    next[into] = after
    chainSize[into]! += chainSize[from]!
    this.liberties[into]! += this.liberties[from]!
    this.libertySum[into]! += this.libertySum[from]!
    this.libertySquares[into]! += this.libertySquares[from]!
  }

  private remove(stone: number): void {
    let at = stone
    do {
      this.put(at, EMPTY)
      this.addEmpty(at)
      this.captured++
      for (let step = 0; step < 4; step++) {
        const neighbour = at + STEPS[step]!
        const neighbourStone = this.stones[neighbour]!
        if (neighbourStone !== EMPTY && neighbourStone !== EDGE) this.addLiberty(neighbour, at)
      }
      at = this.next[at]!
    } while (at !== stone)
  }
}
