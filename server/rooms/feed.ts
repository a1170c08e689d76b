import type { Region } from '../region.ts'
import { type RoomEvent, snapshotOf } from './game/event.ts'
import { currentClock, iso } from './game/wire.ts'
import { type Rooms, roomTopic } from './store.ts'

/** Whoever missed more gets the whole room instead. */
const mostReplayed = 60

/** A room's events after a number: first those that were missed, then each new one. */
export class RoomFeed implements AsyncIterableIterator<[RoomEvent]> {
  private readonly ready: RoomEvent[] = []
  private readonly stopHearing: () => void
  private waiting?: (result: IteratorResult<[RoomEvent]>) => void
  private reading = false
  private newest = 0
  private hasEnded = false

  constructor(
    region: Region,
    private readonly rooms: Rooms,
    private readonly roomId: string,
    private after: number,
  ) {
    this.stopHearing = region.events.hear(roomTopic(roomId), ({ sequence }) => this.read(Number(sequence)))
    this.read(after + 1)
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

  private async read(sequence: number): Promise<void> {
    this.newest = Math.max(this.newest, sequence)
    if (this.reading) return
    this.reading = true
    try {
      while (this.newest > this.after && !this.hasEnded) {
        const wanted = this.newest
        for (const event of await this.missed()) this.deliver(event)
        // A number that does not exist yet comes with its own notice.
        if (this.after < wanted) this.newest = this.after
      }
    } catch {
      // The app notices by its heartbeat that it lags behind, and asks again.
      await this.return()
    } finally {
      this.reading = false
    }
  }

  private async missed(): Promise<readonly RoomEvent[]> {
    const events = await this.rooms.eventsAfter(this.roomId, this.after)
    if (events && events.length > 0 && events.length <= mostReplayed) return events
    const room = await this.rooms.get(this.roomId)
    return room.sequence > this.after ? [snapshotOf(room, Date.now())] : []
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
export function toldNow(event: RoomEvent) {
  const now = Date.now()
  const { state } = event
  return { ...event, state: state && { ...state, clock: currentClock(state.clock, now) }, serverTime: iso(now) }
}
