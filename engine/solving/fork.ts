import { EMPTY, STEPS } from '../points.ts'
import type { Field } from './field.ts'
import { fightOf, type Puzzle } from './puzzle.ts'

// A fork puts two chains in atari at once, or takes one and threatens another: whatever the opponent does, one of them falls.

/** The chains of a colour around a point that are in atari, one stone of each. */
export function chainsInAtari(field: Field, point: number, colour: number): number[] {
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
