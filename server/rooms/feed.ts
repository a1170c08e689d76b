import { AsyncResource } from 'node:async_hooks'
import type { Notice } from '../events.ts'
import type { Region } from '../region.ts'
import { type RoomEvent, snapshotOf } from './game/event.ts'
import { currentClock, iso } from './game/wire.ts'
import { steadyNow } from './steady-now.ts'
import { type Rooms, roomTopic } from './store.ts'

/** Whoever missed more gets the whole room instead. */
const mostReplayed = 60

/** A room's events after a number: first those that were missed, then each new one. */
export class RoomFeed implements AsyncIterableIterator<[RoomEvent]> {
  private readonly ready: RoomEvent[] = []
  private readonly stopHearing: () => void
  private waiting?: (result: IteratorResult<[RoomEvent]>) => void
  private isReading = false
  private again = false
  /** The newest event that was heard of; nothing before the first reading. */
  private newest?: number
  private hasEnded = false

  constructor(
    private readonly region: Region,
    private readonly rooms: Pick<Rooms, 'eventsAfter' | 'get'>,
    private readonly roomId: string,
    private after: number,
  ) {
    // What is read because of a notice is read for this one who follows the room, and not for the server itself.
    const heard = AsyncResource.bind(({ sequence }: Notice) => this.hear(Number(sequence)))
    this.stopHearing = region.events.hear(roomTopic(roomId), heard)
    void this.read()
  }

  [Symbol.asyncIterator]() {
    return this
  }

  next(): Promise<IteratorResult<[RoomEvent]>> {
    const event = this.ready.shift()
    if (event) return Promise.resolve({ done: false, value: [event] })
    if (this.hasEnded) return Promise.resolve({ done: true, value: undefined })
    return new Promise((resolve) => {
      this.waiting = resolve
    })
  }

  return(): Promise<IteratorResult<[RoomEvent]>> {
    this.hasEnded = true
    this.stopHearing()
    this.waiting?.({ done: true, value: undefined })
    return Promise.resolve({ done: true, value: undefined })
  }

  private hear(sequence: number): void {
    if (sequence <= this.after) return
    this.newest = Math.max(this.newest ?? 0, sequence)
    void this.read()
  }

  private async read(): Promise<void> {
    this.again = true
    if (this.isReading) return
    this.isReading = true
    try {
      while (this.again && !this.hasEnded) {
        this.again = false
        for (const event of await this.missed()) this.deliver(event)
      }
    } catch {
      // The app notices by its heartbeat that it lags behind, and asks again.
      await this.return()
    } finally {
      this.isReading = false
    }
  }

  private async missed(): Promise<readonly RoomEvent[]> {
    const events = await this.rooms.eventsAfter(this.roomId, this.after, this.newest, mostReplayed)
    if (events?.length) return events
    const room = await this.rooms.get(this.roomId)
    return room.sequence > this.after ? [snapshotOf(room, steadyNow(this.region))] : []
  }

  private deliver(event: RoomEvent): void {
    this.after = event.sequence
    if (!this.waiting) {
      this.ready.push(event)
      return
    }
    const { waiting } = this
    this.waiting = undefined
    waiting({ done: false, value: [event] })
  }
}

/** An event as it is told now: whoever gets it counts its clock on from this moment. */
export function toldNow(region: Region, event: RoomEvent) {
  const now = steadyNow(region)
  const { state } = event
  return { ...event, state: state && { ...state, clock: currentClock(state.clock, now) }, serverTime: iso(now) }
}
