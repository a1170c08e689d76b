import { columnOf, EMPTY, rowOf, STEPS } from '#engine/points.ts'
import type { Answer } from '#server/problems/body.ts'
import { chainsOf } from './cut.ts'
import type { Field } from './field.ts'
import { fightOf, type Puzzle, winningMoves } from './puzzle.ts'
import type { Solver } from './solver.ts'
import { nameOf } from './tree.ts'

// A fork puts two chains in atari at once, or takes one and threatens another: whatever the opponent does, one of them falls.

const LIMIT = 1500
const NEAR = 3

/** The chains of a colour around a point that are in atari, one stone of each. */
function chainsInAtari(field: Field, point: number, colour: number): number[] {
  const found: number[] = []
  const seen = new Set<number>()
  for (let step = 0; step < 4; step++) {
    const next = point + STEPS[step]!
    if (field.cells[next] !== colour || seen.has(next) || field.countLiberties(next, 2) !== 1) continue
    for (const stone of field.chain.subarray(0, field.chainSize)) seen.add(stone)
    found.push(next)
  }
  return found
}

const areNear = (one: number, other: number): boolean =>
  Math.max(Math.abs(columnOf(one) - columnOf(other)), Math.abs(rowOf(one) - rowOf(other))) <= NEAR

/** The moves that take one of the stones at once. */
export function takingMoves(field: Field, stones: readonly number[], mover: number): number[] {
  const moves = new Set<number>()
  for (const stone of stones) {
    if (field.cells[stone] !== 3 - mover || field.countLiberties(stone, 2) !== 1) continue
    const last = field.liberties[0]!
    if (last === field.ko || !field.play(last, mover)) continue
    field.undo()
    moves.add(last)
  }
  return [...moves]
}

/** The stones that a fork attacks, one of each chain, when no answer saves them all. */
export function forkedBy({ size, stones, mover }: Puzzle, move: number): number[] | undefined {
  const { field } = fightOf({ size, stones, mover, attacker: mover, target: [] })
  if (field.cells[move] !== EMPTY || !field.play(move, mover) || field.captured > 0) return undefined
  const forked = chainsInAtari(field, move, 3 - mover)
  if (forked.length < 2 || field.countLiberties(move, 2) < 2) return undefined
  for (const reply of field.region) {
    if (field.cells[reply] !== EMPTY || reply === field.ko || !field.play(reply, 3 - mover)) continue
    const falls = takingMoves(field, forked, mover).length > 0
    field.undo()
    if (!falls) return undefined
  }
  return forked
}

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
