import type { RoomEvent } from '../session/room-event.ts'

/** How long a missing event is waited for, in milliseconds. */
const patience = 200

export interface EventReader {
  apply(event: RoomEvent): void
  /** Events are missing and don't come by themselves. */
  miss(): void
}

/** Hands a room's events on in the order of their numbers, whatever order they arrive in. */
export class EventOrder {
  /** The last number that the room has taken in; 0 before any. */
  last = 0

  private readonly early = new Map<number, RoomEvent>()
  private timer: ReturnType<typeof setTimeout> | undefined

  constructor(private readonly reader: EventReader) {}

  receive(event: RoomEvent): void {
    const { sequence, snapshot } = event
    const isNext = sequence === 0 || this.last === 0 || sequence === this.last + 1
    if (isNext || (snapshot && sequence >= this.last)) this.take(event)
    else if (sequence > this.last) this.early.set(sequence, event)
    this.takeEarly()
  }

  /** A picture of the whole room holds all events up to its number. */
  raise(sequence: number): void {
    this.last = Math.max(this.last, sequence)
    this.takeEarly()
  }

  stop(): void {
    clearTimeout(this.timer)
    this.timer = undefined
    this.early.clear()
  }

  private take(event: RoomEvent): void {
    this.last = Math.max(this.last, event.sequence)
    this.reader.apply(event)
  }

  private takeEarly(): void {
    for (let next = this.early.get(this.last + 1); next; next = this.early.get(this.last + 1)) this.take(next)
    for (const sequence of this.early.keys()) if (sequence <= this.last) this.early.delete(sequence)
    if (this.early.size === 0) this.stop()
    else this.timer ??= setTimeout(this.giveUp, patience)
  }

  private readonly giveUp = () => {
    this.stop()
    this.reader.miss()
  }
}
