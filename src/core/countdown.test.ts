import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { Countdown } from './countdown.ts'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

it('counts down in steps, stands still while it is held, and ends once', () => {
  const end = vi.fn()
  const clock = new Countdown(end)
  clock.start(3000)
  expect(clock.seconds).toBe(3)
  vi.advanceTimersByTime(1400)
  expect(clock.seconds).toBe(2)
  clock.hold()
  vi.advanceTimersByTime(9000)
  clock.goOn()
  expect(clock.seconds).toBe(2)
  vi.advanceTimersByTime(1500)
  expect([clock.seconds, end.mock.calls.length]).toEqual([1, 0])
  vi.advanceTimersByTime(9000)
  expect([clock.seconds, clock.isRunning, end.mock.calls.length]).toEqual([0, false, 1])
})

it('takes time given and taken, also more than there is', () => {
  const end = vi.fn()
  const clock = new Countdown(end, 100)
  clock.start(1000)
  clock.add(3000)
  vi.advanceTimersByTime(950)
  expect(clock.left).toBe(3100)
  clock.add(-5000)
  expect([clock.left, end.mock.calls.length]).toEqual([0, 1])
})
