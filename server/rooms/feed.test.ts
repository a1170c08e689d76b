import { expect, test } from 'vitest'
import type { Region } from '../region.ts'
import { RoomFeed } from './feed.ts'
import type { RoomEvent } from './game/event.ts'
import type { Room } from './game/room.ts'

const event = (sequence: number) => ({ sequence }) as RoomEvent

test('notices that arrive while the log is read are not lost, and events come once and in order', async () => {
  const log = [1, 2].map(event)
  let hear = (_notice: { sequence: number }) => {}
  let answer = () => {}
  const region = {
    events: {
      hear(_topic: string, heard: typeof hear) {
        hear = heard
        return () => {}
      },
    },
  }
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
  const feed = new RoomFeed(region as unknown as Region, rooms, 'room', 1)
  const next = async () => (await feed.next()).value?.[0].sequence
  const second = next()
  // Two more happen while the first reading is on its way, one of them in another process.
  log.push(event(3), event(4))
  for (const sequence of [3, 4]) hear({ sequence })
  answer()
  expect(await second).toBe(2)
  answer()
  expect(await next()).toBe(3)
  expect(await next()).toBe(4)
  hear({ sequence: 4 })
  const last = feed.next()
  await feed.return()
  expect(await last).toEqual({ done: true, value: undefined })
})
