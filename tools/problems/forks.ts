import { columnOf, EMPTY, rowOf, STEPS } from '#engine/points.ts'
import type { Field } from '#engine/solving/field.ts'
import { chainsInAtari, forkedBy, takingMoves } from '#engine/solving/fork.ts'
import { fightOf, type Puzzle, winningMoves } from '#engine/solving/puzzle.ts'
import type { Solver } from '#engine/solving/solver.ts'
import type { Answer } from '#server/problems/body.ts'
import { chainsOf } from './cut.ts'
import { nameOf } from './tree.ts'

const LIMIT = 1500
const NEAR = 3

const areNear = (one: number, other: number): boolean =>
  Math.max(Math.abs(columnOf(one) - columnOf(other)), Math.abs(rowOf(one) - rowOf(other))) <= NEAR

/** Whether a fork is the only good idea: nothing can be taken without it, and no other move attacks two chains. */
export function isFork(solver: Solver, puzzle: Puzzle, move: number): boolean {
  if (!forkedBy(puzzle, move)) return false
  const { mover, stones } = puzzle
  const fight = fightOf({ ...puzzle, attacker: mover })
  const { field } = fight
  for (const chain of chainsOf(puzzle)) {
    const liberties = field.countLiberties(chain[0]!, 3)
    if (liberties === 1) return false
    if (stones.get(chain[0]!) === mover || liberties > 2) continue
    const wins = winningMoves(solver, { ...fight, target: chain }, mover, LIMIT)
    if (!wins || wins.some((win) => win !== move)) return false
  }
  return field.region.every((other) => other === move || field.cells[other] !== EMPTY || !forkedBy(puzzle, other))
}

/** Takes away all that a fork does not need, the farthest first, but leaves what stands close to it. */
export function cropFork(solver: Solver, puzzle: Puzzle, move: number): Puzzle | undefined {
  let current: Puzzle = {
    ...puzzle,
    stones: new Map([...puzzle.stones].filter(([point]) => areNear(point, move) || puzzle.target.includes(point))),
  }
  if (!isFork(solver, current, move)) return undefined
  for (const chain of chainsOf(current)) {
    if (chain.some((point) => puzzle.target.includes(point))) continue
    const stones = new Map(current.stones)
    for (const point of chain) stones.delete(point)
    const next = { ...current, stones }
    if (isFork(solver, next, move)) current = next
  }
  return current
}

/** The fork with the most natural way out, and single ataris with what saves the stones. */
export function forkTree(solver: Solver, puzzle: Puzzle, move: number, tries: readonly number[]): Answer[] {
  const { mover } = puzzle
  const { field } = fightOf({ ...puzzle, attacker: mover })
  const forked = forkedBy(puzzle, move)!
  field.play(move, mover)
  const sizes = forked.map((stone) => {
    field.countLiberties(stone, 1000)
    return { last: field.liberties[0]!, size: field.chainSize }
  })
  // The bigger chain runs, if that is possible.
  const runs = sizes
    .sort((a, b) => b.size - a.size)
    .filter(({ last }) => {
      if (!field.play(last, 3 - mover)) return false
      field.undo()
      return true
    })
  let best: Answer = [nameOf(move), '!']
  if (runs.length > 0) {
    const reply = runs[0]!.last
    field.play(reply, 3 - mover)
    const takes = takingMoves(field, forked, mover)
    best = [
      nameOf(move),
      '!',
      nameOf(reply),
      takes.map((take, index): Answer => [nameOf(take), index === 0 ? '!' : '+']),
    ]
    field.undo()
  }
  field.undo()
  return [best, ...tries.flatMap((other) => refute(solver, puzzle, other, forked, move) ?? [])]
}

/** A wrong move with an answer after which none of the stones can be taken. */
function refute(
  solver: Solver,
  puzzle: Puzzle,
  move: number,
  forked: readonly number[],
  fork: number,
): Answer[] | undefined {
  const { mover } = puzzle
  const fight = fightOf({ ...puzzle, attacker: mover })
  const { field } = fight
  if (!field.play(move, mover)) return undefined
  const inAtari = chainsInAtari(field, move, 3 - mover).map((stone) => {
    field.countLiberties(stone, 2)
    return field.liberties[0]!
  })
  for (const reply of new Set([...inAtari, fork, ...field.region.filter((point) => areNear(point, fork))])) {
    if (field.cells[reply] !== EMPTY || !field.play(reply, 3 - mover)) continue
    const safe = forked.every((stone) => {
      solver.open({ ...fight, target: [stone] }, 3 - mover)
      return solver.takes(mover, LIMIT) === false
    })
    field.undo()
    if (safe) return [[nameOf(move), '-', nameOf(reply)]]
  }
  return undefined
}

/** Points where two or more chains of the opponent meet that have two liberties each. */
export function* forksOn(field: Field, mover: number): Generator<number> {
  for (const point of field.region) {
    if (field.cells[point] !== EMPTY) continue
    let weak = 0
    for (let step = 0; step < 4; step++) {
      const next = point + STEPS[step]!
      if (field.cells[next] !== 3 - mover) continue
      if (field.countLiberties(next, 3) === 2) weak++
    }
    if (weak > 1) yield point
  }
}
