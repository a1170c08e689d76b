import { EDGE, EMPTY, STEPS } from '#engine/points.ts'
import { forkedBy } from '#engine/solving/fork.ts'
import { fieldOf, fightOf, type Puzzle } from '#engine/solving/puzzle.ts'
import type { Fight } from '#engine/solving/solver.ts'
import type { Answer } from '#server/problems/body.ts'
import { pointOf, puzzleOf, type Stored } from '#server/problems/stored.ts'
import type { Judge } from './judge.ts'

/** A wall with so few liberties can be taken. */
const WEAK = 2

/** A closed fight with the surroundings of weak walls: whoever attacks these gains moves, or breaks out. */
export function withWeakWalls(puzzle: Puzzle): Puzzle {
  if (!puzzle.region) return puzzle
  const field = fieldOf(puzzle.size, puzzle.stones)
  const region = new Set(fieldOf(puzzle.size, puzzle.stones, puzzle.region).region)
  const air = new Set<number>()
  for (const point of region) {
    for (const step of STEPS.subarray(0, 4)) {
      const stone = point + step
      if (field.cells[stone] === EMPTY || field.cells[stone] === EDGE) continue
      const count = field.countLiberties(stone, WEAK + 1)
      if (count > WEAK) continue
      for (const liberty of field.liberties.subarray(0, count)) {
        if (!region.has(liberty)) air.add(liberty)
        region.add(liberty)
      }
    }
  }
  if (air.size === 0) return puzzle
  for (const point of air) {
    for (const step of STEPS.subarray(0, 4)) if (field.cells[point + step] === EMPTY) region.add(point + step)
  }
  return { ...puzzle, region: [...region] }
}

export interface Marks {
  readonly count: number
  /** The lines to those that no search could prove, or that the opponent refutes. */
  readonly unproved: readonly string[]
}

/** Goes through all moves that a solution calls right. */
export function marksOf(judge: Judge, problem: Stored): Marks {
  const { kind, tree } = problem
  const puzzle = withWeakWalls(puzzleOf(problem))
  const { mover } = puzzle
  const unproved: string[] = []
  let count = 0
  const visit = (fight: Fight, answers: readonly Answer[], line: string): void => {
    for (const [move, verdict, reply, next] of answers) {
      if (verdict === '-') continue
      count++
      const point = pointOf(move)
      if (!judge.proves(fight, mover, point)) unproved.push(line + move)
      if (!reply || !next) continue
      fight.field.play(point, mover)
      fight.field.play(pointOf(reply), 3 - mover)
      visit(fight, next, `${line}${move} ${reply} `)
      fight.field.undo()
      fight.field.undo()
    }
  }
  if (kind !== 'fork') visit(fightOf(puzzle), tree, '')
  else {
    const [[fork], ...others] = tree as readonly [Answer, ...Answer[]]
    const listed = others.filter(([, verdict]) => verdict !== '-').map(([move]) => move)
    count = 1 + listed.length
    if (!forkedBy(puzzle, pointOf(fork))) unproved.push(fork)
    unproved.push(...listed.filter((move) => !judge.takesSome(puzzle, pointOf(move))))
  }
  return { count, unproved }
}
