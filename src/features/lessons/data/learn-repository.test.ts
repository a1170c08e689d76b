import { expect, onTestFinished, test, vi } from 'vitest'
import type { JsonMap } from '#core/json.ts'
import { noAnswer, type SentRequest, testBackend } from '#core/net/test-backend.ts'
import { memoryFiles } from '#core/platform/files.ts'
import { memoryPreferences } from '#core/platform/preferences.ts'
import type { LearnCourse } from './course.ts'
import { LearnRepository } from './learn-repository.ts'
import { LearnOfflineStore } from './offline-store.ts'

const seal = { resolvedContentLocale: 'EN', checksumSha256: 'A'.repeat(64) }
const lesson = (title: string) => ({
  ...seal,
  slug: 'first',
  revisionNo: 1,
  title,
  sections: [{ segments: [{ id: 'a' }] }],
})

/** A server that answers from a table, and can be away. */
function setUp(answers: Record<string, unknown>, files = memoryFiles()) {
  const network = { isThere: true }
  const { api, sent } = testBackend(async ({ operationName }: SentRequest) => {
    if (!network.isThere) throw noAnswer
    const answer = answers[operationName]
    return typeof answer === 'function' ? answer() : { data: { [operationName]: answer } }
  })
  const stored = new LearnOfflineStore(files, () => 'https://api.kaloran.example')
  const preferences = memoryPreferences()
  const session = { playerId: 'ann' }
  const add = vi.fn(async () => undefined)
  return {
    network,
    session,
    preferences,
    add,
    answers,
    sent,
    files,
    stored,
    learn: new LearnRepository(api, stored, { add }, { keep: async () => {} }, preferences, session),
  }
}

test('without a network everything is there as it was last seen', async () => {
  const node = { key: 'a', freePractice: null }
  const { learn, network, answers } = setUp({
    course: {
      ...seal,
      slug: 'studio-interactive',
      contentRevision: 2,
      title: 'Go',
      lessons: [{ slug: 'first', sequence: 1 }],
    },
    publishedKnowledgeMaps: [
      { ...seal, slug: 'path', releaseId: 'r1', releaseNo: 1, packageDigestSha256: 'b'.repeat(64) },
    ],
    knowledgeMap: { ...seal, slug: 'path', releaseId: 'r1', contentRevision: 1, nodes: [node] },
  })
  const load = async () => ({
    lessons: (await learn.loadCourse('ja', 'Course')).lessons.map(({ slug }) => slug),
    nodes: (await learn.loadKnowledgeMaps('ja')).map(({ nodes }) => nodes.length),
  })
  const seen = { lessons: ['first'], nodes: [1] }
  expect(await load()).toEqual(seen)
  await new Promise((done) => setTimeout(done))
  network.isThere = false
  expect(await load()).toEqual(seen)
  await expect(learn.loadCourse('zhCn', 'Course')).rejects.toThrow('No route')
  network.isThere = true
  answers.course = { resolvedContentLocale: 'ZH_CN' }
  await expect(learn.loadCourse('en', 'Course')).rejects.toThrow('LOCALE_CONTENT_MISMATCH')
})

test('whoever comes to a device where somebody else has learnt finds the course, and nothing done', async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const states = (...names: string[]) =>
    names.map((state, index) => ({ slug: `${index}`, key: `${index}`, sequence: index + 1, state }))
  const known = { ...seal, contentRevision: 1 }
  const { learn, network, answers, session } = setUp({
    course: { ...known, slug: 'studio-interactive', lessons: states('COMPLETED', 'COMPLETED', 'AVAILABLE') },
    publishedKnowledgeMaps: [{ ...seal, slug: 'path', releaseNo: 1, packageDigestSha256: 'b'.repeat(64) }],
    knowledgeMap: { ...known, slug: 'path', nodes: states('COMPLETED', 'AVAILABLE', 'LOCKED') },
  })
  const look = async () => {
    const lessons = (await learn.loadCourse('en', '')).lessons.map(({ completed }) => completed)
    const [path] = await learn.loadKnowledgeMaps('en')
    return { lessons, steps: path?.nodes.map(({ state }) => state) }
  }
  const own = { lessons: [true, true, false], steps: ['COMPLETED', 'AVAILABLE', 'LOCKED'] }
  expect(await look()).toEqual(own)
  await vi.advanceTimersByTimeAsync(0)

  session.playerId = 'bert'
  network.isThere = false
  expect(await look()).toEqual({ lessons: [false, false, false], steps: ['AVAILABLE', 'LOCKED', 'LOCKED'] })
  session.playerId = 'ann'
  expect(await look()).toEqual(own)

  // A slow server is waited for, as it knows what they have done.
  session.playerId = 'bert'
  network.isThere = true
  answers.course = () => new Promise(() => {})
  const open = vi.fn()
  void learn.loadCourse('en', '').then(open)
  await vi.advanceTimersByTimeAsync(10_000)
  expect(open).not.toHaveBeenCalled()
})

test('without a network players find what they have done, also where an earlier app has kept it', async () => {
  const { learn, network, stored } = setUp({})
  const lessons = [{ slug: 'first', sequence: 1, state: 'COMPLETED' }]
  await stored.store('course', { ...seal, slug: 'studio-interactive', contentRevision: 1, lessons })
  network.isThere = false
  expect((await learn.loadCourse('en', '')).lessons).toMatchObject([{ completed: true }])
})

test('where the server stays silent, what the device has shows soon, and the answer when it comes', async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const course = (title: string) => ({
    ...seal,
    slug: 'studio-interactive',
    contentRevision: 2,
    lessons: [{ slug: 'first', title, sequence: 1 }],
  })
  const { learn, answers } = setUp({ course: course('Old') })
  const seen: unknown[] = []
  const see = ({ lessons }: LearnCourse) => void seen.push(lessons[0]?.title)
  see(await learn.loadCourse('en', '', see))
  await vi.advanceTimersByTimeAsync(10_000)
  let answer = (_: unknown) => {}
  answers.course = () => new Promise((resolve) => (answer = resolve))
  void learn.loadCourse('en', '', see).then(see)
  await vi.advanceTimersByTimeAsync(2900)
  expect(seen).toEqual(['Old'])
  await vi.advanceTimersByTimeAsync(100)
  expect(seen).toEqual(['Old', 'Old'])
  answer({ data: { course: course('New') } })
  await vi.advanceTimersByTimeAsync(0)
  expect(seen).toEqual(['Old', 'Old', 'New'])

  // Who has nothing on the device waits for the server.
  void learn.loadCourse('zhCn', '').then(see)
  await vi.advanceTimersByTimeAsync(10_000)
  answer({ data: { course: { ...course('Chinese'), resolvedContentLocale: 'ZH_CN' } } })
  await vi.advanceTimersByTimeAsync(0)
  expect(seen.at(-1)).toBe('Chinese')
})

test('a lesson of a map, which is in no course, opens at once when the device has it', async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const { learn, answers } = setUp({ knowledgeMapLesson: lesson('Path') })
  const step = { courseSlug: 'map', releaseId: 'r', nodeKey: 'n', lessonSlug: 'first' }
  await learn.loadMapLesson(step, 'en')
  await vi.advanceTimersByTimeAsync(0)
  answers.knowledgeMapLesson = () => new Promise(() => {})
  const open = vi.fn()
  void learn.loadMapLesson(step, 'en').then(open)
  await vi.advanceTimersByTimeAsync(0)
  expect(open).toHaveBeenCalled()
})

test('a lesson that the device has opens at once, unless the course knows a newer one', async () => {
  const course = (contentRevision: number) => ({
    ...seal,
    slug: 'studio-interactive',
    contentRevision: 1,
    lessons: [{ slug: 'first', contentRevision }],
  })
  const { learn, answers, network } = setUp({ lesson: lesson('Old'), course: course(1) })
  const title = async () => (await learn.loadLesson('first', 'en')).title.en
  await learn.loadCourse('en', '')
  expect(await title()).toBe('Old')
  await new Promise((done) => setTimeout(done))
  // It is made new behind what is shown.
  answers.lesson = lesson('Mended')
  expect(await title()).toBe('Old')
  await vi.waitFor(async () => expect(await title()).toBe('Mended'))
  answers.lesson = { ...lesson('New'), revisionNo: 2 }
  answers.course = course(2)
  await learn.loadCourse('en', '')
  expect(await title()).toBe('New')
  await new Promise((done) => setTimeout(done))
  answers.course = course(3)
  await learn.loadCourse('en', '')
  network.isThere = false
  expect(await title()).toBe('New')
})

test('an older server is asked without battles, and every other refusal is one', async () => {
  const refuse = (message: string) => ({ errors: [{ message, extensions: {} }] }) as JsonMap
  let asked = 0
  const { learn, sent, answers } = setUp({
    lesson: () =>
      asked++ === 0
        ? refuse("Field 'stageJson' in type 'LessonSegment' is undefined")
        : { data: { lesson: lesson('Plain') } },
  })
  expect((await learn.loadLesson('first', 'en')).title.en).toBe('Plain')
  expect(sent.map(({ query }) => query.includes('stageJson'))).toEqual([true, false])
  answers.lesson = () => refuse('No such lesson')
  await expect(learn.loadLesson('second', 'en')).rejects.toThrow('No such lesson')
})

test('what an earlier app has left waiting is told after the next lesson, and once', async () => {
  const { learn, preferences, add } = setUp({})
  const left = [{ lessonSlug: 'first', lastStepIndex: 3, queuedAtUtc: '2026-12-01T00:00:00Z' }, { lessonSlug: 'odd' }]
  await preferences.write('learn_offline_complete_queue_v1', JSON.stringify(left))
  await learn.complete({ slug: 'second', lastStep: 1 })
  await learn.complete({ slug: 'third', lastStep: 1 })
  await vi.waitFor(() => expect(add).toHaveBeenCalledTimes(3))
  expect(add).toHaveBeenCalledWith({ slug: 'first', lastStep: 3 }, 'first')
  await vi.waitFor(async () => expect(await preferences.readText('learn_offline_complete_queue_v1')).toBeUndefined())
})

test('what an earlier app has left waiting is not forgotten before it is taken over', async () => {
  const { learn, preferences, add } = setUp({})
  await preferences.write('learn_offline_complete_queue_v1', '[{"lessonSlug":"first","lastStepIndex":3}]')
  add.mockResolvedValueOnce(undefined).mockRejectedValueOnce(new Error('Nobody can be named who did this'))
  await learn.complete({ slug: 'second', lastStep: 1 })
  await vi.waitFor(() => expect(add).toHaveBeenCalledTimes(2))
  expect(await preferences.readText('learn_offline_complete_queue_v1')).toContain('first')
})

test('only whole and true copies are handed out', async () => {
  const { stored, files } = setUp({})
  expect(await stored.store('lesson', { ...lesson('A'), resolvedContentLocale: 'ZH_TW' })).toBe(false)
  expect(await stored.store('lesson', { ...lesson('A'), revisionNo: 0 })).toBe(false)
  await stored.store('lesson', lesson('A'))
  await stored.store('lesson', { ...lesson('B'), revisionNo: 2 })
  const [file, ...more] = await files.list('support/learn_offline/json')
  expect([file, more]).toEqual([expect.stringMatching(/^lesson-[0-9a-f]{64}-r2-a{12}\.json$/), []])
  expect(await stored.read('lesson', 'first', 'EN')).toMatchObject({ title: 'B' })
  await files.write(`support/learn_offline/json/${file}`, JSON.stringify({ ...lesson('C'), revisionNo: 3 }))
  expect(await stored.read('lesson', 'first', 'EN')).toBeUndefined()
  await files.write('support/learn_offline/manifest.json', '{')
  expect(await stored.read('lesson', 'first', 'EN')).toBeUndefined()
  expect(await stored.findAsset('https://192.168.0.1/a.mp3')).toBeUndefined()
})
