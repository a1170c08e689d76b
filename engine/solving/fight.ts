import type { Board } from '../board.ts'
import { EDGE, EMPTY } from '../points.ts'
import { Field } from './field.ts'
import { type Fight, Solver } from './solver.ts'

let solver: Solver | undefined

/** The one that the engine asks; its table is made when it is first needed. */
export const commonSolver = (): Solver => {
  solver ??= new Solver(16)
  return solver
}

/** The fight for some stones on a board, which goes on within a region. */
export function fightFor({ size, stones, ko }: Board, target: readonly number[], region: readonly number[]): Fight {
  const field = new Field(size)
  for (const [point, stone] of stones.entries()) if (stone !== EMPTY && stone !== EDGE) field.set(point, stone)
  field.setRegion(region)
  field.ko = ko
  return { field, target, attacker: 3 - stones[target[0]!]! }
}
