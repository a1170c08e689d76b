import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { parseProblem } from '#core/problems/problem.ts'
import { ask, newPlayer } from '../testing/server.ts'
import { testServer } from '../testing/test-server.ts'
import { findProblem } from './body.ts'
import { stages } from './stages.ts'
import { solutionOf } from './test-answers.ts'

const server = testServer()
let player: Awaited<ReturnType<typeof newPlayer>>
beforeAll(async () => {
  player = await newPlayer(server.home)
})

beforeEach(() => void vi.useFakeTimers({ toFake: ['Date'] }))
afterEach(() => void vi.useRealTimers())

const send = (query: string, variables: Record<string, unknown> = {}) => ask(server.home, query, variables, player)

test('a run gets short problems of each rank, none twice', async () => {
  const seen = new Set<string>()
  for (const difficulty of ['15k', '15k', '15k', '15k', '1k', '1d', '5d']) {
    const { data } = await send('query blitzProblem($difficulty: String!) { blitzProblem(difficulty: $difficulty) }', {
      difficulty,
    })
    const problem = parseProblem(data)
    expect(problem.difficulty).toBe(difficulty === '5d' ? '4-6d' : difficulty)
    expect(problem.solutionTree).toBeDefined()
    seen.add(problem.id)
    await send('mutation markBlitzProblemSeen($problem: ID!) { markBlitzProblemSeen(problem: $problem) { ok } }', {
      problem: problem.id,
    })
  }
  expect(seen.size).toBe(7)
  const none = await send('query blitzProblem { blitzProblem(difficulty: "beginner") }')
  expect(none.errors?.[0]?.extensions.httpStatus).toBe(404)
})

const play = async (count: number, difficulty = '12k') => {
  for (let index = 0; index < count; index++) {
    await send('query blitzProblem($difficulty: String!) { blitzProblem(difficulty: $difficulty) }', { difficulty })
  }
  vi.setSystemTime(Date.now() + count * 1000)
}

const submitBlitz = (input: Record<string, unknown>) =>
  send('mutation submitBlitzResult($input: JSON!) { submitBlitzResult(input: $input) }', {
    input: { highestDifficulty: '12k', durationMs: 61_000, ...input },
  })

test('the best run stays, and counts no more than was handed out', async () => {
  player = await newPlayer(server.home)
  await play(8)
  expect((await submitBlitz({ score: 7 })).data).toMatchObject({ personalBest: 7, isNewRecord: true })
  await play(6)
  expect((await submitBlitz({ score: 5 })).data).toMatchObject({ personalBest: 7, isNewRecord: false })
  expect((await submitBlitz({ score: 'many' })).code).toBe('VALIDATION_FAILED')
  expect((await send('query blitzBest { blitzBest }')).data).toEqual({ bestScore: 7, highestDifficulty: '12k' })
  const endless = await send('mutation submitEndlessResult { submitEndlessResult(score: 9, highestDifficulty: "1d") }')
  expect(endless.data).toEqual({ bestScore: 0, isNewRecord: false })

  await play(10, '15k')
  const { data } = await submitBlitz({ score: 9999, highestDifficulty: '3d', idempotencyKey: 'run' })
  expect(data.personalBest).toBe(12)
  const best = await send('query blitzBest { blitzBest }')
  expect(best.data.highestDifficulty).toBe('12k')
  // Sent again it is the same result, and the same record.
  const again = await submitBlitz({ score: 9999, highestDifficulty: '3d', idempotencyKey: 'run' })
  expect(again.data).toEqual(data)
  for (const idempotencyKey of [7, 'x'.repeat(101)]) {
    expect((await submitBlitz({ score: 1, idempotencyKey })).code).toBe('INVALID_REQUEST')
  }
  // Ten problems solved the moment they came.
  for (const _ of Array(10)) await play(0)
  expect((await submitBlitz({ score: 20 })).data.personalBest).toBe(12)
})

test('every stage has its problems, and keeps the best stars of what was solved', async () => {
  const problemsOf = async (stageId: number) => {
    const { data } = await send(
      'query challengeStageProblems($stageId: Int!) { challengeStageProblems(stageId: $stageId) }',
      { stageId },
    )
    return data.map((problem: Record<string, unknown>) => parseProblem(problem).id) as string[]
  }
  for (const { id, problemCount } of stages) {
    const ids = await problemsOf(id)
    const families = ids.flatMap((problemId) => findProblem(problemId)!.family ?? [])
    expect([new Set(ids).size, new Set(families).size]).toEqual([problemCount, families.length])
  }
  const solutions = (await problemsOf(4)).map((id) => solutionOf(id))
  const submit = (stars: number, answerPaths?: object[][], stageId = 4) =>
    send('mutation submitChallengeStage($input: ChallengeStageAttemptInput!) { submitChallengeStage(input: $input) }', {
      input: { stageId, score: 6, maxScore: 6, stars, livesRemaining: 2, durationMs: 1, passed: true, answerPaths },
    })
  expect((await submit(3, solutions.slice(0, 2))).data).toMatchObject({ passed: false, stars: 0 })
  const rewards = [await submit(2, solutions), await submit(1, solutions)].map(({ data }) => data.beanReward)
  expect(rewards).toEqual([15, 0])
  const { data } = await send('query challengeStages { challengeStages }')
  expect(data[3]).toMatchObject({ id: 4, title: 'Atari', difficultyFilter: '24k – 22k', bestStars: 2, passed: true })
  expect(data[4]).toMatchObject({ bestStars: 0, passed: false })

  // Without the answers it has to have been opened, and long enough ago; and it counts once.
  await problemsOf(5)
  expect((await submit(3, undefined, 5)).data).toMatchObject({ passed: false, stars: 0, beanReward: 0 })
  vi.setSystemTime(Date.now() + 20_000)
  expect((await submit(3, undefined, 5)).data).toMatchObject({ passed: true, stars: 3, beanReward: 15 })
  expect((await submit(3, undefined, 5)).data).toMatchObject({ passed: false })
})
