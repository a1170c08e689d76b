import { afterEach, expect, test, vi } from 'vitest'
import { businessDay } from '../business-day/business-day.ts'
import { type Answer, ask, newPlayer } from '../testing/server.ts'
import { testServer } from '../testing/test-server.ts'
import { findProblem, gradeOfId, grades } from './body.ts'
import { chooseVariants, gradesFor } from './daily.ts'
import { solutionOf } from './test-answers.ts'

const server = testServer()
afterEach(() => vi.useRealTimers())

type Player = Awaited<ReturnType<typeof newPlayer>>

const today = async (player?: Player) => {
  const { data } = await ask(
    server.home,
    `query dailyProblemSetV2 { dailyProblemSetV2 { editionId editionDate personalized
      slots { slotNo difficultyCode solved preview { size stones { color row col } } }
      progress { editionId solvedMask solvedCount completed version } } }`,
    {},
    player,
  )
  return data
}

const slotOf = async (editionId: string, slotNo: number, player?: Player) =>
  ask(
    server.home,
    `query dailyProblemSlotV2($editionId: ID!, $slotNo: Int!) { dailyProblemSlotV2(editionId: $editionId, slotNo: $slotNo) {
      solved problem { problemId revision variantOrdinal variantKey payloadHash } } }`,
    { editionId, slotNo },
    player,
  )

const complete = async (player: Player, editionId: string, slotNo: number, changes = {}) =>
  answer(player, editionId, slotNo, await slotOf(editionId, slotNo, player), changes)

const answer = (player: Player, editionId: string, slotNo: number, { data }: Answer, changes = {}) => {
  const { problemId, revision: problemRevision, variantOrdinal } = data.problem
  const answerPath = solutionOf(problemId, variantOrdinal)
  const idempotencyKey = `daily_${slotNo}`
  return ask(
    server.home,
    `mutation completeDailyProblemSlot($input: CompleteDailyProblemSlotInput!) {
      completeDailyProblemSlot(input: $input) { alreadyCompleted progress { solvedMask solvedCount completed version } } }`,
    { input: { editionId, slotNo, problemRevision, idempotencyKey, durationMs: 9000, answerPath, ...changes } },
    player,
  )
}

test('everybody has eight problems a day, players around their own rank', async () => {
  const forAll = await today()
  expect(forAll).toMatchObject({ editionDate: businessDay().date, personalized: false })
  expect(forAll.slots.map(({ slotNo }: { slotNo: number }) => slotNo)).toEqual([0, 1, 2, 3, 4, 5, 6, 7])
  expect(await today()).toEqual(forAll)

  const own = await today(await newPlayer(server.home, { rank: '5k' }))
  expect(own.personalized).toBe(true)
  const grades = own.slots.map(({ difficultyCode }: { difficultyCode: string }) => difficultyCode)
  expect(grades).toEqual(['13k', '11k', '9k', '8k', '7k', '6k', '5k', '3k'])
  expect(await today(await newPlayer(server.home, { rank: '5k' }))).toEqual(own)
})

test('a solved problem counts once, a wrong answer not at all', async () => {
  const player = await newPlayer(server.home)
  const { editionId } = await today(player)
  const wrong = await complete(player, editionId, 2, { answerPath: [{ row: 0, col: 0 }] })
  expect(wrong.code).toBe('DAILY_PROBLEM_NOT_SOLVED')
  const once = { solvedMask: 4, solvedCount: 1, completed: false, version: 1 }
  expect((await complete(player, editionId, 2)).data).toEqual({ alreadyCompleted: false, progress: once })
  const again = await complete(player, editionId, 2, { idempotencyKey: 'another device' })
  expect(again.data).toEqual({ alreadyCompleted: true, progress: once })
  for (const slot of [0, 1, 3, 4, 5, 6, 7]) await complete(player, editionId, slot)
  expect((await today(player)).progress).toMatchObject({ solvedMask: 255, completed: true })

  const { data } = await ask(
    server.home,
    'query learningSummary { learningSummary { streakDays levels { level solved } recentActivity { day } } }',
    {},
    player,
  )
  expect(data).toMatchObject({ streakDays: 1, recentActivity: [{ day: businessDay().date }] })
  expect(data.levels.reduce((sum: number, { solved }: { solved: number }) => sum + solved, 0)).toBe(8)
})

test('at midnight new problems come, and whoever is in the middle of one may finish it', async () => {
  vi.useFakeTimers({ toFake: ['Date'], now: new Date('2027-03-01T15:59:00Z') })
  const player = await newPlayer(server.home)
  const before = await today(player)
  expect(before.editionDate).toBe('2027-03-01')
  vi.setSystemTime(new Date('2027-03-01T16:01:00Z'))
  const after = await today(player)
  expect(after.editionDate).toBe('2027-03-02')
  expect(after.progress.solvedMask).toBe(0)
  const problems = ({ slots }: typeof before) =>
    slots.map(({ preview }: { preview: object }) => JSON.stringify(preview))
  expect(problems(after).some((problem: string) => problems(before).includes(problem))).toBe(false)
  expect((await complete(player, before.editionId, 0)).data.progress.solvedMask).toBe(1)
  vi.setSystemTime(new Date('2027-03-01T18:00:00Z'))
  expect((await slotOf(before.editionId, 1)).code).toBe('DAILY_PROBLEM_EDITION_CHANGED')
})

test('what was solved without a network counts for its own day, whenever it is told', async () => {
  const noon = (day: number) => new Date(`2027-03-${day}T12:00:00Z`)
  vi.useFakeTimers({ toFake: ['Date'], now: noon(17) })
  const player = await newPlayer(server.home)
  const learnt = async (who = player) => {
    const summary = 'query learningSummary { learningSummary { streakDays recentActivity { day } } }'
    const { data } = await ask(server.home, summary, {}, who)
    return [data.streakDays, data.recentActivity.map(({ day }: { day: string }) => day.slice(-2)).join(' ')]
  }
  vi.setSystemTime(noon(10))
  await complete(player, (await today(player)).editionId, 0)
  vi.setSystemTime(noon(11))
  const { editionId } = await today(player)
  const [one, other] = [await slotOf(editionId, 1, player), await slotOf(editionId, 2, player)]
  vi.setSystemTime(noon(12))
  expect((await answer(player, editionId, 1, one)).data.progress.solvedMask).toBe(2)
  expect(await learnt()).toEqual([2, '11 10'])
  // Nobody learns on days before they came.
  const newcomer = await newPlayer(server.home)
  expect((await answer(newcomer, editionId, 1, one)).data.progress.solvedMask).toBe(2)
  expect((await answer(newcomer, editionId, 2, other)).data.progress.solvedMask).toBe(6)
  expect(await learnt(newcomer)).toEqual([1, '12'])
  vi.setSystemTime(noon(17))
  expect((await answer(player, editionId, 2, other)).data.progress.solvedMask).toBe(6)
  expect(await learnt()).toEqual([0, '11 10'])
})

test.each([
  ['minutes after midnight, counts for the evening', 20 * 60_000, 'Asia/Singapore', '10'],
  ['on a flight to the next day, counts for the evening', 20 * 60_000, 'Pacific/Auckland', '10'],
  ['the next morning, counts for the morning', 10 * 3_600_000, 'Asia/Singapore', '11'],
])('a problem that is left open, and solved %s', async (_, durationMs, timeZone, day) => {
  const evening = Date.parse('2027-03-10T15:50:00Z')
  vi.useFakeTimers({ toFake: ['Date'], now: evening + durationMs })
  const player = await newPlayer(server.home)
  vi.setSystemTime(evening)
  const { editionId } = await today(player)
  const given = await slotOf(editionId, 0, player)
  vi.setSystemTime(evening + durationMs)
  const there = { ...player, headers: { 'X-Client-Time-Zone': timeZone } }
  await answer(there, editionId, 0, given, { durationMs })
  const { data } = await ask(
    server.home,
    'query learningSummary { learningSummary { recentActivity { day } } }',
    {},
    player,
  )
  expect(data.recentActivity).toEqual([{ day: `2027-03-${day}` }])
})

test('it is the day where the player is that counts', async () => {
  // In Singapore it is the third of March.
  vi.useFakeTimers({ toFake: ['Date'], now: new Date('2027-03-02T17:00:00Z') })
  const player = { ...(await newPlayer(server.home)), headers: { 'X-Client-Time-Zone': 'America/Los_Angeles' } }
  const { editionId, editionDate } = await today(player)
  await complete(player, editionId, 0)
  const { data } = await ask(
    server.home,
    'query learningSummary { learningSummary { streakDays recentActivity { day } } }',
    {},
    player,
  )
  expect([editionDate, data]).toEqual(['2027-03-02', { streakDays: 1, recentActivity: [{ day: '2027-03-02' }] }])
})

test('a failed daily problem lands among the mistakes, once', async () => {
  const player = await newPlayer(server.home)
  const { editionId } = await today(player)
  const { data } = await slotOf(editionId, 3, player)
  const { problemId, revision: problemRevision, variantKey, payloadHash } = data.problem
  const report = (answerPath: object[]) =>
    ask(
      server.home,
      `mutation submitSourceWrongProblem($input: SubmitSourceWrongProblemInput!) {
        submitSourceWrongProblem(input: $input) { alreadyProcessed outcome } }`,
      {
        input: {
          source: 'DAILY',
          referenceId: editionId,
          slotNo: 3,
          problemRevision,
          variantKey,
          payloadHash,
          idempotencyKey: JSON.stringify(answerPath),
          durationMs: 100,
          answerPath,
        },
      },
      player,
    )
  const wrong = [
    { row: 0, col: 0, pass: true },
    { row: 0, col: 0 },
  ]
  expect((await report(wrong)).data).toEqual({ alreadyProcessed: false, outcome: 'WRONG' })
  expect((await report(wrong)).data).toEqual({ alreadyProcessed: true, outcome: 'WRONG' })
  expect((await report(solutionOf(problemId, data.problem.variantOrdinal))).data.outcome).toBe('CORRECT')
  const { data: mistakes } = await ask(
    server.home,
    'query reviewProblemsV2 { reviewProblemsV2 { edges { node { problemId wrongCount difficulty } } } }',
    {},
    player,
  )
  expect(mistakes.edges).toEqual([{ node: { problemId, wrongCount: 1, difficulty: gradeOfId(problemId) } }])
})

test('the problems of a day are of several kinds, and none looks like another', () => {
  for (let day = 0; day < 200; day++) {
    const date = new Date(Date.UTC(2027, 0, 1 + day)).toISOString().slice(0, 10)
    const chosen = chooseVariants(date, ['13k', '11k', '9k', '8k', '7k', '6k', '5k', '3k'])
    const problems = chosen.map(({ problemId }) => findProblem(problemId)!)
    const families = problems.flatMap(({ family }) => family ?? [])
    expect(new Set(families).size).toBe(families.length)
    expect(new Set(problems.map(({ kind }) => kind)).size).toBeGreaterThanOrEqual(4)
  }
})

test.each([undefined, ...grades])('nothing comes back within a month for a player of %s', (rank) => {
  const lastShown = new Map<string, number>()
  for (let day = 0; day < 100; day++) {
    const date = new Date(Date.UTC(2027, 0, 1 + day)).toISOString().slice(0, 10)
    for (const { problemId } of chooseVariants(date, gradesFor(rank))) {
      expect(day - (lastShown.get(problemId) ?? -31)).toBeGreaterThan(30)
      lastShown.set(problemId, day)
    }
  }
})
