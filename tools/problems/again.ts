import { readFileSync, writeFileSync } from 'node:fs'
import { Solver } from '#engine/solving/solver.ts'
import { pointOf, puzzleOf } from '#server/problems/stored.ts'
import { type Described, describe } from './describe.ts'
import type { Find } from './finders.ts'

// Makes trees and measures anew for problems found before, after a change of tree.ts or describe.ts:
// again.ts INPUT OUTPUT [PART PARTS]
const [input, output, part = '0', parts = '1'] = process.argv.slice(2) as string[]
const solver = new Solver(18)

function findOf(problem: Described): Find {
  const { kind, tree, source, game, story, last } = problem
  const solutions = tree.filter(([, verdict]) => verdict !== '-').map(([move]) => pointOf(move))
  return { kind, puzzle: puzzleOf(problem), solutions, source, game, story, last: last ? pointOf(last) : undefined }
}

const lines = readFileSync(input!, 'utf8')
  .split('\n')
  .filter((line, index) => line.endsWith('}') && index % Number(parts) === Number(part))
const described = lines.map((line) => describe(solver, findOf(JSON.parse(line) as Described)))
const kept = described.filter((problem) => problem !== undefined)
writeFileSync(output!, kept.map((problem) => `${JSON.stringify(problem)}\n`).join(''))
console.log(`${kept.length} of ${lines.length}`)
