import { EDGE, EMPTY, POINTS, pointAt, STEPS } from '../points.ts'

/**
 * The same numbers in every run. They are mixed by multiplications: a generator of shifts alone makes keys that depend on
 * each other, and two positions that share one half of their keys would share the other as well.
 */
const random = (() => {
  let seed = 0
  return () => {
    seed = (seed + 0x9e3779b9) | 0
    let bits = Math.imul(seed ^ (seed >>> 16), 0x21f0aaad)
    bits = Math.imul(bits ^ (bits >>> 15), 0x735a2d97)
    return bits ^ (bits >>> 15)
  }
})()
const KEYS_LOW = Int32Array.from({ length: 3 * POINTS }, random)
const KEYS_HIGH = Int32Array.from({ length: 3 * POINTS }, random)

/**
 * A position on which a search plays and takes back. Stones are played only within the region. A chain that has a
 * liberty outside it can never be taken there: so the outer walls stand for ever, and whoever runs out is safe.
 */
export class Field {
  readonly cells = new Uint8Array(POINTS)
  readonly inside = new Uint8Array(POINTS)
  /** All points where something may change: the empty ones, and those of stones that can be taken. */
  region: readonly number[] = []
  low = 0
  high = 0
  /** The point where the opponent of the last move may not retake at once, or 0. */
  ko = 0
  captured = 0
  /** The chain that `flood` has just walked over. */
  readonly chain = new Int32Array(POINTS)
  chainSize = 0
  /** The liberties that `countLiberties` has just found. */
  readonly liberties = new Int32Array(POINTS)
  private readonly seen = new Int32Array(POINTS)
  private search = 0
  private shared = 0
  private readonly log = new Int32Array(1 << 16)
  private logged = 0

  constructor(readonly size: number) {
    this.cells.fill(EDGE)
    for (let y = 0; y < size; y++) for (let x = 0; x < size; x++) this.cells[pointAt(x, y)] = EMPTY
  }

  /** Chains around the region whose liberties all lie in it can be taken, so they are added to it. */
  setRegion(points: readonly number[]): void {
    const region = [...points]
    this.region = region
    this.inside.fill(0)
    for (const point of region) this.inside[point] = 1
    for (let index = 0; index < region.length; index++) {
      for (let step = 0; step < 4; step++) {
        const next = region[index]! + STEPS[step]!
        if (this.inside[next] || this.cells[next] === EMPTY || this.cells[next] === EDGE) continue
        if (this.countLiberties(next, 1000) === 1000) continue
        for (const stone of this.chain.slice(0, this.chainSize)) {
          if (!this.inside[stone]) region.push(stone)
          this.inside[stone] = 1
        }
      }
    }
  }

  /** Whether the chain at a stone has a liberty, wherever it lies. */
  breathes(stone: number): boolean {
    return this.countLiberties(stone, 1) > 0
  }

  /** Whether two stones belong to one chain. */
  isChain(one: number, other: number): boolean {
    this.walk(one, 0)
    return this.cells[one] === this.cells[other] && this.seen[other] === this.search
  }

  /** Whether two chains share two liberties, one of which their owner gets, and have another one to live on. */
  isDoublyLinked(one: number, other: number): boolean {
    const mine = this.walk(one, 0)
    const theirs = this.walk(other, this.search)
    return this.shared > 1 && mine + theirs - this.shared > 2
  }

  /** Counts all liberties of a chain, and those that an earlier walk has seen as well. */
  private walk(stone: number, earlier: number): number {
    const { cells, seen, chain } = this
    const colour = cells[stone]
    const search = ++this.search
    let count = 0
    let size = 1
    this.shared = 0
    chain[0] = stone
    seen[stone] = search
    for (let index = 0; index < size; index++) {
      for (let step = 0; step < 4; step++) {
        const next = chain[index]! + STEPS[step]!
        if (seen[next] === search || (cells[next] !== EMPTY && cells[next] !== colour)) continue
        if (cells[next] === colour) chain[size++] = next
        else {
          count++
          if (seen[next] === earlier) this.shared++
        }
        seen[next] = search
      }
    }
    return count
  }

  /** Counts the liberties of a chain up to `enough`. One outside the region counts as `enough`. */
  countLiberties(stone: number, enough: number): number {
    const { cells, seen, chain, liberties, inside } = this
    const colour = cells[stone]
    const search = ++this.search
    let count = 0
    let size = 1
    chain[0] = stone
    seen[stone] = search
    for (let index = 0; index < size; index++) {
      const at = chain[index]!
      for (let step = 0; step < 4; step++) {
        const next = at + STEPS[step]!
        const cell = cells[next]!
        if (seen[next] === search || (cell !== EMPTY && cell !== colour)) continue
        seen[next] = search
        if (cell === colour) chain[size++] = next
        else {
          liberties[count++] = next
          if (!inside[next]) return enough
          if (count === enough) return count
        }
      }
    }
    this.chainSize = size
    return count
  }

  /** Plays a stone on an empty point; false, with nothing changed, when it would be suicide. */
  play(point: number, colour: number): boolean {
    const { cells, log } = this
    const enemy = 3 - colour
    const start = this.logged
    this.set(point, colour)
    let taken = 0
    for (let step = 0; step < 4; step++) {
      const next = point + STEPS[step]!
      if (cells[next] !== enemy || this.breathes(next)) continue
      for (let index = 0; index < this.chainSize; index++) {
        const stone = this.chain[index]!
        log[this.logged++] = stone
        this.set(stone, EMPTY)
      }
      taken += this.chainSize
    }
    if (taken === 0 && !this.breathes(point)) {
      this.set(point, EMPTY)
      return false
    }
    log[this.logged++] = this.ko
    log[this.logged++] = this.captured
    log[this.logged++] = point
    log[this.logged++] = start
    this.captured = taken
    this.ko = 0
    if (taken === 1 && this.countLiberties(point, 2) === 1 && this.chainSize === 1) this.ko = log[start]!
    return true
  }

  undo(): void {
    const { log } = this
    const start = log[--this.logged]!
    const point = log[--this.logged]!
    this.captured = log[--this.logged]!
    this.ko = log[--this.logged]!
    const enemy = 3 - this.cells[point]!
    while (this.logged > start) this.set(log[--this.logged]!, enemy)
    this.set(point, EMPTY)
  }

  set(point: number, cell: number): void {
    const before = point * 3 + this.cells[point]!
    const after = point * 3 + cell
    if (this.cells[point] !== EMPTY) {
      this.low ^= KEYS_LOW[before]!
      this.high ^= KEYS_HIGH[before]!
    }
    if (cell !== EMPTY) {
      this.low ^= KEYS_LOW[after]!
      this.high ^= KEYS_HIGH[after]!
    }
    this.cells[point] = cell
  }
}

/** Keys for what belongs to a situation beside the stones: a forbidden ko, and the side to move. */
export const koKeyLow = (point: number): number => (point === 0 ? 0 : KEYS_LOW[point * 3]!)
export const koKeyHigh = (point: number): number => (point === 0 ? 0 : KEYS_HIGH[point * 3]!)

/** What a stone on an empty point changes, as long as nothing is taken. */
export const stoneKeyLow = (point: number, colour: number): number => KEYS_LOW[point * 3 + colour]!
export const stoneKeyHigh = (point: number, colour: number): number => KEYS_HIGH[point * 3 + colour]!
