import type { Figures } from '../../tools/figure.ts'
import { checkBody, type Evidence } from '../../tools/problems/check.ts'

async function right(evidence: Evidence) {
  const { count, faults } = await checkBody(evidence, 2)
  for (const [id, fault] of faults) console.error(`${id}: ${fault}`)
  return { value: count - faults.size, unit: 'problems' }
}

export const figures: Figures = {
  /** Each problem worked out again: every right move, every refutation, as the app would play them. */
  'problems.verified': () => right('proved'),
  /** Endings and openings, where the engine has a word. */
  'problems.judged': () => right('judged'),
}
