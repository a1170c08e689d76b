import { expect, test } from 'vitest'
import type { JsonMap } from '#core/json.ts'
import { type SentRequest, type TestAnswer, testBackend } from '#core/net/test-backend.ts'
import { testEnvelope } from '#core/problems/test-problem.ts'
import { chooseProblemSource } from './problem-source.ts'
import { NoPracticeProblem, ProblemService } from './service.ts'

const backend = (answers: Readonly<Record<string, (request: SentRequest) => TestAnswer>>) => {
  const { api, sent } = testBackend((request) => answers[request.operationName]!(request))
  return { service: new ProblemService(api), sent, names: () => sent.map(({ operationName }) => operationName) }
}
const data = (name: string, value: unknown) => () => ({ data: { [name]: value } })
const inputOf = ({ variables }: SentRequest) => (variables.input ?? variables.filter) as JsonMap

const session = { sessionId: 's1', sessionKind: 'PRACTICE', problemCount: 3, expiresAtEpochMs: 0 }
const practice = {
  startPracticeSessionV2: data('startPracticeSessionV2', session),
  practiceSessionProblemV2: data('practiceSessionProblemV2', { state: 'OPEN', problem: testEnvelope() }),
}

test('a session gives its first problem with the ticket that its answer needs', async () => {
  const { service, sent } = backend(practice)
  const { sessionPosition } = await service.startPracticeSession({ difficulty: '12k', knowledgeTag: '' })
  expect(inputOf(sent[0]!)).toEqual({ idempotencyKey: expect.any(String), count: 20, difficulty: '12k' })
  const ticket = { sessionId: 's1', positionNo: 0, problemRevision: 1, variantKey: 'p1:0', payloadHash: 'b'.repeat(64) }
  expect(sessionPosition).toMatchObject({ ...ticket, problemCount: 3, idempotencyKey: expect.any(String) })
})

test.each([
  ['an empty session', { ...session, problemCount: 0 }, NoPracticeProblem],
  ['no session', { sessionId: 1 }, /payload is invalid/],
])('%s gives no problem', async (_, answer, error) => {
  const { service } = backend({ startPracticeSessionV2: data('startPracticeSessionV2', answer) })
  await expect(service.startPracticeSession({})).rejects.toThrow(error)
})

test('a list asks for what is set, and for no more than the backend gives', async () => {
  const { service, sent } = backend({ problems: data('problems', [{ id: '7', sourceMoveNumber: 12.7 }]) })
  const [problem] = await service.fetchProblemList({ problemIds: [' a ', '', 'a'], difficulty: '', size: 400 })
  expect(inputOf(sent[0]!)).toEqual({ problemIds: ['a'], page: 0, size: 100 })
  expect(problem).toMatchObject({ id: '7', title: '7', boardSize: 19, sourceMoveNumber: 12 })
})

test('grades are asked for the older way when the backend does not know the new one', async () => {
  const level = { level: '5k', totalCount: 12.9 }
  const { service, sent } = backend({
    problemCatalogByLevel: ({ query }) =>
      query.includes('pool') ? 400 : { data: { problemCatalogByLevel: [level, { level: '' }] } },
  })
  const levels = await service.fetchGradeLevels()
  expect(levels).toEqual([expect.objectContaining({ label: '5k', totalCount: 12, progressKnown: false })])
  expect(sent).toHaveLength(2)
})

test('a change that the backend did not make is a failure', async () => {
  const { service } = backend({ addFavorite: data('addFavorite', { ok: false }) })
  await expect(service.addFavorite('p1')).rejects.toThrow()
})

const single = data('nextPracticeProblem', { problem: { id: 'p9' } })
const refused = () => 500

test.each([
  ['a guest gets a single problem', false, practice, 'p9', ['nextPracticeProblem']],
  ['a player gets a session', true, practice, 'p1', ['startPracticeSessionV2', 'practiceSessionProblemV2']],
  [
    'a player whose session cannot begin gets a single problem',
    true,
    { startPracticeSessionV2: refused },
    'p9',
    ['startPracticeSessionV2', 'nextPracticeProblem'],
  ],
])('%s', async (_, isSignedIn, answers, id, operations) => {
  const { service, names } = backend({ ...answers, nextPracticeProblem: single })
  const problem = await chooseProblemSource(service, { startPractice: true, difficulty: '9k' }, isSignedIn)
  expect(problem.id).toBe(id)
  expect(names()).toEqual(operations)
})

test("the day's own problem is asked for by its name", async () => {
  const { service, sent } = backend({
    dailyProblem: data('dailyProblem', { id: '7', slug: 'today' }),
    nextPracticeProblem: single,
  })
  expect((await chooseProblemSource(service, { problem: 'daily' }, true)).id).toBe('p9')
  expect(inputOf(sent[1]!)).toMatchObject({ problem: 'today' })
})
