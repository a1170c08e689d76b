import type { Region } from '../../region.ts'
import { roomsOf } from '../all.ts'
import type { RoomEvent } from '../game/event.ts'
import { isOver, type Room } from '../game/room.ts'
import { currentClock, iso, moveOf, seatsOf, sessionOf, stateOf } from '../game/wire.ts'
import { steadyNow } from '../steady-now.ts'
import { roomTopic } from '../store.ts'

type State = ReturnType<typeof stateOf>
type WireMove = ReturnType<typeof moveOf>

/** What happened, without what is between the two players. */
interface PublicEvent {
  readonly sequence: number
  readonly type: string
  readonly gameVersion: number
  readonly occurredAt: string
  readonly state?: State
  readonly move?: WireMove
  /** One of the players has gone, or come back: the whole game tells it. */
  readonly changesSeats?: boolean
}

/** An event for a watcher; its clock is brought up to date when it is told. */
export interface LateEvent {
  told(): object
}

/** Who missed more gets the whole game instead. */
const mostReplayed = 60
/** So many watchers hear of a move before others get their turn: those who play must not wait. */
const wokenAtOnce = 10
/** A game that nobody watches any more is forgotten. */
const idleMs = 30_000

/** A game as it stood some seconds ago: read once, for all who watch it here. */
export class LateGame {
  private readonly watchers = new Set<Watcher>()
  private readonly timers = new Set<NodeJS.Timeout>()
  private readonly stopHearing: () => void
  private readonly stopMissing: () => void
  private idleTimer?: NodeJS.Timeout
  private readonly events: PublicEvent[] = []
  private moves: readonly WireMove[] = []
  /** The newest state that may be seen. */
  private state: State
  /** Players who are offline, as far as that may be seen. */
  private away = ''
  private isWaking = false
  private wakeAgain = false
  private reading: Promise<void> = Promise.resolve()

  private constructor(
    private readonly region: Region,
    private room: Room,
    private readonly forget: () => void,
  ) {
    this.state = stateOf(room)
    this.stopHearing = region.events.hear(roomTopic(room.id), ({ sequence }) => this.lookLater(Number(sequence)))
    this.stopMissing = region.events.onMissed(() => this.catchUp().catch(() => this.close()))
    this.waitForWatchers()
  }

  static async open(region: Region, roomId: string, forget: () => void): Promise<LateGame> {
    const rooms = roomsOf(region)
    const room = await rooms.get(roomId)
    const game = new LateGame(region, room, forget)
    try {
      const events = await rooms.eventsAfter(roomId, 0)
      if (!events?.length) game.showWhole()
      else game.begin(events)
      return game
    } catch (error) {
      game.close()
      throw error
    }
  }

  private get delayMs(): number {
    return this.region.settings.watchDelayMs
  }

  /** The moment that watchers see now. */
  private lateNow(): number {
    return steadyNow(this.region) - this.delayMs
  }

  get sequence(): number {
    return this.events.at(-1)?.sequence ?? 0
  }

  /** Its log is gone: the game ended long ago. */
  private showWhole(): void {
    const { room } = this
    this.moves = room.moves.map((move, index) => moveOf(move, index + 1))
    const { sequence, gameVersion } = room
    this.events.push({
      sequence,
      gameVersion,
      type: 'SNAPSHOT',
      occurredAt: iso(steadyNow(this.region)),
      state: this.state,
    })
  }

  private begin(events: readonly RoomEvent[]): void {
    const due = this.lateNow()
    const fresh = events.findIndex(({ occurredAt }, index) => index > 0 && Date.parse(occurredAt) > due)
    const seen = fresh < 0 ? events : events.slice(0, fresh)
    this.take(seen)
    for (const { sequence, occurredAt } of events.slice(seen.length)) {
      this.lookLater(sequence, Date.parse(occurredAt) - due)
    }
  }

  /** What happened while nothing was heard is as old as this moment, or older. */
  private async catchUp(): Promise<void> {
    const { sequence } = await roomsOf(this.region).get(this.room.id)
    this.lookLater(sequence)
  }

  /** What has just happened is seen once it is old enough, by this clock: another process has another one. */
  private lookLater(sequence: number, waitMs = this.delayMs): void {
    const timer = setTimeout(() => {
      this.timers.delete(timer)
      this.reading = this.reading.then(() => this.read(sequence)).catch(() => this.close())
    }, waitMs)
    this.timers.add(timer)
  }

  private async read(upTo: number): Promise<void> {
    if (upTo <= this.sequence) return
    const rooms = roomsOf(this.region)
    const events = await rooms.eventsAfter(this.room.id, this.sequence, upTo)
    const seen = (events ?? []).filter(({ sequence }) => sequence <= upTo)
    // The log doesn't tell that a player has left for good, and their name with them.
    const isUntold = seen.at(-1)?.sequence !== upTo
    if (isUntold || seen.some(({ type }) => type === 'PLAYER_JOINED' || type === 'GAME_STARTED')) {
      this.room = await rooms.get(this.room.id)
    }
    this.take(seen)
    void this.wake()
  }

  private take(events: readonly RoomEvent[]): void {
    for (const { sequence, type, gameVersion, occurredAt, state, move, presence } of events) {
      const isAway = ({ connectionState }: { connectionState: string }) => connectionState !== 'ONLINE'
      const away = presence ? `${presence.players.filter(isAway).map(({ userId }) => userId)}` : this.away
      const changesSeats = away !== this.away
      this.away = away
      // That one asked the other for something is theirs.
      this.events.push({ sequence, gameVersion, occurredAt, state, move, changesSeats, type: state ? type : 'NOTHING' })
      if (!state) continue
      this.state = state
      this.moves = move ? [...this.moves.slice(0, move.moveNo - 1), move] : this.moves.slice(0, state.moveNo)
    }
  }

  /** Tells all watchers, some at a time. */
  private async wake(): Promise<void> {
    this.wakeAgain = true
    if (this.isWaking) return
    this.isWaking = true
    while (this.wakeAgain) {
      this.wakeAgain = false
      let woken = 0
      for (const watcher of this.watchers) {
        watcher.wake()
        if (++woken % wokenAtOnce === 0) await new Promise((others) => setImmediate(others))
      }
    }
    this.isWaking = false
  }

  /** The game for somebody who comes, or who missed too much. */
  picture() {
    this.waitForWatchers()
    const { room, state, moves, delayMs } = this
    const now = this.lateNow()
    const hasEnded = isOver({ ...room, status: state.phase })
    const { gameVersion } = this.events.findLast((event) => event.state) ?? room
    return {
      delayMs,
      moves,
      session: {
        ...sessionOf(room, '', now),
        ...state,
        status: state.phase,
        nextToPlay: state.toPlay,
        gameVersion,
        presenceVersion: 0,
        stateVersion: gameVersion,
        lastEventSequence: this.sequence,
        finishedAt: hasEnded ? iso(room.end?.at ?? now) : undefined,
        ratingSettlements: [],
        positionEstimate: undefined,
        spectatorDelayMs: delayMs,
        seats: this.seats(),
        position: { ...state, stones: [] },
        clock: currentClock(state.clock, now),
        moves,
        researchCapability: undefined,
        finalization: undefined,
      },
    }
  }

  private seats() {
    return seatsOf(this.room).map(({ userId, seatColor, displayName, avatarUrl, goRank, homeRegionId }) => ({
      userId,
      seatColor,
      displayName,
      avatarUrl,
      goRank,
      homeRegionId,
      connectionState: this.away.includes(userId) ? 'OFFLINE_GRACE' : 'ONLINE',
    }))
  }

  /** The next thing that somebody has not seen yet. */
  next(after: number): (LateEvent & { readonly sequence: number }) | undefined {
    if (after >= this.sequence) return undefined
    const first = this.events[0]!.sequence
    const event = this.events[after + 1 - first]
    if (!event || event.changesSeats || this.sequence - after > mostReplayed) {
      return { sequence: this.sequence, told: () => this.snapshot() }
    }
    return { sequence: event.sequence, told: () => this.tell(event) }
  }

  private tell(event: PublicEvent) {
    const now = this.lateNow()
    const state = event.state && { ...event.state, clock: currentClock(event.state.clock, now) }
    return { ...event, roomId: this.room.id, presenceVersion: 0, serverTime: iso(now), state }
  }

  private snapshot() {
    const { session, moves, delayMs } = this.picture()
    const { gameVersion } = session
    return {
      ...this.tell({
        sequence: this.sequence,
        type: 'SNAPSHOT',
        gameVersion,
        occurredAt: iso(this.lateNow()),
        state: this.state,
      }),
      snapshot: {
        ...session,
        sessionId: session.id,
        spectatorDelayMs: delayMs,
        moves,
        initialStones: session.setup.initialStones,
      },
    }
  }

  follow(after: number): AsyncIterableIterator<[LateEvent]> {
    const watcher = new Watcher(this, after, () => {
      this.watchers.delete(watcher)
      this.waitForWatchers()
    })
    this.watchers.add(watcher)
    return watcher
  }

  private waitForWatchers(): void {
    clearTimeout(this.idleTimer)
    this.idleTimer = setTimeout(() => {
      if (this.watchers.size === 0) this.close()
    }, idleMs)
    this.idleTimer.unref()
  }

  private close(): void {
    clearTimeout(this.idleTimer)
    for (const timer of this.timers) clearTimeout(timer)
    this.stopHearing()
    this.stopMissing()
    this.forget()
    for (const watcher of this.watchers) void watcher.return()
  }
}

/** One who watches: all read the same log, each from their own place on. */
class Watcher implements AsyncIterableIterator<[LateEvent]> {
  private waiting?: (result: IteratorResult<[LateEvent]>) => void
  private hasLeft = false

  constructor(
    private readonly game: LateGame,
    private after: number,
    private readonly leave: () => void,
  ) {}

  [Symbol.asyncIterator]() {
    return this
  }

  next(): Promise<IteratorResult<[LateEvent]>> {
    return new Promise((resolve) => {
      this.waiting = resolve
      if (this.hasLeft) resolve({ done: true, value: undefined })
      else this.wake()
    })
  }

  wake(): void {
    const event = this.waiting && this.game.next(this.after)
    if (!event) return
    this.after = event.sequence
    const { waiting } = this
    this.waiting = undefined
    waiting?.({ done: false, value: [event] })
  }

  return(): Promise<IteratorResult<[LateEvent]>> {
    if (!this.hasLeft) {
      this.hasLeft = true
      this.leave()
      this.waiting?.({ done: true, value: undefined })
    }
    return Promise.resolve({ done: true, value: undefined })
  }
}
