import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { JsonMap } from '#core/json.ts'
import { BothWays } from '#core/net/both-ways.ts'
import { testBackend } from '#core/net/test-backend.ts'
import { Rematch } from './rematch.ts'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

const asked = { id: 'offer', status: 'PENDING', canCancel: true, canRespond: false, newRoomId: null }
const invited = { ...asked, canCancel: false, canRespond: true }
const accepted = { ...asked, status: 'ACCEPTED', canCancel: false, newRoomId: 'next' }

async function afterGame(offer: JsonMap | null = null) {
  const server = { offer, answered: asked as JsonMap }
  const { api, sent } = testBackend(({ operationName }) => ({
    data: {
      [operationName]:
        operationName === 'rematchState' ? { available: !server.offer, offer: server.offer } : server.answered,
    },
  }))
  const opened: string[] = []
  const lifecycle = { state: 'resumed' as const, listen: () => () => {} }
  const rematch = new Rematch(
    new BothWays(api, { check() {}, request: () => new Promise(() => {}) }),
    'room',
    lifecycle,
    (roomId) => opened.push(roomId),
  )
  const leave = rematch.start()
  await vi.advanceTimersByTimeAsync(0)
  return { server, rematch, opened, leave, asks: () => sent.map(({ operationName }) => operationName) }
}

it('waits for the opponent, goes to the new board once, and asks no more', async () => {
  const { server, rematch, opened, asks } = await afterGame()
  expect(rematch.canRequest).toBe(true)
  await rematch.request()
  expect(rematch.canRequest).toBe(false)
  server.offer = accepted
  await vi.advanceTimersByTimeAsync(2000)
  expect(opened).toEqual(['next'])
  const count = asks().length
  await vi.advanceTimersByTimeAsync(20_000)
  expect(asks()).toHaveLength(count)
  expect(opened).toEqual(['next'])
})

it.each(['DECLINED', 'EXPIRED', 'CANCELLED'])(
  'asks neither the server nor the opponent again once it is %s',
  async (status) => {
    const { server, rematch, asks } = await afterGame(asked)
    server.offer = { ...asked, status, canCancel: false }
    await vi.advanceTimersByTimeAsync(2000)
    const count = asks().length
    await vi.advanceTimersByTimeAsync(20_000)
    expect([rematch.canRequest, asks().length - count]).toEqual([false, 0])
  },
)

it('hears of an invitation that comes later, and accepts it', async () => {
  const { server, rematch, opened } = await afterGame()
  server.offer = invited
  await vi.advanceTimersByTimeAsync(2000)
  expect(rematch.offer?.canRespond).toBe(true)
  server.answered = accepted
  await rematch.respond(true)
  expect(opened).toEqual(['next'])
})

it.each([
  ['withdraws the own request', null, true],
  ['leaves what the player has asked on another device', asked, false],
  ['leaves the invitation of the opponent', invited, false],
])('%s when the player goes', async (_, offer, withdraws) => {
  const { rematch, leave, asks } = await afterGame(offer)
  if (!offer) await rematch.request()
  leave()
  await vi.advanceTimersByTimeAsync(0)
  expect(asks().includes('cancelRematch')).toBe(withdraws)
})

it('withdraws a request that was still on its way when the player went', async () => {
  const { rematch, leave, asks } = await afterGame()
  void rematch.request()
  leave()
  await vi.advanceTimersByTimeAsync(0)
  expect(asks().at(-1)).toBe('cancelRematch')
})
