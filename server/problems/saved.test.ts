import { createHash } from 'node:crypto'
import { beforeAll, expect, test } from 'vitest'
import { parseProblem } from '#core/problems/problem.ts'
import { keepRecord } from '../records/records.ts'
import { ask, newPlayer } from '../testing/server.ts'
import { testServer } from '../testing/test-server.ts'
import { savedProblems } from './body.ts'

const server = testServer()
let player: Awaited<ReturnType<typeof newPlayer>>

/** White's second move leaves four stones in atari. */
const sgf = '(;GM[1]FF[4]SZ[9]KM[7.5]RU[Chinese];B[ee];W[ed];B[dd];W[ec];B[fd];W[aa];B[eb])'
const solution = '(;GM[1]FF[4]SZ[9]PL[W](;W[eb];B[dc])(;W[dc])(;W[ee])(;W[aa]BM[1]))'

beforeAll(async () => {
  player = await newPlayer(server.home)
  const game = { boardSize: 9, rules: 'chinese', komi: 7.5, moveCount: 7, playedAt: new Date() }
  await keepRecord(server.home, { id: 'game', source: 'ROOM', sgf, ...game }, [player.id])
})

const input = {
  gameRecordId: 'game',
  moveNumber: 6,
  sourceHash: createHash('sha256').update(sgf).digest('hex'),
  problemSgf: solution,
  title: 'Move 6',
  prompt: 'White to play: find the better move.',
  focusRegion: { top: 0, left: 2, bottom: 5, right: 6 },
}
const save = (changes: object = {}, asking = player) =>
  ask(
    server.home,
    `mutation saveGameReviewProblem($input: SaveGameReviewProblemInput!) {
      saveGameReviewProblem(input: $input) { problemId alreadyProcessed reviewGeneration } }`,
    { input: { ...input, idempotencyKey: `${Math.random()}`, ...changes } },
    asking,
  )

test('a move of a game becomes a problem among the mistakes, which is solved by what was better', async () => {
  const { data } = await save()
  expect(data).toMatchObject({ alreadyProcessed: false, reviewGeneration: 1 })
  const { problemId } = data
  expect((await save()).data).toEqual({ problemId, alreadyProcessed: true, reviewGeneration: 2 })

  const { data: mistakes } = await ask(
    server.home,
    'query reviewProblemsV2 { reviewProblemsV2 { edges { node { problemId title sourceGameRecordId sourceMoveNumber } } } }',
    {},
    player,
  )
  const node = { problemId, title: 'Move 6', sourceGameRecordId: 'game', sourceMoveNumber: 6 }
  expect(mistakes.edges).toEqual([{ node }])

  // It counts among no grade's problems, so it is none that was tried either.
  const attempt = { problemIdOrSlug: problemId, result: 'failed', moveCount: 1, durationMs: 900 }
  const submit = `mutation submitProblemAttempt($input: SubmitProblemAttemptInput!) {
    submitProblemAttempt(input: $input) { ok } }`
  expect((await ask(server.home, submit, { input: attempt }, player)).data).toEqual({ ok: true })
  expect((await ask(server.home, 'query problemAttempts { problemAttempts }', {}, player)).data).toEqual([])

  // Another process has never heard of it.
  savedProblems.clear()
  const find = `mutation nextPracticeProblem($input: PracticeProblemInput!) { nextPracticeProblem(input: $input) }`
  const { data: found } = await ask(server.home, find, { input: { problem: problemId } }, player)
  const problem = parseProblem(found.problem)
  expect(problem).toMatchObject({ description: input.prompt, playerToMove: 'white', focusRegion: input.focusRegion })
  const moves = problem.solutionTree!.children.map(({ move }) => move)
  // A stone stands on one of the points.
  expect(moves).toEqual([
    { column: 4, row: 1 },
    { column: 3, row: 2 },
    { column: 0, row: 0 },
  ])

  // Another process has changed it.
  await server.home.database.query(
    `update saved_problems set body = body || '{"revision": 3, "own": {"title": "Move 6", "prompt": "Look again."}}'`,
  )
  const { data: changed } = await ask(server.home, find, { input: { problem: problemId } }, player)
  expect(parseProblem(changed.problem).description).toBe('Look again.')
})

test.each<[string, object, string]>([
  ['of another game', { sourceHash: 'f'.repeat(64) }, 'ANALYSIS_SOURCE_CHANGED'],
  ['of a move that was never played', { moveNumber: 8 }, 'VALIDATION_FAILED'],
  ['without a right move', { problemSgf: '(;SZ[9](;W[aa]BM[1])(;W[ee]))' }, 'VALIDATION_FAILED'],
  ['that is none', { problemSgf: 'hello' }, 'VALIDATION_FAILED'],
  ['of a game that is not there', { gameRecordId: 'other' }, 'GAME_RECORD_NOT_FOUND'],
])('a problem %s is refused', async (_, changes, code) => expect((await save(changes)).code).toBe(code))

test('a problem that rests waits in the review once it is saved again', async () => {
  const { data } = await save()
  const { database } = server.home
  await database.query(`update problem_progress set review_at = now() + interval '3 days'`)
  await save({ title: 'Once more' })
  const query = 'query reviewProblemsV2 { reviewProblemsV2 { edges { node { problemId } } } }'
  const { edges } = (await ask(server.home, query, {}, player)).data
  expect(edges).toEqual([{ node: { problemId: data.problemId } }])
})

test('nobody makes problems of the games of others', async () => {
  expect((await save({}, await newPlayer(server.home))).code).toBe('GAME_RECORD_NOT_FOUND')
})
