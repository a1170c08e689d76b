import { expect, it } from 'vitest'
import { nextFirstStep } from './first-step.ts'

it.each([
  ['somebody new', 0, 0, false, 'lesson'],
  ['who has just begun', 2, 0, false, 'lesson'],
  ['who can capture', 3, 0, false, 'problem'],
  ['who solves without lessons', 0, 1, false, 'game'],
  ['who has solved', 3, 1, false, 'game'],
  ['who has played', 0, 0, true, undefined],
])('leads %s on', (_, lessons, solvedProblems, hasPlayed, step) => {
  expect(nextFirstStep({ lessons, solvedProblems, hasPlayed })).toBe(step)
})
