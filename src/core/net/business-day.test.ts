import { autorun } from 'mobx'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { Events } from '../events.ts'
import type { LifecycleState } from '../platform/lifecycle.ts'
import { CurrentBusinessDay } from './business-day.ts'
import { testBackend } from './test-backend.ts'

beforeEach(() => void vi.useFakeTimers({ now: new Date('2026-03-01T12:00:00Z') }))
afterEach(() => void vi.useRealTimers())

function setUp(nextResetAt: string) {
  const { api, sent } = testBackend(() => ({ data: { businessDay: { date: '2026-03-01', nextResetAt } } }))
  const lifecycle = new Events<LifecycleState>()
  const day = new CurrentBusinessDay(api, { state: 'resumed', listen: (listener) => lifecycle.listen(listener) })
  return { day, sent, lifecycle }
}

it('is asked for while somebody looks: at first, at the reset and on the return to the app', async () => {
  const { day, sent, lifecycle } = setUp('2026-03-01T13:00:00Z')
  await vi.advanceTimersByTimeAsync(1000)
  expect(sent.length).toBe(0)
  const dates: unknown[] = []
  const leave = autorun(() => dates.push(day.value?.date))
  await vi.advanceTimersByTimeAsync(1000)
  expect([sent.length, dates]).toEqual([1, [undefined, '2026-03-01']])
  lifecycle.emit('resumed')
  await vi.advanceTimersByTimeAsync(1000)
  expect(sent.length).toBe(2)
  await vi.advanceTimersByTimeAsync(3_600_000 - 3000)
  expect(sent.length).toBe(3)
  leave()
  lifecycle.emit('resumed')
  await vi.advanceTimersByTimeAsync(7_200_000)
  expect(sent.length).toBe(3)
})

it('asks ever more seldom when the device clock runs ahead', async () => {
  const { day, sent } = setUp('2026-03-01T11:00:00Z')
  const leave = autorun(() => day.value)
  const times: number[] = []
  for (let second = 0; second < 70; second++) {
    const before = sent.length
    await vi.advanceTimersByTimeAsync(1000)
    if (sent.length > before) times.push(second)
  }
  leave()
  expect(times).toEqual([0, 2, 6, 14, 30, 62])
})
