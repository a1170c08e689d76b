import { expect, it } from 'vitest'
import { memoryFiles } from '#core/platform/files.ts'
import { memoryPreferences } from '#core/platform/preferences.ts'
import { PathProgress } from './path-progress.ts'
import type { MapStep } from './path-steps.ts'

function opened(stored: Parameters<typeof memoryPreferences>[0] = {}, playerId: string | undefined = 'lin') {
  const preferences = memoryPreferences(stored)
  const session = { playerId }
  return { session, preferences, progress: new PathProgress(preferences, memoryFiles(), session) }
}

const step = (teachingLessonSlugs: readonly string[]): MapStep => ({
  key: 'k',
  map: { slug: 'm', releaseId: 'r', nodes: [], puzzles: [] },
  node: {
    key: 'n',
    lessonSlug: 'l',
    title: '',
    state: 'AVAILABLE',
    sequence: 1,
    teachingLessonSlugs,
    freePractice: undefined,
  },
})

it('shares what was done between languages that are taught alike, and finds what was kept apart once', async () => {
  const { progress, session } = opened({
    '["puzzle-scene-v1","lin","JA"]:completed': ['old'],
    '["puzzle-scene-v1","guest","EN"]:completed': ['nameless'],
    '["puzzle-scene-v1","lin","ZH_CN"]:completed': ['chinese'],
  })
  await progress.complete(step([]), 'en')
  for (const locale of ['en', 'ja', 'ko'] as const) {
    expect([...(await progress.completed(locale))].sort()).toEqual(['k', 'nameless', 'old'])
  }
  expect([...(await progress.completed('zhTw'))]).toEqual(['chinese'])
  session.playerId = 'bo'
  expect([...(await progress.completed('en'))]).toEqual(['nameless'])
})

it('loses nothing of what happens at the same time', async () => {
  const { progress, preferences } = opened()
  const own = progress.of(step([]), 'en')
  await Promise.all([3, 0, 2, 0].map((group) => own.markGroup(group, 'started')))
  await own.markGroup(1, 'completed')
  expect([...(await own.begunGroups())].sort()).toEqual([0, 1, 2, 3])
  expect([...(await own.completedGroups())]).toEqual([1])
  const key = '["puzzle-path-v2","lin","r","n","EN"]:groups'
  expect(await preferences.readText(key)).toBe('{"started":[0,2,3],"completed":[1]}')
  await preferences.write(key, '[nothing]')
  expect((await own.begunGroups()).size).toBe(0)
})

it('lets the lessons of a step take turns, and keeps one that was begun', async () => {
  const { progress } = opened()
  const own = progress.of(step(['a', 'b', 'c']), 'en')
  expect(await own.teachingSlug()).toBe('a')
  await own.endTeaching('a')
  expect(await own.teachingSlug()).toBe('b')
  await own.endTeaching('c')
  expect(await own.teachingSlug()).toBe('a')
  await own.beginTeaching('b')
  expect(await own.teachingSlug()).toBe('b')
  expect(await progress.of(step(['a', 'c']), 'en').teachingSlug()).toBe('c')
  expect(await progress.of(step([]), 'en').teachingSlug()).toBe('l')
})
