import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { attemptDuration, deliverWrongProblem } from './wrong-problem.ts'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

it('tells of a mistake up to three times, with growing pauses', async () => {
  const submitWrongProblem = vi.fn(async () => {
    throw new Error('no connection')
  })
  const failure = deliverWrongProblem({ submitWrongProblem }, { a: 1 }, () => true).catch(
    (error: Error) => error.message,
  )
  await vi.advanceTimersByTimeAsync(299)
  expect(submitWrongProblem).toHaveBeenCalledTimes(1)
  await vi.advanceTimersByTimeAsync(1)
  expect(submitWrongProblem).toHaveBeenCalledTimes(2)
  await vi.advanceTimersByTimeAsync(600)
  expect([submitWrongProblem.mock.calls.length, await failure]).toEqual([3, 'no connection'])
})

it('stops quietly when the player has gone', async () => {
  const submitWrongProblem = vi.fn().mockRejectedValue(new Error('no connection'))
  let isHere = true
  const delivery = deliverWrongProblem({ submitWrongProblem }, {}, () => isHere)
  await vi.advanceTimersByTimeAsync(0)
  isHere = false
  await vi.advanceTimersByTimeAsync(300)
  await delivery
  expect(submitWrongProblem).toHaveBeenCalledTimes(1)
})

it.each([
  [-5, 0],
  [1234.7, 1234],
  [90_000_000, 86_400_000],
])('%d milliseconds are told as %i', (real, told) => expect(attemptDuration(real)).toBe(told))
