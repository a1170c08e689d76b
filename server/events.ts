import { EventEmitter, on } from 'node:events'
import type { Database } from './database/database.ts'

/** A small notice: ids and names only, since a payload of the database holds less than 8,000 bytes. */
export type Notice = Readonly<Record<string, unknown>>

const missed = Symbol('missed')

/** Live events of one region, heard by all of its processes. */
export class Events {
  private readonly feed = new EventEmitter().setMaxListeners(0)

  private constructor(private readonly database: Database) {}

  static async open(database: Database): Promise<Events> {
    const events = new Events(database)
    await database.listen('events', {
      heard(payload) {
        const { topic, notice } = JSON.parse(payload) as { topic: string; notice: Notice }
        events.feed.emit(topic, notice)
      },
      missed: () => events.feed.emit(missed),
    })
    return events
  }

  /** The channel and the text of a notice, for a statement that changes something and tells of it at once. */
  parcel(topic: string, notice: Notice): readonly [channel: string, payload: string] {
    return [`${this.database.schema}_events`, JSON.stringify({ topic, notice })]
  }

  /** Tells all followers of the topic, once the transaction around it is committed. */
  send(topic: string, notice: Notice): Promise<void> {
    return this.database.notify('events', JSON.stringify({ topic, notice }))
  }

  /** What a subscription follows. Not an async generator: one that waits can't be stopped, and its listener would stay. */
  follow(topic: string): AsyncIterable<[Notice]> {
    return on(this.feed, topic) as AsyncIterable<[Notice]>
  }

  /** Calls back when notices may have been missed: what somebody keeps by them has to be read anew. */
  onMissed(again: () => void): () => void {
    this.feed.on(missed, again)
    return () => this.feed.off(missed, again)
  }

  /** Calls back for every notice until the returned function is called. */
  hear(topic: string, heard: (notice: Notice) => void): () => void {
    this.feed.on(topic, heard)
    return () => this.feed.off(topic, heard)
  }
}
