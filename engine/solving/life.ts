import { EDGE, EMPTY, POINTS, STEPS } from '../points.ts'
import type { Field } from './field.ts'

/**
 * Finds chains that cannot be taken even when their owner never answers (Benson's theorem): each has two areas of its
 * own in which every empty point is its liberty. A chain with a liberty outside the field's region is safe anyway.
 */
export class Life {
  private readonly chainAt = new Int32Array(POINTS)
  private readonly seen = new Uint8Array(POINTS)
  private readonly stack = new Int32Array(POINTS)
  /** For each area, as bits: the chains around it, and those that touch all its empty points. */
  private readonly around = new Int32Array(POINTS)
  private readonly vitalTo = new Int32Array(POINTS)

  /** Whether one of these stones, as far as they still stand, belongs to a safe chain. */
  isSafe(field: Field, colour: number, stones: readonly number[]): boolean {
    const { cells, region } = field
    const { chainAt, seen, around, vitalTo } = this
    for (const point of region) {
      chainAt[point] = 0
      seen[point] = 0
    }
    let chains = 0
    let free = 0
    for (const point of region) {
      if (cells[point] !== colour || chainAt[point] !== 0) continue
      const chain = 1 << chains++
      if (this.walkChain(field, point, colour, chain)) free |= chain
      if (chains === 31) return false
    }
    let areas = 0
    for (const point of region) {
      if (cells[point] !== colour && !seen[point] && this.walkArea(field, point, colour, areas)) areas++
    }

    let alive = -1 >>> (32 - chains)
    if (chains === 0) return false
    for (let before = 0; before !== alive; ) {
      before = alive
      for (let chain = 1; chain <= alive && chain > 0; chain <<= 1) {
        if (!(alive & chain) || free & chain) continue
        let eyes = 0
        for (let area = 0; area < areas; area++) {
          if (vitalTo[area]! & chain && (around[area]! & ~alive) === 0) eyes++
        }
        if (eyes < 2) alive &= ~chain
      }
    }
    for (const stone of stones) if (cells[stone] === colour && chainAt[stone]! & alive) return true
    return false
  }

  /** Marks a chain, and says whether it has a way out. */
  private walkChain(field: Field, start: number, colour: number, chain: number): boolean {
    const { cells, inside } = field
    const { chainAt, stack } = this
    let free = false
    let size = 1
    stack[0] = start
    chainAt[start] = chain
    for (let index = 0; index < size; index++) {
      for (let step = 0; step < 4; step++) {
        const next = stack[index]! + STEPS[step]!
        if (!inside[next]) free ||= cells[next] === colour || cells[next] === EMPTY
        else if (cells[next] === colour && chainAt[next] === 0) {
          chainAt[next] = chain
          stack[size++] = next
        }
      }
    }
    return free
  }

  /** Marks an area, and says whether only chains of the colour, and the edge, enclose it. */
  private walkArea(field: Field, start: number, colour: number, area: number): boolean {
    const { cells, inside } = field
    const { chainAt, seen, stack } = this
    let closed = true
    let around = 0
    let vitalTo = -1
    let size = 1
    stack[0] = start
    seen[start] = 1
    for (let index = 0; index < size; index++) {
      const at = stack[index]!
      let touched = 0
      for (let step = 0; step < 4; step++) {
        const next = at + STEPS[step]!
        // What lies outside the region still bears the marks of an earlier fight, and stands for ever.
        if (cells[next] === colour) touched |= inside[next] ? chainAt[next]! : 0
        else if (cells[next] === EDGE) continue
        else if (!inside[next]) closed = false
        else if (!seen[next]) {
          seen[next] = 1
          stack[size++] = next
        }
      }
      around |= touched
      if (cells[at] === EMPTY) vitalTo &= touched
    }
    this.around[area] = around
    this.vitalTo[area] = vitalTo
    return closed
  }
}
