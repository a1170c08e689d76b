import { beforeAll, expect, test } from 'vitest'
import { parsePointLabel } from '#core/go/notation.ts'
import { ask, device, newPlayer } from '../testing/server.ts'
import { testServer } from '../testing/test-server.ts'
import { lessonIn } from './content.ts'

const server = testServer({ engineThreads: 1 })
let player: { token?: string; device?: string }
beforeAll(async () => {
  player = await newPlayer(server.home)
})

const courseText = `query course($slug: String!, $appLocale: AppLocale!) { course(slug: $slug, appLocale: $appLocale) {
  resolvedContentLocale lessons(includeRoles: [TEACHING, ACTIVITY, EXAM]) { slug title state } } }`
const states = async (who = player) => {
  const { data } = await ask(server.home, courseText, { slug: 'studio-interactive', appLocale: 'ZH_TW' }, who)
  return Object.fromEntries(data.lessons.map(({ slug, state }: Record<string, string>) => [slug, state]))
}
const complete = (slug: string, who = player) =>
  ask(
    server.home,
    `mutation completeLesson($input: CompleteLessonInput!) { completeLesson(input: $input) { state nextLessonSlug } }`,
    { input: { slug, lastStep: 5 } },
    who,
  )

test('a completed lesson opens the next one, however often it is completed', async () => {
  expect(await states()).toMatchObject({ 'forest-01': 'AVAILABLE', 'forest-02': 'LOCKED' })
  for (let time = 0; time < 2; time++) {
    expect((await complete('forest-01')).data).toEqual({ state: 'COMPLETED', nextLessonSlug: 'forest-02' })
  }
  expect(await states()).toMatchObject({ 'forest-01': 'COMPLETED', 'forest-02': 'AVAILABLE', 'forest-03': 'LOCKED' })
  expect((await complete('forest-07')).data.nextLessonSlug).toBe('capture-game')
  expect((await complete('exam-first-steps')).code).toBe('LESSON_NOT_FINISHED')
  expect((await complete('nothing')).code).toBe('LESSON_NOT_FOUND')
})

test('a guest learns as well, and somebody unknown can look', async () => {
  const own = device()
  const issue = `mutation issueGuestToken($input: IssueGuestTokenInput!) { issueGuestToken(input: $input) { guestToken } }`
  const { data } = await ask(server.home, issue, { input: { installId: device() } }, { device: own })
  const guest = { token: data.guestToken, device: own }
  expect((await complete('forest-01', guest)).data.state).toBe('COMPLETED')
  expect(await states(guest)).toMatchObject({ 'forest-01': 'COMPLETED', 'forest-02': 'AVAILABLE' })
  expect(await states({})).toMatchObject({ 'forest-01': 'AVAILABLE' })
  expect((await complete('forest-01', {})).code).toBe('UNAUTHENTICATED')
})

test('the steps of a map open one after the other, and only for the map that is served', async () => {
  const mapText = `query knowledgeMap($slug: String!, $appLocale: AppLocale!) {
    knowledgeMap(slug: $slug, appLocale: $appLocale) { releaseId nodes { key state } } }`
  const load = async () => (await ask(server.home, mapText, { slug: 'puzzle-path', appLocale: 'JA' }, player)).data
  const { releaseId, nodes } = await load()
  expect(nodes.slice(0, 2).map(({ state }: { state: string }) => state)).toEqual(['AVAILABLE', 'LOCKED'])
  const report = (given: object) =>
    ask(
      server.home,
      `mutation completeKnowledgeMapLesson($input: CompleteKnowledgeMapLessonInput!) {
        completeKnowledgeMapLesson(input: $input) { releaseId state } }`,
      {
        input: {
          courseSlug: 'puzzle-path',
          releaseId,
          nodeKey: nodes[0].key,
          lessonSlug: nodes[0].key,
          lastStep: 1,
          ...given,
        },
      },
      player,
    )
  expect((await report({ releaseId: 'older' })).code).toBe('KNOWLEDGE_MAP_CHANGED')
  expect((await report({ lessonSlug: 'sky-12' })).code).toBe('LESSON_NOT_FOUND')
  expect((await report({})).data).toEqual({ releaseId, state: 'COMPLETED' })
  const after = await load()
  expect(after.nodes.slice(0, 3).map(({ state }: { state: string }) => state)).toEqual([
    'COMPLETED',
    'AVAILABLE',
    'LOCKED',
  ])
})

test('help with a step counts once a day', async () => {
  const step = { lessonSlug: 'forest-03', lessonRevision: 1, segmentKey: 'forest-03-2' }
  const hint = async (segmentKey = step.segmentKey) =>
    ask(
      server.home,
      `mutation useLessonHint($input: UseLessonHintInput!) { useLessonHint(input: $input) { outcome quota { used } } }`,
      { input: { ...step, segmentKey, requestId: 'r' } },
      player,
    )
  expect((await hint()).data).toEqual({ outcome: 'GRANTED', quota: { used: 1 } })
  expect((await hint()).data).toEqual({ outcome: 'GRANTED', quota: { used: 1 } })
  expect((await hint('other')).code).toBe('LESSON_SEGMENT_NOT_FOUND')
})

test.each([
  ['forest-04-2', '', 'E1'],
  ['forest-08-3', '', 'D5'],
  ['bronze-08-5', 'D1 H1', 'D2'],
])('the engine helps with %s as the lesson wants it', async (segmentKey, played, right) => {
  const lessonSlug = segmentKey.replace(/-\d+$/, '')
  const { size } = lessonIn(lessonSlug, 'en')!
    .sections.flatMap(({ segments }) => segments)
    .find(({ key }) => key === segmentKey)!.board
  const moves = played
    .split(' ')
    .flatMap((label) => parsePointLabel(size, label) ?? [])
    .map(({ column, row }) => ({ row, col: column, pass: false }))
  const step = { lessonSlug, lessonRevision: 1, segmentKey, appLocale: 'EN' }
  const { data } = await ask(
    server.home,
    `mutation analyzeLessonPuzzleWithAi($input: AnalyzeLessonPuzzleWithAiInput!) {
      analyzeLessonPuzzleWithAi(input: $input) { outcome candidates { row col } } }`,
    { input: { ...step, requestId: 'r', moves, confirmUnlock: true } },
    player,
  )
  const { row, column: col } = parsePointLabel(size, right)!
  expect(data).toEqual({ outcome: 'ANALYZED', candidates: [{ row, col }] })
})
