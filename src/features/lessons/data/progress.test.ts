import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { memoryFiles } from '#core/platform/files.ts'
import { memoryPreferences } from '#core/platform/preferences.ts'
import { LearningProgressStore } from './progress.ts'

beforeEach(() => void vi.useFakeTimers({ now: 1000 }))
afterEach(() => void vi.useRealTimers())

const key = 'learn_interactive_progress_v1'

function device(text = '') {
  const preferences = memoryPreferences({ [key]: text })
  const files = memoryFiles()
  const stored = async () => JSON.parse((await preferences.readText(key)) ?? '{}')
  return {
    preferences,
    stored,
    open: (playerId?: string) => new LearningProgressStore(preferences, files, { playerId }),
  }
}

const at = (slug: string, stepIndex: number, completed = false) => ({
  slug,
  stepIndex,
  total: 5,
  completed,
  updatedAtMs: 1000,
  completedSegmentIds: [],
  practiceQuality: {},
})

test.each([
  [
    { stepIndex: '7', total: '12.0' },
    { slug: 'a', stepIndex: 7, total: 0, completed: false, updatedAtMs: 1000 },
  ],
  [
    { slug: 'b', completed: 'true' },
    { slug: 'a', completed: false },
  ],
  ['nothing', { slug: 'a', stepIndex: 0 }],
  [{ completedSegmentIds: [7] }, undefined],
])('reads %o', async (record, read) => {
  const store = device(JSON.stringify({ a: record, b: { stepIndex: 2 } })).open()
  await store.load()
  expect(store.get('a')).toEqual(read && expect.objectContaining(read))
  expect(store.get('b')?.stepIndex).toBe(2)
})

test('steps in a row are written once, and two windows lose nothing', async () => {
  const { open, stored, preferences } = device(JSON.stringify({ old: { completedSegmentIds: [7] } }))
  const write = vi.spyOn(preferences, 'write')
  const [one, other] = [open(), open()]
  await Promise.all([one.load(), other.load()])
  for (const step of [1, 2, 3]) one.save(at('a', step))
  await vi.advanceTimersByTimeAsync(400)
  expect(write).toHaveBeenCalledTimes(1)
  other.save(at('b', 4))
  await other.flush()
  expect(await stored()).toMatchObject({ old: { completedSegmentIds: [7] }, a: { stepIndex: 3 }, b: { stepIndex: 4 } })
  await one.reload()
  expect(one.get('b')?.stepIndex).toBe(4)
})

test('a text that nobody can read is put aside before it is replaced', async () => {
  const { open, stored, preferences } = device('{"a":')
  const store = open()
  await store.load()
  store.save(at('b', 1))
  await store.flush()
  expect(Object.keys(await stored())).toEqual(['b'])
  expect(await preferences.readText(`${key}.unreadable`)).toBe('{"a":')
})

test('what the device refuses is told, and written with the next try', async () => {
  const { open, stored, preferences } = device()
  const store = open()
  store.save(at('a', 1))
  vi.spyOn(preferences, 'write').mockRejectedValueOnce(new Error('Full'))
  await expect(store.flush()).rejects.toThrow('Lesson progress could not be saved')
  await store.flush()
  expect(await stored()).toHaveProperty('a')
})

test('each player has their own progress, and what came before a name is everybody’s', async () => {
  const { open } = device()
  const unnamed = open()
  unnamed.save(at('a', 1))
  await unnamed.flush()
  const ken = open('ken')
  await ken.load()
  expect(ken.of('a')?.stepIndex).toBe(1)
  ken.save(at(ken.keyOf('a'), 3))
  await ken.flush()
  const lee = open('lee')
  await lee.load()
  expect([ken.of('a')?.stepIndex, lee.of('a')?.stepIndex]).toEqual([3, 1])
})
