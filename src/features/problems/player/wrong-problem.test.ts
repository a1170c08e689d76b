import { expect, it } from 'vitest'
import { attemptDuration } from './wrong-problem.ts'

it.each([
  [-5, 0],
  [1234.7, 1234],
  [90_000_000, 86_400_000],
])('%d milliseconds are told as %i', (real, told) => expect(attemptDuration(real)).toBe(told))
