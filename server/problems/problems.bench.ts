import type { Figures } from '../../tools/figure.ts'
import { checkBody } from '../../tools/problems/check.ts'

export const figures: Figures = {
  /** Each problem worked out again: every right move, every refutation, as the app would play them. */
  async 'problems.verified'() {
    const { count, faults } = await checkBody(2)
    for (const [id, fault] of faults) console.error(`${id}: ${fault}`)
    return { value: count - faults.size, unit: 'problems' }
  },
}
