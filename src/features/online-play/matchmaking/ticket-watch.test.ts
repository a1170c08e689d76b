import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { Events } from '#core/events.ts'
import type { LifecycleState } from '#core/platform/lifecycle.ts'
import { awake, testMatchmaking, testTicket } from './test-matchmaking.ts'
import { type TicketEnd, TicketWatch } from './ticket-watch.ts'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

function watch(lifecycle = awake) {
  const around = testMatchmaking()
  const ends: TicketEnd[] = []
  const queue = new TicketWatch(around.matchmaking, lifecycle, (end) => ends.push(end))
  queue.follow(testTicket())
  return { ...around, ends, queue }
}

it('ends in the room that the news tell of, and once only', () => {
  const { ends, queue, tell } = watch()
  tell({ ticketId: 'an older search', roomId: 'elsewhere' })
  tell({ roomId: undefined })
  expect(ends).toEqual([])
  tell({ roomId: 'room' })
  tell({ roomId: 'room' })
  expect(ends).toEqual([{ roomId: 'room' }])
  expect(queue.ticket).toBeUndefined()
})

it('asks by itself, at once and then rarely, where no news come', async () => {
  const { ends, server } = watch()
  await vi.advanceTimersByTimeAsync(9000)
  expect(server.fetchMyMatchTicket).toHaveBeenCalledTimes(1)
  server.fetchMyMatchTicket.mockResolvedValue(testTicket({ status: 'matched', roomId: 'room' }))
  await vi.advanceTimersByTimeAsync(4000)
  expect(ends).toEqual([{ roomId: 'room' }])
  await vi.advanceTimersByTimeAsync(60_000)
  expect(server.fetchMyMatchTicket).toHaveBeenCalledTimes(2)
})

it('asks nothing while the app is out of sight, and at once when it is back', async () => {
  const changes = new Events<LifecycleState>()
  const lifecycle = { state: 'paused' as LifecycleState, listen: changes.listen.bind(changes) }
  const { server } = watch(lifecycle)
  await vi.advanceTimersByTimeAsync(60_000)
  expect(server.fetchMyMatchTicket).not.toHaveBeenCalled()
  lifecycle.state = 'resumed'
  changes.emit('resumed')
  expect(server.fetchMyMatchTicket).toHaveBeenCalledOnce()
})

it('asks at once when the time is up, and until the server tells what came of it', async () => {
  const { ends, queue, server, tell } = watch()
  queue.follow(testTicket({ expiresAt: new Date(Date.now() + 5000) }))
  tell({ outcome: 'queued' })
  await vi.advanceTimersByTimeAsync(4000)
  expect(server.fetchMyMatchTicket).not.toHaveBeenCalled()
  server.fetchMyMatchTicket.mockResolvedValueOnce(testTicket({ expiresAt: new Date() }))
  server.fetchMyMatchTicket.mockResolvedValue(testTicket({ status: 'expired' }))
  await vi.advanceTimersByTimeAsync(4000)
  expect(ends).toEqual(['expired'])
})

it('goes on searching without a line, and asks often until it is back', async () => {
  const { ends, queue, server, breakLine } = watch()
  server.fetchMyMatchTicket.mockRejectedValue(new Error('offline'))
  breakLine()
  await vi.advanceTimersByTimeAsync(6000)
  expect(queue.isTroubled).toBe(true)
  expect(server.fetchMyMatchTicket).toHaveBeenCalledTimes(3)
  server.fetchMyMatchTicket.mockResolvedValue(undefined)
  await vi.advanceTimersByTimeAsync(2000)
  expect(ends).toEqual(['lost'])
})

it('gives up a search, unless an opponent has just been found', async () => {
  const first = watch()
  await first.queue.cancel()
  expect(first.ends).toEqual(['cancelled'])

  const second = watch()
  second.server.cancelMatch.mockResolvedValue(false)
  await second.queue.cancel()
  expect(second.ends).toEqual([])
  expect(second.queue.cancelling.error).toBeDefined()
  second.server.fetchMyMatchTicket.mockResolvedValue(testTicket({ status: 'matched', roomId: 'room' }))
  await second.queue.cancel()
  expect(second.ends).toEqual([{ roomId: 'room' }])
  expect(second.queue.cancelling.error).toBeUndefined()
})
