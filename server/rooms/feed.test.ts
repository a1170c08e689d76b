import { expect, test } from 'vitest'
import type { Region } from '../region.ts'
import { asker } from '../turns.ts'
import { RoomFeed } from './feed.ts'
import type { RoomEvent } from './game/event.ts'
import type { Room } from './game/room.ts'

const event = (sequence: number) => ({ sequence }) as RoomEvent

/** A region in which nothing happens but what is said here. */
function quietRegion() {
  let hear = (_notice: { sequence: number }) => {}
  const events = {
    hear(_topic: string, heard: typeof hear) {
      hear = heard
      return () => {}
    },
  }
  return { region: { events } as unknown as Region, say: (sequence: number) => hear({ sequence }) }
}

test('notices that arrive while the log is read are not lost, and events come once and in order', async () => {
  const log = [1, 2].map(event)
  let answer = () => {}
  const { region, say } = quietRegion()
  const rooms = {
    async eventsAfter(_id: string, after: number) {
      const found = log.filter(({ sequence }) => sequence > after)
      await new Promise<void>((resolve) => {
        answer = resolve
      })
      return found
    },
    get: async () => ({ sequence: log.length }) as Room,
  }
  const feed = new RoomFeed(region, rooms, 'room', 1)
  const next = async () => (await feed.next()).value?.[0].sequence
  const second = next()
  // Two more happen while the first reading is on its way, one of them in another process.
  log.push(event(3), event(4))
  for (const sequence of [3, 4]) say(sequence)
  answer()
  expect(await second).toBe(2)
  answer()
  expect(await next()).toBe(3)
  expect(await next()).toBe(4)
  say(4)
  const last = feed.next()
  await feed.return()
  expect(await last).toEqual({ done: true, value: undefined })
})

test('what has happened is read in the turn of whoever follows the room, and not before everybody', async () => {
  const { region, say } = quietRegion()
  const readFor: unknown[] = []
  const rooms = {
    async eventsAfter(_id: string, after: number) {
      readFor.push(asker.getStore())
      return [event(after + 1)]
    },
    get: async () => ({ sequence: 0 }) as Room,
  }
  const feed = asker.run(['ann'], () => new RoomFeed(region, rooms, 'room', 0))
  await feed.next()
  say(2)
  await feed.next()
  expect(readFor).toEqual([['ann'], ['ann']])
})
