import { autorun } from 'mobx'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { Events } from '../events.ts'
import { CurrentBusinessDay } from './business-day.ts'
import { testBackend } from './test-backend.ts'

beforeEach(() => void vi.useFakeTimers({ now: new Date('2026-03-01T12:00:00Z') }))
afterEach(() => void vi.useRealTimers())

function setUp(nextResetAt: string, lost = 0) {
  const { api, sent } = testBackend(() =>
    sent.length <= lost ? 503 : { data: { businessDay: { date: '2026-03-01', nextResetAt } } },
  )
  const reconnection = new Events<void>()
  return { day: new CurrentBusinessDay(api, reconnection), sent, reconnection }
}

it('is asked for while somebody looks: at first, at the reset and on the return to the app', async () => {
  const { day, sent, reconnection } = setUp('2026-03-01T13:00:00Z')
  await vi.advanceTimersByTimeAsync(1000)
  expect(sent.length).toBe(0)
  const dates: unknown[] = []
  const leave = autorun(() => dates.push(day.value?.date))
  await vi.advanceTimersByTimeAsync(1000)
  expect([sent.length, dates]).toEqual([1, [undefined, '2026-03-01']])
  reconnection.emit()
  await vi.advanceTimersByTimeAsync(1000)
  expect(sent.length).toBe(2)
  await vi.advanceTimersByTimeAsync(3_600_000 - 3000)
  expect(sent.length).toBe(3)
  leave()
  reconnection.emit()
  await vi.advanceTimersByTimeAsync(7_200_000)
  expect(sent.length).toBe(3)
})

it.each([
  ['the network', ({ reconnection }: ReturnType<typeof setUp>) => reconnection.emit()],
  ['somebody who looks again', ({ day }: ReturnType<typeof setUp>) => void autorun(() => day.value)],
])('comes with %s when the first answer was lost', async (_, happen) => {
  const opened = setUp('2026-03-01T13:00:00Z', 1)
  const { day } = opened
  const leave = autorun(() => day.value)
  await vi.advanceTimersByTimeAsync(1000)
  expect([day.value, day.hasFailed]).toEqual([undefined, true])
  leave()
  happen(opened)
  autorun(() => day.value)
  await vi.advanceTimersByTimeAsync(1000)
  expect([day.value?.date, day.hasFailed]).toEqual(['2026-03-01', false])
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
