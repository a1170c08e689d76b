import { expect, test } from 'vitest'
import { memoryPreferences } from '#core/platform/preferences.ts'
import type { LadderOverview } from './ladder-service.ts'
import { sectionStateOf } from './map/section-panel.tsx'
import { groupStateOf, LadderNews, LastClickedGroups, targetGroupOf } from './standing.ts'

const overview: LadderOverview = {
  releaseId: 'r1',
  releaseVersion: 1,
  totalGroups: 20,
  highestPassed: 4,
  currentGroup: 5,
  lastPlayedGroup: undefined,
}

test('a group is passed, next or closed', () => {
  const states = (given: LadderOverview) => [4, 5, 6, 7].map((group) => groupStateOf(group, given))
  expect(states(overview)).toEqual(['completed', 'current', 'locked', 'locked'])
  expect(states({ ...overview, currentGroup: 7 })).toEqual(['completed', 'locked', 'locked', 'locked'])
})

test.each([
  [{}, 9, 5],
  [{ currentGroup: 0 }, 9, 9],
  [{ currentGroup: 21, lastPlayedGroup: 3 }, undefined, 3],
  [{ currentGroup: 0 }, undefined, 4],
  [{ currentGroup: 0, highestPassed: 0 }, undefined, 1],
])('the map opens where the player most likely goes on: %o', (change, clicked, group) => {
  expect(targetGroupOf({ ...overview, ...change }, clicked)).toBe(group)
})

test('what was just reached shows before the server tells of it', () => {
  const news = new LadderNews()
  const reach = (highestPassed: number) => {
    const progress = { solvedMask: 31, passed: true, answerUsed: false, version: 1 }
    news.remember('ann', 'r1', { progress, highestPassed, currentGroup: highestPassed + 1 })
  }
  reach(6)
  reach(5)
  expect(news.addTo(overview, 'ann')).toMatchObject({ highestPassed: 6, currentGroup: 7 })
  expect(news.addTo(overview, 'bob')).toBe(overview)
  expect(news.addTo({ ...overview, releaseId: 'r2' }, 'ann')).toMatchObject({ highestPassed: 4 })
  const later = { ...overview, highestPassed: 8, currentGroup: 9 }
  expect(news.addTo(later, 'ann')).toBe(later)
})

test('the last tapped group is kept for each player and release', async () => {
  const preferences = memoryPreferences()
  const groups = new LastClickedGroups(preferences)
  await groups.write(' ann ', overview, 7)
  await groups.write(' ann ', overview, 21)
  expect(await preferences.readNumber('ladder.last_clicked_group.v1.ann.r1')).toBe(7)
  expect(await groups.read('ann', overview)).toBe(7)
  expect(await groups.read('ann', { ...overview, totalGroups: 6 })).toBeUndefined()
  expect(await groups.read('', overview)).toBeUndefined()
})

test('sections tell how far they were climbed', () => {
  const states = [1, 3, 5, 7].map((first, index) => sectionStateOf({ index, first, last: first + 1 }, overview))
  expect(states).toEqual(['completed', 'lastPlayed', 'reached', 'unreached'])
})
