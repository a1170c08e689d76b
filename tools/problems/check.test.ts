import { expect, test } from 'vitest'
import { allProblems, findProblem, grades, problemsOf } from '#server/problems/body.ts'
import { faultForPlayers } from './check.ts'
import { Judge } from './judge.ts'
import { faultOf } from './verify.ts'

// `npm run bench problems.verified` proves them all.
test('problems from every grade can be read and played', () => {
  for (const grade of grades) {
    const problems = [...problemsOf(grade).values()]
    expect(problems.length, grade).toBeGreaterThan(50)
    const sample = problems.filter((_, index) => index % 12 === 5)
    const faults = sample.map((problem) => [problem.id, faultForPlayers(problem)]).filter(([, fault]) => fault)
    expect(faults).toEqual([])
  }
  expect(new Set(allProblems().map(({ id }) => id)).size).toBe(allProblems().length)
})

// The second one was once judged by what the solver remembered of the first.
test.each(['30k-001', '17k-138', '17k-137', '12k-055', '8k-076', '3k-010'])('%s is right to its last move', (id) => {
  expect(faultOf(judge, findProblem(id)!)).toBeUndefined()
})

const judge = new Judge()

test('a wrong solution is found out', () => {
  const problem = findProblem('12k-055')!
  const wrong = problem.tree.at(-1)![0]
  expect(faultOf(judge, { ...problem, tree: [[wrong, '!']] })).toMatch(/judged wrongly/)
})
