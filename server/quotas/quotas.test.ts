import { afterEach, expect, test, vi } from 'vitest'
import type { Client, Context } from '../context.ts'
import { ask, newPlayer } from '../testing/server.ts'
import { testServer } from '../testing/test-server.ts'
import { quotaOf, takeFromQuota } from './quotas.ts'

const server = testServer()
afterEach(() => void vi.useRealTimers())

/** Somebody who takes all that is left: how much that was, and until when there is no more. */
async function greedyPlayer() {
  const { id } = await newPlayer(server.home)
  let uses = 0
  return async (now: string, timeZone?: string) => {
    vi.setSystemTime(new Date(now))
    const context: Context = { region: server.home, client: { timeZone } as Client, caller: { kind: 'player', id } }
    const take = () => takeFromQuota(context, 'PROBLEM_AI_SOLVE', `use ${uses++}`)
    const taken = (await Promise.all(Array.from({ length: 8 }, take))).filter(Boolean).length
    const { used, remaining, resetsAt } = await quotaOf(context, 'PROBLEM_AI_SOLVE')
    expect([used, remaining]).toEqual([5, 0])
    return [taken, resetsAt.toISOString().slice(0, 16)]
  }
}

test.each([
  [
    'at home, at midnight there',
    [
      ['2027-03-02T01:00:00Z', 'America/New_York', 5, '2027-03-02T05:00'],
      ['2027-03-02T04:59:00Z', 'America/New_York', 0, '2027-03-02T05:00'],
      ['2027-03-02T05:00:00Z', 'America/New_York', 5, '2027-03-03T05:00'],
      ['2027-03-02T16:00:00Z', 'America/New_York', 0, '2027-03-03T05:00'],
    ],
  ],
  [
    'after a flight to the west, at the midnight that comes there',
    [
      ['2027-03-02T10:00:00Z', 'Asia/Tokyo', 5, '2027-03-02T15:00'],
      ['2027-03-02T20:00:00Z', 'America/Los_Angeles', 0, '2027-03-03T08:00'],
      ['2027-03-03T08:00:00Z', 'America/Los_Angeles', 5, '2027-03-04T08:00'],
    ],
  ],
  [
    'after a flight to the east, on the day that has begun there',
    [
      ['2027-03-02T07:00:00Z', 'America/Los_Angeles', 5, '2027-03-02T08:00'],
      ['2027-03-02T08:10:00Z', 'America/Los_Angeles', 5, '2027-03-03T08:00'],
      ['2027-03-02T21:00:00Z', 'Pacific/Auckland', 5, '2027-03-03T11:00'],
    ],
  ],
  [
    'no more often than three times a day, wherever a device says that it is',
    [
      ['2027-03-02T10:00:00Z', 'Asia/Tokyo', 5, '2027-03-02T15:00'],
      ['2027-03-02T11:00:00Z', 'Pacific/Auckland', 5, '2027-03-03T11:00'],
      ['2027-03-02T12:00:00Z', 'Asia/Kamchatka', 5, '2027-03-03T12:00'],
      ['2027-03-02T13:00:00Z', 'Pacific/Guadalcanal', 0, '2027-03-03T13:00'],
    ],
  ],
] as const)('what is counted by the day begins anew %s', async (_, days) => {
  vi.useFakeTimers({ toFake: ['Date'] })
  const takeAll = await greedyPlayer()
  for (const [now, timeZone, taken, resetsAt] of days) expect(await takeAll(now, timeZone)).toEqual([taken, resetsAt])
})

test('players are told what they may use', async () => {
  const membership = 'query membership { membership { tier quotas { resourceCode mode limit used window } } }'
  const { data } = await ask(server.home, membership, {}, await newPlayer(server.home))
  expect(data.tier).toBe('FREE')
  const photos = { resourceCode: 'PHOTO_BOARD_SCORING', mode: 'LIMITED', limit: 1, used: 0, window: null }
  expect(data.quotas).toContainEqual(photos)
})
