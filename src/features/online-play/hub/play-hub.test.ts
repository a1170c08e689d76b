import { observable, runInAction } from 'mobx'
import { expect, it, onTestFinished, vi } from 'vitest'
import { noAnswer } from '#core/net/test-backend.ts'
import { memoryPreferences } from '#core/platform/preferences.ts'
import type { SessionController } from '#features/account/session.ts'
import { refused } from '#features/online-room/controller/test-room.ts'
import type { GameSession } from '#features/online-room/session/game-session.ts'
import { testSession } from '#features/online-room/session/test-session.ts'
import type { UserSettingsService } from '#features/settings/user-settings.ts'
import type { SnackBars } from '#ui/kit/overlay/snack-bars.ts'
import type { MatchTicket } from '../matchmaking/match-service.ts'
import { awake, testMatchmaking, testTicket } from '../matchmaking/test-matchmaking.ts'
import { PlayHub, type PlayLobbyEntry } from './play-hub.ts'

interface Circumstances {
  readonly ticket?: MatchTicket
  readonly game?: GameSession
  readonly autoStart?: boolean
}

async function openHub(
  { ticket, game, autoStart: isWanted = false }: Circumstances = {},
  preferences = memoryPreferences(),
) {
  const around = testMatchmaking()
  around.server.fetchMyMatchTicket.mockResolvedValue(ticket)
  around.server.activeGameSession.mockResolvedValue(game)
  const session = observable({ viewer: { id: 'me' } as { id: string; goRank?: string } | undefined })
  const settings = { fetch: vi.fn(async () => ({ rulePreference: 'JAPANESE' })), update: vi.fn(async () => {}) }
  const autoStart = observable.box(isWanted)
  const opened: [string, unknown][] = []
  const open = (to: string, payload?: unknown) => void opened.push([to, payload])
  const push = vi.fn(open)
  const snackBars = { show: vi.fn<SnackBars['show']>() }
  const openRooms = new Set<{ roomId: string }>()
  const hub = new PlayHub(
    around.matchmaking,
    session as unknown as SessionController,
    preferences,
    settings as unknown as UserSettingsService,
    autoStart,
    { push, go: open, back() {} },
    'en',
    snackBars,
    openRooms,
    awake,
  )
  const leave = hub.start()
  await expect.poll(() => hub.isOpen).toBe(true)
  return { ...around, hub, session, settings, preferences, autoStart, opened, push, snackBars, openRooms, leave }
}

it.each<[PlayLobbyEntry, string, unknown]>([
  ['ranked', '/play/match', { ticket: testTicket() }],
  ['quick', '/play/room', undefined],
  ['friend', '/play/match', { roomId: 'room' }],
])('a %s game leads to %s', async (entry, to, payload) => {
  const { hub, opened } = await openHub()
  hub.choose(entry)
  await hub.startSelected()
  expect(opened).toEqual([[to, payload]])
})

it('keeps what was chosen, and takes the rules of the account', async () => {
  const first = await openHub()
  expect(first.hub.rules).toBe('japanese')
  first.hub.choose('quick')
  first.hub.setBoardSize(13)
  first.hub.setRules('aga')
  expect(first.settings.update).toHaveBeenCalledWith({ rulePreference: 'AGA' })
  const second = await openHub({}, first.preferences)
  expect([second.hub.entry, second.hub.boardSize]).toEqual(['quick', 13])
})

it('begins on the board for the rank of who has chosen none on this device', async () => {
  const { hub, session } = await openHub()
  expect(hub.boardSize).toBe(19)
  session.viewer = { id: 'me', goRank: '30k' }
  expect(hub.boardSize).toBe(9)
  hub.setBoardSize(19)
  expect(hub.boardSize).toBe(19)
})

it('plays by the rules that were chosen last, here or in the settings', async () => {
  const { hub, settings } = await openHub()
  settings.fetch.mockResolvedValue({ rulePreference: 'KOREAN' })
  void hub.comeBack()
  await expect.poll(() => hub.rules).toBe('korean')
  settings.fetch.mockClear()
  void hub.comeBack()
  hub.setRules('aga')
  await expect.poll(() => settings.fetch.mock.settledResults.length).toBe(1)
  expect(hub.rules).toBe('aga')
})

it('shows the way back into the game that stands in the way of a new one', async () => {
  const { hub, server, opened } = await openHub()
  server.enqueueRankedMatch.mockRejectedValue(refused('ACTIVE_GAME_EXISTS'))
  server.activeGameSession.mockResolvedValue(testSession())
  await hub.startSelected()
  await expect.poll(() => hub.activeRoomId).toBe('room')
  expect(hub.failure).toBe('youAlreadyHaveAGameIn')
  hub.returnToGame()
  expect(opened).toEqual([['/play/room', undefined]])
  hub.choose('friend')
  expect(hub.failure).toBeUndefined()
})

it('follows a search that goes on, holds the choices meanwhile and opens the room that it finds', async () => {
  const { hub, tell, opened, push, server } = await openHub({ ticket: testTicket() })
  expect(hub.isLocked).toBe(true)
  await hub.startSelected()
  expect(server.enqueueRankedMatch).not.toHaveBeenCalled()
  tell({ roomId: 'room' })
  expect(opened).toEqual([['/play/match', { roomId: 'room', opensItself: true }]])
  // Nobody has tapped for it.
  expect(push).not.toHaveBeenCalled()

  const other = await openHub({ ticket: testTicket() })
  other.tell({ outcome: 'expired' })
  expect([other.hub.failure, other.hub.isLocked]).toEqual(['noOpponentFound', false])
})

it('announces a game that another region hosts, and opens it by itself', async () => {
  const { hub, server, tell, opened, push } = await openHub({ ticket: testTicket() })
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  server.isElsewhere.mockReturnValue(true)
  tell({ roomId: 'abroad' })
  expect([hub.foundRoomId, opened]).toEqual(['abroad', []])
  await vi.advanceTimersByTimeAsync(3000)
  expect([hub.foundRoomId, opened]).toEqual([undefined, [['/play/abroad', { opensItself: true }]]])
  expect(push).not.toHaveBeenCalled()
})

it.each<[string, Circumstances, string, unknown]>([
  ['begins a search', {}, '/play/match', { ticket: testTicket() }],
  ['shows the search that goes on', { ticket: testTicket() }, '/play/match', { ticket: testTicket() }],
  ['returns into the unfinished game', { game: testSession() }, '/play/room', undefined],
])('asked by another page to find a game, it %s', async (_, circumstances, to, payload) => {
  const { opened } = await openHub({ ...circumstances, autoStart: true })
  await expect.poll(() => opened).toEqual([[to, payload]])
})

it('finds a game each time that another page asks, though the hub looks anew when it comes into sight', async () => {
  const { hub, autoStart, opened } = await openHub()
  for (const times of [1, 2]) {
    runInAction(() => autoStart.set(true))
    void hub.load()
    await expect.poll(() => opened.length).toBe(times)
  }
})

it.each<[string, boolean, number]>([
  ['looks for nobody', true, 0],
  ['opens the game all the same where somebody has been found', false, 1],
])('%s once the player has turned back', async (_, isCancelled, opens) => {
  const { hub, server, autoStart, opened } = await openHub()
  hub.setInSight(false)
  runInAction(() => autoStart.set(true))
  hub.setInSight(true)
  hub.setInSight(false)
  await hub.load()
  expect(server.enqueueRankedMatch).not.toHaveBeenCalled()

  server.cancelMatch.mockResolvedValue(isCancelled)
  await hub.startSelected()
  expect([server.cancelMatch.mock.calls.length, opened.length]).toEqual([1, opens])
})

it('speaks of a missing network only until it is back', async () => {
  const { hub, server } = await openHub()
  server.enqueueRankedMatch.mockRejectedValue(noAnswer)
  await hub.startSelected()
  expect(hub.failure).toBe('cantConnectCheckYourConnectionAnd')
  await hub.reconnected()
  expect(hub.failure).toBeUndefined()
})

it('still shows the way back into the game while the server gives no answer', async () => {
  const { hub, server } = await openHub({ game: testSession() })
  server.activeGameSession.mockRejectedValue(new Error('No network'))
  await hub.load()
  expect(hub.activeRoomId).toBe('room')
})

it('tells who waits for a friend, once each, that the friend has come and that the game begins', async () => {
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] })
  onTestFinished(() => void vi.useRealTimers())
  const session = testSession()
  const waiting = testSession({ status: 'waiting' })
  const game = { ...waiting, seats: session.seats.slice(0, 1) }
  const { hub, server, snackBars, opened, openRooms } = await openHub({ game })
  await vi.advanceTimersByTimeAsync(5000)
  // Who is at the board sees it.
  openRooms.add(game)
  server.activeGameSession.mockResolvedValue(waiting)
  await vi.advanceTimersByTimeAsync(5000)
  expect(snackBars.show).not.toHaveBeenCalled()
  openRooms.clear()
  for (const [times, next] of [waiting, session].entries()) {
    server.activeGameSession.mockResolvedValue(next)
    await vi.advanceTimersByTimeAsync(10_000)
    expect(hub.activeGame).toBe(next)
    expect(snackBars.show).toHaveBeenCalledTimes(times + 1)
  }
  snackBars.show.mock.calls[0]![1]!()
  expect(opened).toEqual([['/play/room', undefined]])
})

it('shows who looks at a game that they have left whose turn it is, and takes no opponent for a friend', async () => {
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] })
  onTestFinished(() => void vi.useRealTimers())
  const found = testSession({ mode: 'RANKED', status: 'waiting' })
  const { hub, server, snackBars } = await openHub({ game: found })
  const [begun, moved] = [testSession({ mode: 'RANKED' }), testSession({ mode: 'RANKED', turnSequence: 9 })]
  server.activeGameSession.mockResolvedValue(begun)
  await vi.advanceTimersByTimeAsync(5000)
  expect(hub.activeGame).toBe(begun)
  server.activeGameSession.mockResolvedValue(moved)
  hub.setInSight(false)
  await vi.advanceTimersByTimeAsync(5000)
  expect(hub.activeGame).toBe(begun)
  hub.setInSight(true)
  await vi.advanceTimersByTimeAsync(5000)
  expect(hub.activeGame).toBe(moved)
  expect(snackBars.show).not.toHaveBeenCalled()
})

it('looks for the game that the player chose last time, also when another page asks', async () => {
  const preferences = memoryPreferences()
  await preferences.write('settings.play_lobby_board_size', 9)
  const { server } = await openHub({ autoStart: true }, preferences)
  await expect.poll(() => server.enqueueRankedMatch).toHaveBeenCalledWith(9, 'japanese')
})

it('forgets the games of a player who signs out', async () => {
  const { hub, session } = await openHub({ game: testSession(), ticket: testTicket() })
  expect([hub.activeRoomId, hub.isLocked]).toEqual(['room', true])
  runInAction(() => {
    session.viewer = undefined
  })
  await expect.poll(() => [hub.activeRoomId, hub.isLocked]).toEqual([undefined, false])
})
