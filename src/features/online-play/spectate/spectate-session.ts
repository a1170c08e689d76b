import { makeAutoObservable, runInAction } from 'mobx'
import { Alarm } from '#core/alarm.ts'
import { estimateTerritory } from '#core/go/territory.ts'
import type { Sayable } from '#core/l10n/say.ts'
import { explain, isOffline } from '#core/net/explain.ts'
import type { GraphqlWsStatus } from '#core/net/realtime.ts'
import { EventOrder } from '#features/online-room/controller/event-order.ts'
import { type GameMove, type GameSession, isOver } from '#features/online-room/session/game-session.ts'
import { applyRoomEvent, type RoomEvent } from '#features/online-room/session/room-event.ts'
import { PositionCache } from '#features/online-room/session/shown-position.ts'
import type { SpectateLoad, SpectateService, SpectateTicket } from './spectate-service.ts'

const refusals: Readonly<Record<string, Sayable>> = {
  SPECTATE_FORBIDDEN: 'thisSpectatorLinkIsInvalidOr',
  ROOM_NOT_FOUND: 'thisGameDoesNotExistOr',
  WATCH_DISABLED: 'spectatingIsDisabledForThisGame',
}

/** A connection can go silent without being closed: who watches is not to take that for a long thought. */
const checkPause = 5000

/** Between two tries, so that many who lost the line together don't come back together. */
const retryPause = () => 1600 + 800 * Math.random()

/** A game of two others, followed to its end. */
export class SpectateSession {
  session: GameSession | undefined
  delayMs = 0
  connection: GraphqlWsStatus = 'connecting'
  /** Why there is nothing to see, or nothing new. */
  trouble: Sayable | undefined
  /** So many moves are shown; undefined follows the game. */
  reviewIndex: number | undefined
  showMoveNumbers = false

  private readonly history = new PositionCache()
  private readonly order: EventOrder
  private readonly retry = new Alarm()
  private isHere = () => false
  private leaveChannel: (() => void) | undefined

  constructor(
    private readonly service: Pick<SpectateService, 'load' | 'follow' | 'socket'>,
    private readonly ticket: SpectateTicket,
  ) {
    this.order = new EventOrder({ apply: (event) => this.apply(event), miss: () => this.follow() })
    makeAutoObservable<this, 'history' | 'order' | 'retry' | 'isHere' | 'service'>(
      this,
      { history: false, order: false, retry: false, isHere: false, service: false },
      { autoBind: true, deep: false },
    )
  }

  start(): () => void {
    let here = true
    this.isHere = () => here
    const stop = this.service.socket.statusChanges.listen((status) =>
      runInAction(() => {
        this.connection = status
        // The line asks for what was missed by itself as soon as it is back; until then the game is looked at.
        if (status !== 'open' && this.session) this.retry.set(retryPause(), this.load)
      }),
    )
    const checks = setInterval(() => this.service.socket.check(), checkPause)
    void this.load()
    return () => {
      here = false
      clearInterval(checks)
      stop()
      this.leaveChannel?.()
      this.order.stop()
      this.retry.clear()
    }
  }

  private async load() {
    const { isHere } = this
    try {
      const load = await this.service.load(this.ticket)
      if (isHere()) this.take(load)
    } catch (error) {
      if (isHere()) this.fail(error)
    }
  }

  private take({ delayMs, session }: SpectateLoad) {
    // What the channel has told meanwhile is newer.
    if (!this.session || session.lastEventSequence >= this.order.last) this.session = session
    this.delayMs = delayMs
    this.trouble = undefined
    this.order.raise(session.lastEventSequence)
    this.clampReview()
    if (isOver(this.session)) return this.leaveChannel?.()
    if (!this.leaveChannel) this.follow()
    else if (this.service.socket.status !== 'open') this.retry.set(retryPause(), this.load)
  }

  private fail(error: unknown) {
    this.trouble = explain(error, refusals, 'unableToLoadTheGameTry')
    // The server has spoken; a line that is gone comes back.
    if (isOffline(error) || this.session) this.retry.set(retryPause(), this.load)
    else this.connection = 'closed'
  }

  /** Listens from the last event on. */
  private follow() {
    this.leaveChannel?.()
    this.leaveChannel = this.service.follow(this.ticket, () => this.order.last, {
      next: (event) => this.order.receive(event),
      // The server has let go of the game, as when it ends a process: somebody else has it.
      complete: () => this.retry.set(retryPause(), this.follow),
    })
    if (this.service.socket.status === 'open') this.connection = 'open'
  }

  private apply(event: RoomEvent) {
    if (!this.session) return void this.load()
    const next = applyRoomEvent(this.session, event)
    this.session = next
    this.trouble = undefined
    this.clampReview()
    if (isOver(next)) this.leaveChannel?.()
    // Some are missing that no event will bring.
    if (event.state && next.moves.length !== event.state.moveCount) void this.load()
  }

  private clampReview() {
    if (this.reviewIndex !== undefined && this.reviewIndex >= this.moveCount) this.reviewIndex = undefined
  }

  get moveCount(): number {
    return this.session?.moves.length ?? 0
  }

  get shownMoves(): readonly GameMove[] {
    return this.session?.moves.slice(0, this.reviewIndex) ?? []
  }

  get stones() {
    const { session, reviewIndex } = this
    if (!session) return []
    return reviewIndex === undefined ? session.stones : this.history.stonesAfter(reviewIndex, session)
  }

  /** As the players have marked them; who looks back sees them alive. */
  get deadStones() {
    return (this.reviewIndex === undefined && this.session?.score?.deadStones) || []
  }

  get territory() {
    const { session, stones, deadStones, reviewIndex } = this
    if (!session?.score || reviewIndex !== undefined) return []
    return estimateTerritory(session.boardSize, stones, { dead: deadStones })
  }

  stepBack() {
    this.reviewIndex = Math.max((this.reviewIndex ?? this.moveCount) - 1, 0)
  }

  stepForward() {
    if (this.reviewIndex === undefined) return
    this.reviewIndex++
    this.clampReview()
  }

  backToLive() {
    this.reviewIndex = undefined
  }

  toggleMoveNumbers() {
    this.showMoveNumbers = !this.showMoveNumbers
  }
}
