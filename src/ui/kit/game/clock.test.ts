import { expect, it } from 'vitest'
import { clockPressure, formatClock } from './clock.tsx'

it.each([
  [-5, '00:00'],
  [7999, '00:07'],
  [300_000, '05:00'],
  [7_425_000, '123:45'],
  [1e12, '5940:00'],
])('writes %d ms as %s', (ms, text) => {
  expect(formatClock(ms)).toBe(text)
})

it.each([
  [undefined, undefined],
  [0, undefined],
  [1, 'urgent'],
  [5000, 'urgent'],
  [5001, 'low'],
  [10_000, 'low'],
  [10_001, undefined],
])('with %s ms left the time is %s', (ms, pressure) => {
  expect(clockPressure(ms)).toBe(pressure)
})
