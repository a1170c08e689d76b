import { expect, it } from 'vitest'
import { nextFirstStep } from './first-step.ts'

it.each([
  ['somebody new', 0, false, false, 'lesson'],
  ['who has just begun', 2, false, false, 'lesson'],
  ['who can capture', 3, false, false, 'problem'],
  ['who solves without lessons', 0, true, false, 'game'],
  ['who has solved', 3, true, false, 'game'],
  ['who has played', 0, false, true, undefined],
])('leads %s on', (_, lessons, hasSolved, hasPlayed, step) => {
  expect(nextFirstStep({ lessons, hasSolved, hasPlayed })).toBe(step)
})
