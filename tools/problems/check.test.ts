import { expect, test } from 'vitest'
import { allProblems, findProblem, grades, problemsOf } from '#server/problems/body.ts'
import { Solver } from '#server/problems/solving/solver.ts'
import { faultForPlayers } from './check.ts'
import { faultOf } from './verify.ts'

// `npm run bench problems.verified` proves them all.
test('problems from every grade are readable, playable and right', () => {
  const solver = new Solver(17)
  for (const grade of grades) {
    const problems = [...problemsOf(grade).values()]
    expect(problems.length, grade).toBeGreaterThan(50)
    const sample = problems.filter((_, index) => index % 12 === 5)
    const faults = sample.map((problem) => [problem.id, faultForPlayers(problem)]).filter(([, fault]) => fault)
    expect(faults).toEqual([])
    expect(faultOf(solver, problems[7]!), problems[7]!.id).toBeUndefined()
  }
  expect(new Set(allProblems().map(({ id }) => id)).size).toBe(allProblems().length)
})

test('a fight is judged the same after any other', () => {
  const solver = new Solver(17)
  const faults = ['17k-138', '17k-137'].map((id) => faultOf(solver, findProblem(id)!))
  expect(faults).toEqual([undefined, undefined])
})
