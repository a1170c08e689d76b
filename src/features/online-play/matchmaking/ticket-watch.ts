import { makeAutoObservable, runInAction } from 'mobx'
import type { Lifecycle } from '#core/platform/lifecycle.ts'
import { Task } from '#core/task.ts'
import { hasRunOut, type MatchmakingService, type MatchTicket } from './match-service.ts'

/** How a search ended: in a room, or for a reason. A lost ticket is one that the server no longer knows. */
export type TicketEnd = { readonly roomId: string } | 'cancelled' | 'expired' | 'lost'

const tick = 2000

/** Follows a search for an opponent until it ends. */
export class TicketWatch {
  ticket: MatchTicket | undefined
  /** The last question got no answer; the search goes on. */
  isTroubled = false
  readonly cancelling = new Task()

  private lastAsked = 0
  private isAsking = false
  private stopListening: (() => void) | undefined
  private stopWaking: (() => void) | undefined
  private timer: ReturnType<typeof setInterval> | undefined

  constructor(
    private readonly matchmaking: MatchmakingService,
    private readonly lifecycle: Lifecycle,
    private readonly onEnd: (end: TicketEnd, ticket: MatchTicket) => void,
    /** Where the server's news arrive, asking is only a precaution, unless somebody reads how the search widens. */
    private readonly patience = 10_000,
  ) {
    makeAutoObservable<this, 'onEnd' | 'lifecycle'>(
      this,
      { onEnd: false, lifecycle: false },
      { autoBind: true, deep: false },
    )
  }

  /** Takes up a ticket; one that has led to a room already ends at once. */
  follow(ticket: MatchTicket) {
    this.stop()
    this.ticket = ticket
    // What happened before the news arrive here is asked for: the opponent may have been waiting already.
    this.lastAsked = 0
    this.stopListening = this.matchmaking.subscribeMatchEvents({
      next: ({ ticketId, outcome, roomId }) => {
        if (ticketId && ticketId !== this.ticket?.ticketId) return
        this.lastAsked = Date.now()
        if (outcome !== 'queued') this.settle(outcome, roomId)
      },
      error: this.beTroubled,
    })
    this.timer = setInterval(this.look, Math.min(tick, this.patience))
    this.stopWaking = this.lifecycle.listen((state) => state === 'resumed' && void this.ask())
    this.settle(ticket.status, ticket.roomId)
  }

  /** The player no longer waits here; the search itself goes on. */
  stop() {
    clearInterval(this.timer)
    this.stopListening?.()
    this.stopWaking?.()
    this.stopListening = this.stopWaking = undefined
    this.ticket = undefined
    this.isTroubled = false
    this.cancelling.leave()
  }

  cancel() {
    const { ticket } = this
    if (!ticket) return
    return this.cancelling.run(async () => {
      if (await this.matchmaking.cancelMatch(ticket.ticketId)) this.end('cancelled')
      else await this.ask()
      // A search that has just found somebody is no failure.
      if (this.ticket) throw new Error('The search goes on')
    })
  }

  private look() {
    const { ticket } = this
    if (!ticket || this.lifecycle.state !== 'resumed') return
    const mayMissNews = this.isTroubled || this.matchmaking.isDeaf || hasRunOut(ticket)
    if (mayMissNews || Date.now() - this.lastAsked >= this.patience) void this.ask()
  }

  private async ask() {
    const { ticket } = this
    if (!ticket || this.isAsking) return
    this.isAsking = true
    this.lastAsked = Date.now()
    try {
      const fresh = await this.matchmaking.fetchMyMatchTicket()
      if (this.ticket?.ticketId === ticket.ticketId) this.compare(fresh)
    } catch {
      if (this.ticket) this.beTroubled()
    } finally {
      this.isAsking = false
    }
  }

  private compare(fresh: MatchTicket | undefined) {
    this.isTroubled = false
    if (!fresh) return this.end('lost')
    this.ticket = fresh
    this.settle(fresh.status, fresh.roomId)
  }

  /** A match without its room is still on its way. */
  private settle(status: MatchTicket['status'], roomId: string | undefined) {
    if (status === 'cancelled' || status === 'expired') this.end(status)
    else if (status === 'matched' && roomId) this.end({ roomId })
  }

  private end(end: TicketEnd) {
    const { ticket } = this
    if (!ticket) return
    this.stop()
    this.onEnd(end, ticket)
  }

  private beTroubled() {
    runInAction(() => {
      this.isTroubled = true
    })
  }
}
