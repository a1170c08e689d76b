import { observable, runInAction } from 'mobx'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { ApiRequestError } from '#core/net/failure.ts'
import { type ChatRoom, GameChatFeed } from './chat-feed.ts'
import type { ChatMessage } from './chat-service.ts'

const message = (sequence: number, senderSeat: string, presetCode = 'HELLO', hiddenForMe = false): ChatMessage => ({
  sequence,
  senderSeat,
  presetCode,
  hiddenForMe,
})

let said: ChatMessage[]
let signal: (latest: number) => void
const messages = vi.fn(async (_: string, after: number) => said.filter(({ sequence }) => sequence > after))
const send = vi.fn()
const room = observable({ roomId: 'r', isOpen: true, myColor: 'black' }) as {
  -readonly [K in keyof ChatRoom]: ChatRoom[K]
}
const lifecycle = { state: 'resumed' as const, listen: () => () => {} }

function open(isOffered = async () => true) {
  const feed = new GameChatFeed(
    {
      messages,
      send,
      signals: (_, heard) => {
        signal = heard
        return () => {}
      },
    },
    room,
    lifecycle,
    isOffered,
  )
  return { feed, close: feed.start() }
}

const settle = () => vi.advanceTimersByTimeAsync(0)

beforeEach(() => {
  vi.useFakeTimers()
  vi.clearAllMocks()
  said = []
  runInAction(() => {
    room.isOpen = true
  })
})
afterEach(() => void vi.useRealTimers())

it('shows what was said before in silence, and what comes later over the board for three seconds', async () => {
  said = [message(1, 'WHITE')]
  const { feed, close } = open()
  await settle()
  expect(feed.entries).toEqual([{ sequence: 1, presetCode: 'HELLO', mine: false }])
  expect([feed.said, feed.unreadCount]).toEqual([{}, 0])

  said.push(message(2, 'WHITE', 'GOOD_MOVE'))
  signal(2)
  await settle()
  expect(feed.said.white).toMatchObject({ presetCode: 'GOOD_MOVE' })
  expect(feed.unreadCount).toBe(1)
  await vi.advanceTimersByTimeAsync(2000)
  said.push(message(3, 'WHITE', 'EMOJI_CLAP'))
  signal(3)
  await vi.advanceTimersByTimeAsync(2000)
  expect(feed.said.white).toMatchObject({ presetCode: 'EMOJI_CLAP' })
  await vi.advanceTimersByTimeAsync(1000)
  expect(feed.said.white).toBeUndefined()
  feed.openPanel()
  expect(feed.unreadCount).toBe(0)
  close()
})

it('hears nothing of a muted opponent, and never asks for it again', async () => {
  const { feed, close } = open()
  await settle()
  said = [message(1, 'WHITE', 'HELLO', true)]
  signal(1)
  await settle()
  expect([feed.entries, feed.unreadCount]).toEqual([[], 0])
  signal(1)
  await settle()
  expect(messages).toHaveBeenCalledTimes(2)
  close()
})

it('a signal that was lost is made good within half a minute', async () => {
  const { feed, close } = open()
  await settle()
  said = [message(1, 'WHITE')]
  await vi.advanceTimersByTimeAsync(30_000)
  expect(feed.entries).toHaveLength(1)
  close()
})

it('what could not be sent goes out again as the same message; a refusal is the end of it', async () => {
  const { feed, close } = open()
  await settle()
  const request = { path: '/graphql', headers: {}, body: { operationName: '', query: '', variables: {} } }
  send.mockRejectedValueOnce(new ApiRequestError('connectionError', 'away', request))
  expect(await feed.send('HELLO')).toBeDefined()
  send.mockRejectedValueOnce(
    new ApiRequestError('badResponse', '', request, { status: 409, headers: {}, body: { code: 'RATE_LIMITED' } }),
  )
  expect(await feed.send('HELLO')).toBeDefined()
  send.mockResolvedValueOnce(1)
  expect(await feed.send('HELLO')).toBeUndefined()
  const [first, second, third] = send.mock.calls.map(([, , key]) => key)
  expect(second).toBe(first)
  expect(third).not.toBe(first)
  expect(feed.said.black).toMatchObject({ mine: true, presetCode: 'HELLO' })

  // Its own message comes back from the server as well.
  said = [message(1, 'BLACK')]
  signal(1)
  await settle()
  expect(feed.entries).toHaveLength(1)
  close()
})

it('asks until it knows whether anybody may speak', async () => {
  const { feed, close } = open(vi.fn(async () => true).mockRejectedValueOnce(new Error('lost')))
  await settle()
  expect(feed.isOpen).toBe(false)
  await vi.advanceTimersByTimeAsync(12_000)
  expect(feed.isOpen).toBe(true)
  close()
})

it('falls silent when the game ends', async () => {
  said = [message(1, 'WHITE')]
  const { feed, close } = open()
  await settle()
  runInAction(() => {
    room.isOpen = false
  })
  expect(feed.entries).toEqual([])
  expect(await feed.send('HELLO')).toBeUndefined()
  expect(send).not.toHaveBeenCalled()
  close()
})
