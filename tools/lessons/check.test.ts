import { expect, test } from 'vitest'
import { checkStep, readLessons } from './check.ts'

test('what the lessons call right is right, and everything else is wrong', () => {
  const faults = readLessons().flatMap(({ slug, steps }) =>
    steps
      .flatMap((step) => [step, ...step.others])
      .flatMap((step) => checkStep(step).map((fault) => `${slug} ${fault}`)),
  )
  expect(faults.filter((fault) => !fault.includes(' NOTE'))).toEqual([])
})
