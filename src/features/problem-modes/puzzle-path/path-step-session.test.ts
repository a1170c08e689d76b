import { expect, it, vi } from 'vitest'
import { memoryFiles } from '#core/platform/files.ts'
import { memoryPreferences } from '#core/platform/preferences.ts'
import { PathProgress } from './path-progress.ts'
import { PathStepSession } from './path-step-session.ts'
import type { MapStep } from './path-steps.ts'

it('plays a step whose beginning the device does not keep, says so, and tries again when asked', async () => {
  const preferences = memoryPreferences()
  const progress = new PathProgress(preferences, memoryFiles(), { playerId: 'lin' })
  const node = { key: 'n', lessonSlug: 'a', teachingLessonSlugs: ['a', 'b'], state: 'AVAILABLE', sequence: 1 }
  const step = { key: 'k', map: { slug: 'm', releaseId: 'r' }, node } as unknown as MapStep
  const show = vi.fn()
  const session = new PathStepSession(step, 'en', { progress, learn: {} as never, snackBars: { show } })
  const full = vi.spyOn(preferences, 'write').mockRejectedValue(new Error('full'))
  session.start()
  await expect.poll(() => show.mock.calls.length).toBe(1)
  expect(session.set).toBeDefined()
  full.mockRestore()
  const [text, retry] = show.mock.calls[0]!
  expect(text).toBe('lessonProgressWasntSavedYouCan')
  retry()
  const kept = () => preferences.readText('["puzzle-path-v2","lin","r","n","EN"]:selection')
  await expect.poll(kept).toBe('{"active":"a","next":0}')
  expect(show).toHaveBeenCalledTimes(1)
})

it('stays where it is until what was played is kept', async () => {
  const progress = new PathProgress(memoryPreferences(), memoryFiles(), { playerId: 'lin' })
  const freePractice = { lessonSlug: 'p', groupSize: 5, groupCount: 2 }
  const node = { key: 'n', lessonSlug: 'a', teachingLessonSlugs: ['a'], state: 'COMPLETED', sequence: 1, freePractice }
  const step = { key: 'k', map: { slug: 'm', releaseId: 'r' }, node } as unknown as MapStep
  const session = new PathStepSession(step, 'en', { progress, learn: {} as never, snackBars: { show: () => {} } })
  session.start()
  await expect.poll(() => session.set).toBeDefined()
  await session.change(1, async () => false)
  expect([session.group, session.visit]).toEqual([undefined, 1])
  await session.change(1, async () => true)
  expect([session.group, session.visit, [...session.begunGroups]]).toEqual([1, 2, [1]])
})

it('is done on this device only once the word to the server is kept', async () => {
  const progress = new PathProgress(memoryPreferences(), memoryFiles(), { playerId: 'lin' })
  const node = { key: 'n', lessonSlug: 'a', teachingLessonSlugs: ['a'], state: 'AVAILABLE', sequence: 1 }
  const step = { key: 'k', map: { slug: 'm', releaseId: 'r' }, node } as unknown as MapStep
  let keepWord = () => {}
  const completeOnMap = () => new Promise<void>((kept) => (keepWord = kept))
  const learn = { completeOnMap, loadMapLesson: async () => ({}) as never }
  const session = new PathStepSession(step, 'en', { progress, learn, snackBars: { show: () => {} } })
  session.start()
  await expect.poll(() => session.set).toBeDefined()
  const finished = session.set!.finished(3)
  await new Promise((later) => setTimeout(later, 20))
  expect([session.isDone, (await progress.completed('en')).size]).toEqual([false, 0])
  keepWord()
  await finished
  expect([session.isDone, (await progress.completed('en')).has('k')]).toEqual([true, true])
})
