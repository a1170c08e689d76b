import { makeAutoObservable, runInAction } from 'mobx'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { pause } from '#core/alarm.ts'
import type { JsonMap } from '#core/json.ts'
import { noAnswer } from '#core/net/test-backend.ts'
import type { RoomLink } from '#features/online-room/controller/room-link.ts'
import type { GameSession } from '#features/online-room/session/game-session.ts'
import { testSession } from '#features/online-room/session/test-session.ts'
import { MatchExperience, type MatchStart } from './match-experience.ts'
import { awake, testMatchmaking, testTicket } from './test-matchmaking.ts'

const now = Date.parse('2026-03-10T12:00:00Z')
beforeEach(() => void vi.useFakeTimers({ now }))
afterEach(() => void vi.useRealTimers())

/** A session before its start, in the given phase. */
const starting = (phase: string, start: JsonMap = {}) =>
  testSession({ status: 'WAITING', start: { phase, revision: 1, serverTime: new Date(now).toISOString(), ...start } })

function open(begun: MatchStart = {}, around = testMatchmaking()) {
  const link = makeAutoObservable(
    {
      session: undefined as GameSession | undefined,
      setReady: vi.fn(async (_: boolean) => {}),
      left: 0,
      serverNow: () => Date.now(),
      start: () => () => {
        link.left++
      },
    },
    { start: false, serverNow: false, setReady: false },
    { deep: false },
  )
  const entered: string[] = []
  const match = new MatchExperience(
    begun,
    around.matchmaking,
    () => link as unknown as RoomLink,
    (roomId) => entered.push(roomId),
    awake,
  )
  const leave = match.start()
  const become = (session: GameSession) =>
    runInAction(() => {
      link.session = session
    })
  return { ...around, match, link, entered, leave, become }
}

it('shows both players for a second, counts down and goes into the room once', async () => {
  const { match, tell, become, entered, link, leave } = open({ ticket: testTicket() })
  expect(match.stage).toBe('queued')
  tell({ roomId: 'room' })
  become(starting('COUNTDOWN', { startsAt: new Date(now + 3500).toISOString() }))
  expect(match.stage).toBe('reveal')
  await vi.advanceTimersByTimeAsync(1000)
  expect([match.stage, match.countdownSeconds()]).toEqual(['countdown', 3])
  await vi.advanceTimersByTimeAsync(3000)
  expect(match.countdownSeconds()).toBe(0)
  become(testSession())
  become(testSession({ turnSequence: 2 }))
  expect(entered).toEqual(['room'])
  leave()
  expect(link.left).toBe(1)
})

it.each([
  ['a friend who still has to come', starting('WAITING_FOR_PLAYERS'), 'preparing', []],
  ['an opponent who did not come', starting('CANCELLED'), 'aborted', []],
])('knows %s', async (_, session, stage, entered) => {
  const opened = open({ roomId: 'room' })
  opened.server.fetchMyMatchTicket.mockResolvedValue(undefined)
  opened.become(session)
  await vi.advanceTimersByTimeAsync(1000)
  expect(opened.match.stage).toBe(stage)
  expect(opened.entered).toEqual(entered)
})

const inSeconds = (seconds: number) => new Date(now + 1000 * seconds).toISOString()

it.each([
  ['who never got ready is told that there is no game', 'PREPARING', { readyDeadline: inSeconds(15) }, 'aborted'],
  [
    'who was ready waits for news, and may leave',
    'PREPARING',
    { readyDeadline: inSeconds(15), myReadyState: 'AUTO_READY' },
    'preparing',
  ],
  [
    'a game that was to begin is gone into',
    'COUNTDOWN',
    { startsAt: inSeconds(3), myReadyState: 'AUTO_READY' },
    'playing',
  ],
])('without a line, %s', async (_, phase, start, stage) => {
  const { match, become, entered, server } = open({ roomId: 'room' })
  server.fetchMyMatchTicket.mockRejectedValue(noAnswer)
  become(starting(phase, start))
  await vi.advanceTimersByTimeAsync(2000)
  expect(match.stage).toBe(phase.toLowerCase())
  await vi.advanceTimersByTimeAsync(16_000)
  expect([match.stage, match.isOverdue, entered]).toEqual([stage, true, stage === 'playing' ? ['room'] : []])
})

it('holds nobody for long before a room of which nothing comes', async () => {
  const { match } = open({ roomId: 'room' })
  await vi.advanceTimersByTimeAsync(16_000)
  expect([match.stage, match.isOverdue]).toEqual(['reveal', false])
  await vi.advanceTimersByTimeAsync(2000)
  expect([match.stage, match.isOverdue]).toEqual(['reveal', true])
})

it('lets players say that they are ready, and take it back, until the seconds are counted', async () => {
  const { match, become, link } = open({ roomId: 'room' })
  const byHand = { explicitReadyRequired: true }
  become(starting('PREPARING', byHand))
  await vi.advanceTimersByTimeAsync(1000)
  await match.toggleReady()
  become(starting('PREPARING', { ...byHand, myReadyState: 'READY' }))
  await match.toggleReady()
  become(starting('COUNTDOWN', { ...byHand, myReadyState: 'READY' }))
  await match.toggleReady()
  expect(link.setReady.mock.calls).toEqual([[true], [false]])
})

it('finds out after a reload what it was opened for', async () => {
  const searching = open()
  await vi.advanceTimersByTimeAsync(0)
  expect(searching.match.queue.ticket).toBeDefined()

  const around = testMatchmaking()
  around.server.fetchMyMatchTicket.mockRejectedValue(new Error('offline'))
  const { match } = open({}, around)
  await vi.advanceTimersByTimeAsync(0)
  expect(match.failure).toBeDefined()
  around.server.fetchMyMatchTicket.mockResolvedValue(undefined)
  around.server.activeGameSession.mockResolvedValue(testSession())
  await match.open()
  expect(match.failure).toBeUndefined()
  expect(match.link).toBeDefined()

  around.server.activeGameSession.mockResolvedValue(undefined)
  const nothing = open({}, around)
  await vi.advanceTimersByTimeAsync(0)
  expect(nothing.match.stage).toBe('aborted')
})

/** The server does not know the search any more. */
async function loseSearch(activeGameSession: () => Promise<GameSession>) {
  const opened = open({ ticket: testTicket() })
  opened.server.fetchMyMatchTicket.mockResolvedValue(undefined)
  opened.server.activeGameSession.mockImplementationOnce(activeGameSession)
  opened.breakLine()
  await vi.advanceTimersByTimeAsync(2000)
  return opened
}

it('finds the game that was made while nobody listened, as soon as there is a network', async () => {
  const { match, server } = await loseSearch(() => Promise.reject(new Error('offline')))
  expect([match.stage, match.failure !== undefined]).toEqual(['queued', true])
  server.activeGameSession.mockResolvedValue(testSession())
  await match.open()
  expect(match.link).toBeDefined()
})

it('enters no room once the player has left', async () => {
  const { match, leave } = await loseSearch(async () => {
    await pause(1000)
    return testSession()
  })
  leave()
  await vi.advanceTimersByTimeAsync(1000)
  expect(match.link).toBeUndefined()
})

it('searches on when the opponent does not come and the server has kept the place', async () => {
  const { match, become, link, server } = open({ roomId: 'room' })
  become(starting('PREPARING'))
  await vi.advanceTimersByTimeAsync(1000)
  server.fetchMyMatchTicket.mockRejectedValueOnce(noAnswer)
  become(testSession({ status: 'ABORTED', start: { phase: 'CANCELLED' } }))
  await vi.advanceTimersByTimeAsync(2000)
  expect([match.stage, match.hasWaitedInVain, link.left]).toEqual(['queued', true, 1])
  expect(match.queue.ticket).toBeDefined()
})

it.each([
  ['goes to whom the search has found meanwhile', 'next', 1],
  ['stays where a game was cancelled that the player has missed', 'room', 0],
])('%s', async (_, roomId, left) => {
  const { match, become, link, server } = open({ roomId: 'room' })
  become(starting('PREPARING'))
  await vi.advanceTimersByTimeAsync(1000)
  server.fetchMyMatchTicket.mockResolvedValue(testTicket({ status: 'matched', roomId }))
  become(testSession({ status: 'ABORTED', start: { phase: 'CANCELLED' } }))
  await vi.advanceTimersByTimeAsync(0)
  expect([link.left, match.hasWaitedInVain]).toEqual([left, left > 0])
})
