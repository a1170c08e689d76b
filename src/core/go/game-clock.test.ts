import { expect, test } from 'vitest'
import { type ClockTime, timeAfter, timeAfterMove, timeUntilUp } from './game-clock.ts'

const time = (mainMs: number, periods: number, periodMs = 0): ClockTime => ({ mainMs, periods, periodMs })

test.each([
  ['main time', time(5000, 3), 1000, 30_000, time(4000, 3)],
  ['into the first period', time(1500, 3), 2000, 30_000, time(0, 3, 29_500)],
  ['into the next period', time(0, 2, 10_000), 25_000, 30_000, time(0, 1, 15_000)],
  ['over two periods at once', time(0, 3, 5000), 36_000, 30_000, time(0, 1, 29_000)],
  ['the last period spent', time(0, 1, 5000), 6000, 30_000, undefined],
  ['main time without periods', time(1000, 0), 1000, 30_000, undefined],
  ['the very end of the last period', time(0, 1, 5000), 5000, 30_000, undefined],
] as const)('reads a running clock: %s', (_name, before, elapsed, period, after) => {
  expect(timeAfter(before, elapsed, period)).toEqual(after)
  const untilUp = timeUntilUp(before, period)
  expect(timeAfter(before, untilUp - 1, period)).toBeDefined()
  expect(timeAfter(before, untilUp, period)).toBeUndefined()
})

test('a move made in time brings the period back whole', () => {
  expect(timeAfterMove(time(0, 2, 30_000), 40_000, 30_000)).toEqual(time(0, 1, 30_000))
  expect(timeAfterMove(time(9000, 2), 4000, 30_000)).toEqual(time(5000, 2))
})
