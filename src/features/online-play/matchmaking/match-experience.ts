import { makeAutoObservable, reaction } from 'mobx'
import { Alarm, pause } from '#core/alarm.ts'
import type { Get } from '#core/container.ts'
import { CurrentRun } from '#core/current-run.ts'
import type { Sayable } from '#core/l10n/say.ts'
import { isOffline } from '#core/net/explain.ts'
import { type Lifecycle, lifecycleProvider } from '#core/platform/lifecycle.ts'
import { Task } from '#core/task.ts'
import { sessionControllerProvider } from '#features/account/session.ts'
import { explainRoomFailure } from '#features/online-room/controller/refusals.ts'
import { RoomLink, roomSurroundings } from '#features/online-room/controller/room-link.ts'
import { RoomService } from '#features/online-room/room-service.ts'
import { type GameSession, isReady } from '#features/online-room/session/game-session.ts'
import { roomLineProvider } from '#features/online-room/transport.ts'
import { type MatchmakingService, type MatchTicket, matchmakingServiceProvider } from './match-service.ts'
import { type TicketEnd, TicketWatch } from './ticket-watch.ts'

export type MatchExperienceStage = 'queued' | 'reveal' | 'preparing' | 'countdown' | 'playing' | 'cancelled' | 'aborted'

/** What the page was opened for; after a reload the server tells it. */
export interface MatchStart {
  readonly ticket?: MatchTicket | undefined
  readonly roomId?: string | undefined
  /** Nobody has tapped for it on this device. */
  readonly opensItself?: boolean | undefined
}

/** Both players are seen for at least so long before anything counts down. */
const revealTime = 1000

/** So long the server waits for who has been found. */
const readyTime = 15_000
/** News of a start may be late by so much. */
const newsTime = 2000

/** Without a network, whether the search goes on is asked again after so long. */
const askAgainAfter = 2000

/** The way from a search to the first move: an opponent is found, both get ready, the seconds are counted. */
export class MatchExperience {
  link: RoomLink | undefined
  readonly queue: TicketWatch
  /** Why neither the search nor the room could be found. */
  failure: Sayable | undefined

  /** The opponent who was found never came, and the search goes on. */
  hasWaitedInVain = false

  /** Both players are introduced before anything else is said. */
  isRevealing = false
  readonly answering = new Task()

  /** The game has begun by now, or was given up, and no news of it have come: the line is down. */
  isOverdue = false

  private readonly overdue = new Alarm()
  private foundAt = 0
  private roomId: string | undefined
  private readonly openings = new CurrentRun()
  private ended: 'cancelled' | 'aborted' | undefined
  private revealTimer: ReturnType<typeof setTimeout> | undefined
  private leaveRoom: (() => void) | undefined

  constructor(
    private begun: MatchStart,
    private readonly matchmaking: MatchmakingService,
    private readonly openLink: (roomId: string) => RoomLink,
    private readonly onPlaying: (roomId: string) => void,
    lifecycle: Lifecycle,
  ) {
    this.queue = new TicketWatch(matchmaking, lifecycle, this.endSearch.bind(this))
    makeAutoObservable<this, 'openLink' | 'onPlaying' | 'overdue'>(
      this,
      { openLink: false, onPlaying: false, overdue: false },
      { autoBind: true, deep: false },
    )
  }

  start(): () => void {
    void this.open()
    const stop = reaction(
      () => this.stage === 'playing' && this.session?.roomId,
      (roomId) => roomId && this.onPlaying(roomId),
      { fireImmediately: true },
    )
    const stopWaiting = reaction(() => this.link !== undefined && this.stage === 'aborted', this.searchOn)
    const stopFollowing = reaction(() => this.dueAt, this.expectNews, { fireImmediately: true })
    return () => {
      stop()
      stopWaiting()
      stopFollowing()
      this.overdue.clear()
      this.openings.cancel()
      this.queue.stop()
      this.answering.leave()
      this.leaveRoom?.()
      this.leaveRoom = this.link = undefined
      clearTimeout(this.revealTimer)
    }
  }

  get session(): GameSession | undefined {
    return this.link?.session
  }

  get stage(): MatchExperienceStage {
    if (this.ended) return this.ended
    const { session } = this
    if (!this.link) return 'queued'
    if (session && (session.status === 'aborted' || session.start.phase === 'cancelled')) return 'aborted'
    if (session && (session.status !== 'waiting' || session.start.phase === 'started')) return 'playing'
    if (this.isRevealing || !session) return 'reveal'
    // What was counted down to has begun, whoever is there.
    if (session.start.phase === 'countdown') return this.isOverdue ? 'playing' : 'countdown'
    // Who was ready is in a game by now, or searches on: only news can tell.
    return this.isOverdue && !this.isReady ? 'aborted' : 'preparing'
  }

  /** When the server will have begun the game or given it up, by its own clock. */
  private get dueAt(): number | undefined {
    if (!this.link) return undefined
    if (!this.session) return this.foundAt + readyTime
    const { phase, startsAt, readyDeadline } = this.session.start
    if (phase === 'countdown') return startsAt?.getTime()
    return phase === 'preparing' ? readyDeadline?.getTime() : undefined
  }

  private expectNews(dueAt: number | undefined) {
    this.isOverdue = false
    if (dueAt === undefined || !this.link) this.overdue.clear()
    else this.overdue.set(dueAt + newsTime - this.link.serverNow(), this.stopExpecting)
  }

  private stopExpecting() {
    this.isOverdue = true
  }

  /** A friend still has to come. */
  get isWaitingForPlayers(): boolean {
    return this.session?.status === 'waiting' && this.session.start.phase === 'waitingForPlayers'
  }

  /** The player says by hand that the game may begin. */
  get mustSayReady(): boolean {
    const { start } = this.session ?? {}
    return this.stage === 'preparing' && start?.phase === 'preparing' && start.explicitReadyRequired
  }

  get isReady(): boolean {
    return this.session !== undefined && isReady(this.session.start.myReadyState)
  }

  toggleReady() {
    const { link, isReady } = this
    if (link && this.mustSayReady) return this.answering.run(() => link.setReady(!isReady))
  }

  /** From 3 to 0; undefined before the start is fixed. */
  countdownSeconds(): number | undefined {
    if (this.stage === 'playing') return 0
    const startsAt = this.session?.start.startsAt
    if (this.stage !== 'countdown' || !startsAt || !this.link) return undefined
    return Math.min(3, Math.max(0, Math.ceil((startsAt.getTime() - this.link.serverNow()) / 1000)))
  }

  async open() {
    const isCurrent = this.openings.begin()
    const { ticket, roomId } = this.begun
    this.failure = undefined
    if (roomId) return this.enterRoom(roomId)
    try {
      const found = ticket ?? (await this.matchmaking.fetchMyMatchTicket())
      if (found) return isCurrent() && this.queue.follow(found)
      const session = await this.matchmaking.activeGameSession()
      if (!isCurrent()) return
      if (session) this.enterRoom(session.roomId)
      else this.finish('aborted')
    } catch (error) {
      if (isCurrent()) this.fail(error)
    }
  }

  private fail(error: unknown) {
    this.failure = explainRoomFailure(error)
  }

  private endSearch(end: TicketEnd) {
    if (typeof end === 'object') return this.enterRoom(end.roomId)
    if (end !== 'lost') return this.finish(end === 'cancelled' ? 'cancelled' : 'aborted')
    // The match may have been made while nobody listened.
    this.begun = {}
    void this.open()
  }

  private finish(end: 'cancelled' | 'aborted') {
    this.ended = end
  }

  private enterRoom(roomId: string) {
    if (this.link) return
    this.isRevealing = true
    this.revealTimer = setTimeout(this.endReveal, revealTime)
    this.roomId = roomId
    this.link = this.openLink(roomId)
    this.foundAt = this.link.serverNow()
    this.leaveRoom = this.link.start()
  }

  /** The server keeps the place in the queue of who was there. */
  private async searchOn(isAborted: boolean) {
    if (!isAborted) return
    const isCurrent = this.openings.begin()
    try {
      const ticket = await this.matchmaking.fetchMyMatchTicket()
      if (!isCurrent() || !ticket) return
      // Somebody else may have been found at the same moment, and waits already.
      const isFound = ticket.status === 'matched' && ticket.roomId !== this.roomId
      if (ticket.status === 'queued' || isFound) this.resume(ticket)
    } catch (error) {
      if (!isOffline(error)) return
      await pause(askAgainAfter)
      if (isCurrent()) void this.searchOn(true)
    }
  }

  private resume(ticket: MatchTicket) {
    this.leaveRoom?.()
    this.leaveRoom = this.link = undefined
    this.hasWaitedInVain = true
    this.queue.follow(ticket)
  }

  private endReveal() {
    this.isRevealing = false
  }
}

export function newMatchExperience(get: Get, start: MatchStart, onPlaying: (roomId: string) => void): MatchExperience {
  const userId = get(sessionControllerProvider).viewer?.id ?? ''
  const lifecycle = get(lifecycleProvider)
  const around = roomSurroundings(get, start.opensItself)
  const openLink = (roomId: string) =>
    new RoomLink(new RoomService(roomId, get(roomLineProvider)(roomId)), userId, around)
  return new MatchExperience(start, get(matchmakingServiceProvider), openLink, onPlaying, lifecycle)
}
