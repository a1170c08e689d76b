import type { Board } from '../board.ts'
import { columnOf, PASS, POINTS, rowOf } from '../points.ts'
import { EYES } from '../surroundings.ts'
import { distance, Shapes } from './shapes.ts'
import { TACTICS, Tactics } from './tactics.ts'
import type { PriorWeights } from './weights.ts'

/** Distances from here on, and a pass, count alike. */
export const FAR = 18
export const NOWHERE = 19

/** How likely a good player is to choose each move, before any search. */
export class Prior {
  /** The sensible moves, the likeliest first. */
  readonly moves: number[] = []
  readonly chances = new Float32Array(POINTS)
  private readonly shapes = new Shapes()
  private readonly tactics = new Tactics()

  constructor(
    private readonly weights: PriorWeights,
    private readonly insight: number,
  ) {}

  look(board: Board, colour: number, last: number, before: number): void {
    const { moves, chances, shapes, tactics } = this
    moves.length = 0
    shapes.look(board, colour)
    tactics.look(board, colour)
    let sum = 0
    for (let i = 0; i < board.emptyCount; i++) {
      const point = board.empty[i]!
      if (EYES[board.around[point]!]! & colour || !board.isLegal(point, colour) || tactics.isVain(point)) continue
      moves.push(point)
      chances[point] = Math.exp(this.insight * this.value(point, last, before))
      sum += chances[point]!
    }
    for (const move of moves) chances[move]! /= sum
    moves.sort((a, b) => chances[b]! - chances[a]!)
  }

  private value(point: number, last: number, before: number): number {
    const { weights } = this
    let value = weights.near[distanceBetween(point, last)]! + weights.nearBefore[distanceBetween(point, before)]!
    const flags = this.tactics.flags[point]!
    if (flags !== 0) {
      for (let i = 0; i < TACTICS.length; i++) if ((flags >> i) & 1) value += weights.tactics[i]!
    }
    this.shapes.visit(point, (key) => {
      const weight = weights.shapes.get(key)
      if (weight === undefined) return false
      value += weight
      return true
    })
    return value
  }
}

export function distanceBetween(point: number, other: number): number {
  if (other === PASS) return NOWHERE
  return Math.min(distance(columnOf(point) - columnOf(other), rowOf(point) - rowOf(other)), FAR)
}
