/** A small fast generator (xorshift): the same seed gives the same numbers. */
export class Random {
  state = 1

  constructor(seed: number) {
    this.restart(seed)
  }

  restart(seed: number): void {
    this.state = Math.imul(seed, 0x9e3779b1) || 1
  }

  /** A whole number from 0 up to, but without, the limit. */
  below(limit: number): number {
    let state = this.state
    state ^= state << 13
    state ^= state >>> 17
    state ^= state << 5
    this.state = state
    return Math.floor((state >>> 0) * 2 ** -32 * limit)
  }
}
