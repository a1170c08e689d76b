import { readFileSync } from 'node:fs'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { memoryFiles } from '#core/platform/files.ts'
import { memoryPreferences } from '#core/platform/preferences.ts'
import type { Happening } from '#features/coach/speech/remark.ts'
import { testCoach } from '#features/coach/speech/test-coach.ts'
import type { KnowledgeMap } from '#features/lessons/data/knowledge-map.ts'
import { PathProgress } from './path-progress.ts'
import { PuzzlePath } from './puzzle-path.ts'

const scene = JSON.parse(readFileSync('public/assets/puzzle_path/scene/scene.json', 'utf8'))

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

/** A published map of which so many steps are done. */
const mapWith = (done: number, practice = false): KnowledgeMap => ({
  slug: 'map',
  releaseId: '1',
  puzzles: [],
  nodes: Array.from({ length: 60 }, (_, index) => ({
    key: `n${index + 1}`,
    sequence: index + 1,
    title: '',
    lessonSlug: `lesson-${index + 1}`,
    state: index < done ? 'COMPLETED' : index === done ? 'AVAILABLE' : 'LOCKED',
    teachingLessonSlugs: [],
    freePractice: practice ? { lessonSlug: 'practice', groupSize: 1, groupCount: 2 } : undefined,
  })),
})

async function opened(done: number, { met = true } = {}) {
  const progress = new PathProgress(memoryPreferences(), memoryFiles(), { playerId: 'lin' })
  const { speech, choice } = testCoach('puzzlePath')
  if (met) for (const coach of ['spark', 'atlas']) await progress.meetCoach(coach, 'en')
  const prepared: string[] = []
  const said: string[] = []
  const speakEvent = (happening: Happening) => {
    said.push(happening.about === 'path' ? happening.moment : happening.event)
  }
  const path = new PuzzlePath('en', {
    progress,
    lessons: { load: async () => {}, get: () => undefined },
    learn: { prepareLesson: async (slug) => void prepared.push(slug) },
    speech: Object.create(speech, { speakEvent: { value: speakEvent } }),
    loadScene: async () => scene,
  })
  path.start()
  path.setMaps([mapWith(done)])
  await vi.advanceTimersByTimeAsync(0)
  return { path, progress, choice, said, prepared }
}

/** The player has opened the next step, and comes back from it. */
async function visit({ path, progress }: Awaited<ReturnType<typeof opened>>, isDone: boolean) {
  const step = path.standing.next!
  expect(path.open(step)).toBe(true)
  expect(path.open(step)).toBe(false)
  path.guide.setInSight(false)
  if (isDone) await progress.complete(step, 'en')
  await path.returned()
  // The page lies open once the step does not any more.
  path.guide.setInSight(!path.isBusy)
}

it('greets whom it knows with what comes next, and reminds whoever only looks, twice', async () => {
  const { said, prepared } = await opened(3)
  expect(said).toEqual(['resume'])
  expect(prepared).toEqual(['lesson-4', 'lesson-3'])
  await vi.advanceTimersByTimeAsync(200_000)
  expect(said).toEqual(['resume', 'idle', 'idle'])
})

it('lets a coach say first who they are, and another one as well', async () => {
  const { path, said, choice } = await opened(0, { met: false })
  expect(said).toEqual(['intro'])
  await vi.advanceTimersByTimeAsync(5500)
  expect(said).toEqual(['intro', 'start'])
  await choice.selectCoach('atlas')
  expect(said).toEqual(['intro', 'start', 'intro'])
  path.guide.isAway = true
  await vi.advanceTimersByTimeAsync(40_000)
  expect(said.at(-1)).toBe('locate')
})

it('walks on when a step is newly done, and only then', async () => {
  const visited = await opened(3)
  const { path, said } = visited
  await visit(visited, false)
  expect(path).toMatchObject({ celebrationCount: 0, isBusy: false, stone: { number: 4 } })
  expect(said.at(-1)).toBe('back')
  await visit(visited, true)
  expect(path).toMatchObject({ celebrationCount: 1, stone: { number: 5 } })
  expect(said.at(-1)).toBe('stepCleared')
  path.open(path.standing.steps[3]!)
  await path.returned()
  expect(path.celebrationCount).toBe(1)
  expect(said.at(-1)).toBe('practice')
  expect(path.open(path.standing.steps[9]!)).toBe(false)
})

it.each([
  [11, 'forest', false],
  [59, 'sky', true],
])('celebrates the end of a chapter before it walks on: after %i steps', async (done, chapter, isJourney) => {
  const visited = await opened(done)
  const { path, said } = visited
  await visit(visited, true)
  expect(path).toMatchObject({ celebration: { chapter, isJourney }, celebrationCount: 0, isBusy: true })
  expect(path.stone.number).toBe(done + 1)
  path.endCelebration()
  expect(path).toMatchObject({ celebration: undefined, celebrationCount: 1, isBusy: false })
  path.guide.setInSight(true)
  expect(said.at(-1)).toBe(isJourney ? 'allDone' : 'tierUp')
})
