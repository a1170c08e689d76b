import type { Figures } from '../../tools/figure.ts'
import { checkBody, type Evidence } from '../../tools/problems/check.ts'
import { Judge } from '../../tools/problems/judge.ts'
import { marksOf } from '../../tools/problems/marks.ts'
import { allProblems } from './body.ts'

async function right(evidence: Evidence) {
  const { count, faults } = await checkBody(evidence, 2)
  for (const [id, fault] of faults) console.error(`${id}: ${fault}`)
  return { value: count - faults.size, unit: 'problems' }
}

function unproved() {
  const judge = new Judge()
  const decided = allProblems().filter(({ withdrawn, kind }) => !withdrawn && kind !== 'endgame' && kind !== 'opening')
  let count = 0
  let open = 0
  for (const problem of decided) {
    const marks = marksOf(judge, problem)
    count += marks.count
    open += marks.unproved.length
    for (const line of marks.unproved) console.error(`${problem.id}: ${line}`)
  }
  return { value: open, unit: `of ${count} moves` }
}

export const figures: Figures = {
  /** Each problem worked out again: every right move, every refutation, as the app would play them. */
  'problems.verified': () => right('proved'),
  /** Endings and openings, where the engine has a word. */
  'problems.judged': () => right('judged'),
  /** Moves that problems call right although the solver can't prove them. */
  'problems.unproved': unproved,
}
