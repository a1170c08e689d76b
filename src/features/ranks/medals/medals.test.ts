import { observable, runInAction } from 'mobx'
import { expect, test } from 'vitest'
import { testBackend } from '#core/net/test-backend.ts'
import { Medals } from './medals.ts'

const medals = Array.from({ length: 38 }, (_, id) => ({
  id: `${id}`,
  category: 'LOGIN',
  order: id,
  assetKey: 'medal',
  target: 7,
  current: 1,
  state: 'IN_PROGRESS',
}))
const snapshot = {
  catalogVersion: 'medals-v1',
  progressVersion: '1',
  loginStatisticsSince: '2027-01-01T00:00:00Z',
  earnedCount: 0,
  totalCount: medals.length,
  medals,
}

const resumed = { state: 'resumed', listen: () => () => {} } as const

test('a day on which the player was here counts, though the medals are being asked for already', async () => {
  const { api, sent, preferences } = testBackend(({ operationName }) => ({ data: { [operationName]: snapshot } }))
  const day = { value: { date: '2027-01-02', nextResetAt: new Date() } }
  const mine = new Medals(api, { viewer: { id: 'anna' } as never }, preferences, day, resumed)
  void mine.refresh()
  await mine.recordActiveDayIfNeeded()
  await mine.recordActiveDayIfNeeded()
  const days = sent.filter(({ operationName }) => operationName === 'recordMedalActiveDay')
  expect([days.length, mine.snapshot?.totalCount]).toEqual([1, 38])
})

test('whoever signs out leaves no medals behind, though nobody knows yet which day it is', async () => {
  const { api, preferences } = testBackend(({ operationName }) => ({ data: { [operationName]: snapshot } }))
  const session = observable({ viewer: { id: 'anna' } as never })
  const mine = new Medals(api, session, preferences, { value: undefined }, resumed)
  const stop = mine.start()
  await mine.refresh()
  expect(mine.snapshot).toBeDefined()
  runInAction(() => {
    session.viewer = undefined as never
  })
  expect(mine.snapshot).toBeUndefined()
  stop()
})
