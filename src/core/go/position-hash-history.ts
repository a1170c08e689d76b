/**
 * The hashes of a game's positions, oldest first. Copies share one log until they go different ways: each sees only as
 * many entries as it had, and the second one to go on takes a log of its own.
 */
export class PositionHashHistory {
  private constructor(
    private log: HashLog,
    private length: number,
  ) {}

  static empty(): PositionHashHistory {
    return new PositionHashHistory(new HashLog(64), 0)
  }

  copy(): PositionHashHistory {
    return new PositionHashHistory(this.log, this.length)
  }

  append(high: number, low: number): void {
    if (this.length !== this.log.length) this.log = this.log.copy(this.length, this.length + 64)
    else if (this.log.isFull) this.log = this.log.copy(this.length, this.length * 4)
    this.log.append(high, low)
    this.length++
  }

  has(high: number, low: number): boolean {
    return this.log.firstIndexOf(high, low) < this.length
  }

  /** Whether this was the position before the latest one. */
  isLastButOne(high: number, low: number): boolean {
    return this.length > 1 && this.log.isAt(this.length - 2, high, low)
  }
}

/** Hashes in order, and a hash table of where each one stands first. */
class HashLog {
  length = 0
  private readonly highs: Int32Array
  private readonly lows: Int32Array
  /** Index + 1 of a hash, 0 where free. At most half of it is ever used. */
  private readonly slots: Int32Array
  private readonly mask: number

  constructor(private readonly capacity: number) {
    const slotCount = 2 ** Math.ceil(Math.log2(capacity * 2))
    this.highs = new Int32Array(capacity)
    this.lows = new Int32Array(capacity)
    this.slots = new Int32Array(slotCount)
    this.mask = slotCount - 1
  }

  get isFull(): boolean {
    return this.length === this.capacity
  }

  append(high: number, low: number): void {
    const slot = this.slotOf(high, low)
    if (this.slots[slot] === 0) this.slots[slot] = this.length + 1
    this.highs[this.length] = high
    this.lows[this.length] = low
    this.length++
  }

  firstIndexOf(high: number, low: number): number {
    const entry = this.slots[this.slotOf(high, low)]!
    return entry === 0 ? Number.POSITIVE_INFINITY : entry - 1
  }

  isAt(index: number, high: number, low: number): boolean {
    return this.highs[index] === high && this.lows[index] === low
  }

  copy(length: number, capacity: number): HashLog {
    const copy = new HashLog(capacity)
    for (let index = 0; index < length; index++) copy.append(this.highs[index]!, this.lows[index]!)
    return copy
  }

  /** Where the hash stands in the table, or the free slot where it would go. */
  private slotOf(high: number, low: number): number {
    let slot = low & this.mask
    while (this.slots[slot] !== 0 && !this.isAt(this.slots[slot]! - 1, high, low)) slot = (slot + 1) & this.mask
    return slot
  }
}
