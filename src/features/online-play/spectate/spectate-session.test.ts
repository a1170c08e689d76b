import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { Events } from '#core/events.ts'
import { ApiRequestError } from '#core/net/failure.ts'
import type { GraphqlWsStatus } from '#core/net/realtime.ts'
import type { GameSession } from '#features/online-room/session/game-session.ts'
import type { RoomEvent } from '#features/online-room/session/room-event.ts'
import type { SpectateLoad } from './spectate-service.ts'
import { SpectateSession } from './spectate-session.ts'

/** As much of a game as watching looks at, after so many moves; each move is one event. */
const gameAfter = (count: number): GameSession =>
  ({
    status: 'playing',
    boardSize: 9,
    lastEventSequence: count,
    initialStones: [],
    stones: [],
    moves: Array.from({ length: count }, (_, index) => ({
      number: index + 1,
      color: index % 2 ? 'white' : 'black',
      point: { column: index, row: 0 },
      captured: [],
    })),
  }) as unknown as GameSession

const move = (number: number): RoomEvent =>
  ({
    sequence: number,
    type: 'MOVE_PLAYED',
    state: { moveCount: number, status: 'playing', move: gameAfter(number).moves[number - 1] },
  }) as unknown as RoomEvent

const statusChanges = new Events<GraphqlWsStatus>()
const socket = { status: 'open' as GraphqlWsStatus, statusChanges, check: vi.fn() }
const load = vi.fn<() => Promise<SpectateLoad>>()
let heard: { next(event: RoomEvent): void; complete?(): void }
let after: () => number
const follow = vi.fn((_: unknown, afterSequence: () => number, listener: typeof heard) => {
  heard = listener
  after = afterSequence
  return () => {}
})

async function watch() {
  const watching = new SpectateSession({ load, follow, socket } as never, { roomId: 'r', token: 't' })
  const stop = watching.start()
  await vi.advanceTimersByTimeAsync(0)
  return { watching, stop }
}

beforeEach(() => {
  vi.useFakeTimers()
  vi.clearAllMocks()
  socket.status = 'open'
  load.mockResolvedValue({ delayMs: 5000, session: gameAfter(4) })
})
afterEach(() => void vi.useRealTimers())

it('follows from the picture on, and an older picture takes nothing back', async () => {
  const { watching, stop } = await watch()
  expect([watching.connection, watching.moveCount, after()]).toEqual(['open', 4, 4])
  for (const number of [5, 7, 6]) heard.next(move(number))
  expect([watching.moveCount, after()]).toEqual([7, 7])

  socket.status = 'disconnected'
  statusChanges.emit('disconnected')
  await vi.advanceTimersByTimeAsync(2400)
  expect(load).toHaveBeenCalledTimes(2)
  expect(watching.moveCount).toBe(7)
  // As long as the line is gone the game is looked at; then no longer.
  load.mockResolvedValue({ delayMs: 5000, session: gameAfter(9) })
  await vi.advanceTimersByTimeAsync(2400)
  expect(watching.moveCount).toBe(9)
  socket.status = 'open'
  await vi.advanceTimersByTimeAsync(2400)
  const asked = load.mock.calls.length
  socket.check.mockClear()
  await vi.advanceTimersByTimeAsync(60_000)
  expect(load).toHaveBeenCalledTimes(asked)
  // A line that has died without a word would look like a long thought.
  expect(socket.check).toHaveBeenCalledTimes(12)
  stop()
})

it('a channel that the server has ended is opened again', async () => {
  const { stop } = await watch()
  heard.complete?.()
  await vi.advanceTimersByTimeAsync(2400)
  expect(follow).toHaveBeenCalledTimes(2)
  stop()
})

it('looks back and comes to the live game again by stepping on', async () => {
  const { watching, stop } = await watch()
  watching.stepBack()
  watching.stepBack()
  expect([watching.reviewIndex, watching.shownMoves.length]).toEqual([2, 2])
  heard.next(move(5))
  expect(watching.reviewIndex).toBe(2)
  for (let step = 0; step < 3; step++) watching.stepForward()
  expect([watching.reviewIndex, watching.shownMoves.length]).toEqual([undefined, 5])
  stop()
})

it('says what is wrong with a link, and does not ask again', async () => {
  const request = { path: '/graphql', headers: {}, body: { operationName: '', query: '', variables: {} } }
  load.mockRejectedValue(
    new ApiRequestError('badResponse', '', request, { status: 403, headers: {}, body: { code: 'SPECTATE_FORBIDDEN' } }),
  )
  const { watching, stop } = await watch()
  expect(watching.trouble).toBe('thisSpectatorLinkIsInvalidOr')
  await vi.advanceTimersByTimeAsync(10_000)
  expect(load).toHaveBeenCalledTimes(1)
  expect(follow).not.toHaveBeenCalled()
  stop()
})
