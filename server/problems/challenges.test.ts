import { beforeAll, expect, test } from 'vitest'
import { parseProblem } from '#core/problems/problem.ts'
import { ask, newPlayer } from '../testing/server.ts'
import { testServer } from '../testing/test-server.ts'
import { stages } from './stages.ts'

const server = testServer()
let player: Awaited<ReturnType<typeof newPlayer>>
beforeAll(async () => {
  player = await newPlayer(server.home)
})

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

test('the best run stays', async () => {
  const submit = async (score: unknown) => {
    const input = { score, highestDifficulty: '12k', durationMs: 61_000 }
    return send('mutation submitBlitzResult($input: JSON!) { submitBlitzResult(input: $input) }', { input })
  }
  expect((await submit(7)).data).toMatchObject({ personalBest: 7, isNewRecord: true })
  expect((await submit(5)).data).toMatchObject({ personalBest: 7, isNewRecord: false })
  expect((await submit('many')).code).toBe('VALIDATION_FAILED')
  expect((await send('query blitzBest { blitzBest }')).data).toEqual({ bestScore: 7, highestDifficulty: '12k' })
  const endless = await send('mutation submitEndlessResult { submitEndlessResult(score: 0, highestDifficulty: "15k") }')
  expect(endless.data).toEqual({ bestScore: 0, isNewRecord: false })
})

test('a result that comes twice is the same one', async () => {
  const input = { score: 31, highestDifficulty: '12k', durationMs: 61_000, idempotencyKey: 'run' }
  const submit = 'mutation submitBlitzResult($input: JSON!) { submitBlitzResult(input: $input) }'
  const first = await send(submit, { input })
  expect(first.data).toMatchObject({ personalBest: 31, isNewRecord: true })
  expect((await send(submit, { input })).data).toEqual(first.data)
  expect((await send(submit, { input: { ...input, idempotencyKey: 7 } })).code).toBe('INVALID_REQUEST')
})

test('every stage has its problems, and keeps the best stars', async () => {
  for (const { id, problemCount } of stages) {
    const { data } = await send(
      'query challengeStageProblems($stageId: Int!) { challengeStageProblems(stageId: $stageId) }',
      { stageId: id },
    )
    expect(new Set(data.map((problem: Record<string, unknown>) => parseProblem(problem).id)).size).toBe(problemCount)
  }
  const submit = (stars: number, score: number) =>
    send('mutation submitChallengeStage($input: ChallengeStageAttemptInput!) { submitChallengeStage(input: $input) }', {
      input: { stageId: 4, score, maxScore: 6, stars, livesRemaining: 2, durationMs: 1, passed: score === 6 },
    })
  expect((await submit(3, 2)).data).toMatchObject({ passed: false, stars: 0 })
  await submit(2, 6)
  await submit(1, 6)
  const { data } = await send('query challengeStages { challengeStages }')
  expect(data[3]).toMatchObject({ id: 4, title: 'Atari', difficultyFilter: '24k – 22k', bestStars: 2, passed: true })
  expect(data[4]).toMatchObject({ bestStars: 0, passed: false })
})
