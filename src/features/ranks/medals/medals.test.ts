import { observable, runInAction } from 'mobx'
import { expect, test, vi } from 'vitest'
import { testBackend } from '#core/net/test-backend.ts'
import { Medals } from './medals.ts'

const medals = Array.from({ length: 38 }, (_, id) => ({
  id: `${id}`,
  category: 'LOGIN',
  order: id,
  nameKey: `medal.${id}.name`,
  descriptionKey: `medal.${id}.description`,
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

const features = async () => ({ goldWallet: true, streakFreeze: true, boardThemeShop: true })
const resumed = { state: 'resumed', listen: () => () => {} } as const

test('a day on which the player was here counts, though the medals are being asked for already', async () => {
  const { api, sent, preferences } = testBackend(({ operationName }) => ({ data: { [operationName]: snapshot } }))
  const day = { value: { date: '2027-01-02', nextResetAt: new Date() } }
  const mine = new Medals(api, { viewer: { id: 'anna' } as never }, preferences, day, resumed, features)
  void mine.refresh()
  await mine.recordActiveDayIfNeeded()
  await mine.recordActiveDayIfNeeded()
  const days = sent.filter(({ operationName }) => operationName === 'recordMedalActiveDay')
  expect([days.length, mine.snapshot?.totalCount]).toEqual([1, 38])
})

test('whoever signs out leaves no medals behind, though nobody knows yet which day it is', async () => {
  const { api, preferences } = testBackend(({ operationName }) => ({ data: { [operationName]: snapshot } }))
  const session = observable({ viewer: { id: 'anna' } as never })
  const mine = new Medals(api, session, preferences, { value: undefined }, resumed, features)
  const stop = mine.start()
  await mine.refresh()
  expect(mine.snapshot).toBeDefined()
  runInAction(() => {
    session.viewer = undefined as never
  })
  expect(mine.snapshot).toBeUndefined()
  stop()
})

test('medals for learning are asked for only where coins are known', async () => {
  const { api, sent, preferences } = testBackend(({ operationName }) => ({ data: { [operationName]: snapshot } }))
  const atFirst = vi.fn(features).mockRejectedValueOnce(new Error('Unknown'))
  const day = { value: undefined }
  const mine = new Medals(api, { viewer: { id: 'anna' } as never }, preferences, day, resumed, atFirst)
  await mine.refresh()
  await mine.refresh()
  expect(sent.map(({ query }) => query.includes('includeLearningStreak'))).toEqual([false, true])
})

test('a step of the path may bring a medal on a day that brings no more coins', async () => {
  const { api, sent, preferences } = testBackend(({ operationName }) => ({ data: { [operationName]: snapshot } }))
  const day = { value: undefined }
  const mine = new Medals(api, { viewer: { id: 'anna' } as never }, preferences, day, resumed, features)
  const stop = mine.start()
  api.answers.emit({ operation: 'settleMyGoldRewards', data: { rewards: [] } } as never)
  expect(mine.loading).toBe(false)
  api.answers.emit({ operation: 'completeKnowledgeMapLesson', data: { state: 'COMPLETED' } } as never)
  await vi.waitFor(() => expect(sent.map(({ operationName }) => operationName)).toEqual(['syncMedalProgress']))
  stop()
})
