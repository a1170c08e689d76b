import { expect, test } from 'vitest'
import { BLACK, EMPTY, WHITE } from '#engine/points.ts'
import { forkedBy } from '#engine/solving/fork.ts'
import { allPoints, fightOf, type Puzzle, winningMoves } from '#engine/solving/puzzle.ts'
import { Solver } from '#engine/solving/solver.ts'
import { grades } from '#server/problems/body.ts'
import { describe } from './describe.ts'
import { readDiagram } from './diagram.ts'
import { isFork } from './forks.ts'
import { difficulty } from './grade.ts'
import { TRUTHS } from './truths.ts'

const solver = new Solver(18)

function puzzleOf(drawing: string, mover: number, size = 19): Puzzle {
  const { field, target } = readDiagram(drawing, size)
  const stones = new Map(allPoints(size).flatMap((at) => (field.cells[at] ? [[at, field.cells[at]!] as const] : [])))
  return { size, stones, mover, attacker: WHITE, target, region: [...field.region] }
}

test.each([
  ['three in a row', '19k'],
  ['bulky five', '12k'],
  ['L group', '10k'],
  ['six in the corner, no outside liberty', '6k'],
])('%s is for about %s', (name, grade) => {
  const [drawing, kill] = TRUTHS[name]!
  const puzzle = puzzleOf(drawing, kill === 'win' ? WHITE : BLACK)
  const solutions = winningMoves(solver, fightOf(puzzle), puzzle.mover, 400_000)!
  const kind = kill === 'win' ? 'kill' : 'live'
  const described = describe(solver, { kind, puzzle, solutions, source: 'book' })!
  expect(Math.abs(difficulty({ ...described, source: 'game' }) - grades.indexOf(grade))).toBeLessThan(3)
})

test('finds the one move that attacks two chains', () => {
  const drawing = '\n.........\n..X......\n..XX.....\n...OXX...\n....OXX..\n.........'
  const puzzle: Puzzle = { ...puzzleOf(drawing, BLACK, 9), region: undefined }
  const forks = allPoints(9).filter((at) => !puzzle.stones.has(at) && forkedBy(puzzle, at))
  expect(forks).toHaveLength(1)
  expect(isFork(solver, puzzle, forks[0]!)).toBe(true)
  expect(fightOf(puzzle).field.cells[forks[0]!]).toBe(EMPTY)
})
