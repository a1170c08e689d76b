import type { GamePosition } from '../go/game-position.ts'
import { type BoardPoint, pointDistance, pointNumber } from '../go/stone.ts'
import type { Line } from './analysis.ts'
import { leadFor } from './review-formulas.ts'

/** The stones whose life a mistake has decided. */
export interface Fates {
  /** The mover's own: dead now, and alive after the better move. */
  readonly lost: readonly BoardPoint[]
  /** The opponent's: alive now, and dead after the better move. */
  readonly spared: readonly BoardPoint[]
}

/** So surely must stones belong to a side each time, from 0 to 1. */
const sure = 0.65

/** No group hangs on a mistake that has cost fewer points. */
export const leastForGroup = 5

/** Whom each point belongs to, row by row from 1 (black's) to -1 (white's); nothing when no engine can say. */
type FindOwners = (position: GamePosition) => Promise<readonly number[] | undefined>

/**
 * Compares whose stones live after a mistake and after the better move, each with the best answers to it; where that
 * differs, once more after the first of these. Nothing when the engine can't say.
 */
export async function fatesOf(
  before: GamePosition,
  played: Line['points'],
  better: Line['points'],
  findOwners: FindOwners,
): Promise<Fates | undefined> {
  const color = before.toPlay
  let changed = before.stones
  for (const length of [1, 2]) {
    const after = (line: Line['points']) => before.along(line.slice(0, length).map((point) => ({ point }))).at(-1)!
    const now = await findOwners(after(played))
    const instead = now && (await findOwners(after(better)))
    if (!instead) return undefined
    const ownerIn = (values: readonly number[], stone: BoardPoint) =>
      leadFor(color, values[pointNumber(stone, before.board.size)]!)
    changed = changed.filter((stone) => ownerIn(instead, stone) > sure && ownerIn(now, stone) < -sure)
    if (!changed.length) break
  }
  return {
    lost: changed.filter((stone) => stone.color === color),
    spared: changed.filter((stone) => stone.color !== color),
  }
}

/** Fewer stones are no group whose life one speaks of. */
export const fewestInGroup = 3

/** Of stones that lie here and there those that hang together, also by their corners; none where they are too few. */
export function groupAmong(stones: readonly BoardPoint[]): readonly BoardPoint[] {
  const left = new Set(stones)
  let largest: readonly BoardPoint[] = []
  for (const first of left) {
    const group = [first]
    left.delete(first)
    // The list grows while it is walked.
    for (const stone of group) {
      for (const other of left) {
        if (pointDistance(stone, other) > 1) continue
        left.delete(other)
        group.push(other)
      }
    }
    if (group.length > largest.length) largest = group
  }
  return largest.length < fewestInGroup ? [] : largest
}
