/*
 * Runs outboxes against a pretended server, with files in memory and a clock that the tests move.
 * Each test steers the server by `isAway` and `answer`, then compares `done`, the stages in the
 * order in which they first counted, with what the outbox shows. Windows of one world share files,
 * session and backend but not the letters in memory, so a new window stands for a restart.
 */
import { observable, runInAction } from 'mobx'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { Events } from './events.ts'
import { jsonMapOrEmpty, readInt, readMap } from './json.ts'
import { gql } from './net/document.ts'
import { accessToken, noAnswer, refusal, type TestAnswer, testBackend } from './net/test-backend.ts'
import { Outboxes } from './outbox.ts'
import { memoryFiles } from './platform/files.ts'

const operation = gql`mutation tellOfStage($input: Stage!) { tellOfStage(input: $input) { coins } }`
const parse = (value: unknown) => readInt(readMap(value).coins)

/** A server that does each thing once, and devices with windows on it. */
function world(token?: string) {
  const coins = new Map<unknown, number>()
  const server = { answer: undefined as TestAnswer | undefined, isAway: false, done: [] as unknown[] }
  const backend = testBackend(
    async ({ variables }) => {
      if (server.isAway) throw noAnswer
      if (server.answer) return server.answer
      const { stage, idempotencyKey } = jsonMapOrEmpty(variables.input)
      // A new key is pushed before its coins are worked out, so the first stage earns 10 and the
      // third 30. A repeated key gets its old number again and adds nothing to `done`.
      if (!coins.has(idempotencyKey)) server.done.push(stage)
      coins.set(idempotencyKey, coins.get(idempotencyKey) ?? 10 * server.done.length)
      return { data: { tellOfStage: { coins: coins.get(idempotencyKey) } } }
    },
    token ? { access_token: token } : {},
  )
  const files = memoryFiles()
  const session = observable({ playerId: 'ann' as string | undefined })
  const reconnection = new Events<void>()
  const openWindow = () => new Outboxes({ api: backend.api, files, reconnection, session })
  const openStages = (window = openWindow()) => window.open<{ stage: number }, number>('stages', { operation, parse })
  const signIn = (playerId: string | undefined) => runInAction(() => Object.assign(session, { playerId }))
  return { ...backend, server, files, reconnection, openWindow, openStages, signIn }
}

/**
 * One millisecond lets pending promises run on, but stays far below the 60 s after which an outbox
 * tries again by itself.
 */
const settle = () => vi.advanceTimersByTimeAsync(1)

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

test('the server hears how long ago something was done that waited for a network', async () => {
  const { server, openStages, openWindow, sent } = world()
  await openStages().add({ stage: 1 })
  server.isAway = true
  await openStages().add({ stage: 2 })
  await vi.advanceTimersByTimeAsync(7_200_000)
  server.isAway = false
  // This window is told no `Sending`: the letter in the file brings its own operation and
  // variables, and its `doneAt` gives the two hours. Stage 1 went out at once, below the 10 s that
  // count as now, so it bears no wait.
  await openWindow().open('stages').retry()
  expect(sent.at(0)?.extensions).toBeUndefined()
  expect(sent.at(-1)?.extensions).toEqual({ waitedMs: 7_200_000 })
})

test('what was done without a network goes out in its order when there is one, also after a restart', async () => {
  const { server, openStages, openWindow, reconnection, files } = world()
  const stages = openStages()
  expect(await stages.add({ stage: 1 })).toMatchObject({ input: { stage: 1 }, answer: 10 })

  server.isAway = true
  expect(await stages.add({ stage: 2 })).toBeUndefined()
  const third = stages.add({ stage: 3 })
  // True before anything is awaited: `keep` puts the letter in the queue and starts the run in the
  // same step.
  expect(stages.isSending).toBe(true)
  await third
  expect([stages.waiting, stages.isSending, stages.hasFailed]).toEqual([[{ stage: 2 }, { stage: 3 }], false, true])

  // The app begins anew, and nobody opens the stages.
  const later = openWindow()
  const stop = later.start()
  // The try made at the start has to fail while the server is away, so that the delivery is owed
  // to the reconnection.
  await settle()
  server.isAway = false
  reconnection.emit()
  await settle()
  expect(server.done).toEqual([1, 2, 3])
  expect(openStages(later).waiting).toEqual([])
  // The last letter takes its file with it; no empty list stays behind.
  expect((await files.list('support/outbox')).length).toBe(0)
  stop()
})

test.each<[name: string, answer: TestAnswer, isDropped: boolean]>([
  ['a refusal', refusal('STAGE_NOT_FOUND', { httpStatus: 404 }), true],
  ['a refusal of something else under the same key', refusal('IDEMPOTENCY_CONFLICT', { httpStatus: 409 }), true],
  ['an answer that cannot be read', { data: { tellOfStage: 'well' } }, true],
  ['a fault of the server', 500, false],
  ['a fault while it was done', refusal('INTERNAL_ERROR', { httpStatus: 500 }), false],
  ['the page of a hotel', '<html>Welcome</html>', false],
  ['too many commands', refusal('RATE_LIMITED', { httpStatus: 429 }), false],
  ['a session that has ended', refusal('UNAUTHENTICATED', { httpStatus: 401 }), false],
  ['an address to be confirmed', refusal('EMAIL_VERIFICATION_REQUIRED'), false],
])('%s: what waits is dropped or tried again', async (_, answer, isDropped) => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const { server, openStages } = world()
  const stages = openStages()
  server.answer = answer
  const settled = await stages.add({ stage: 1 })
  expect([settled !== undefined, stages.waiting.length]).toEqual(isDropped ? [true, 0] : [false, 1])
  // A dropped stage has no answer either: a refusal comes as `refusal`, and an unreadable answer
  // leaves both out.
  expect(settled?.answer).toBeUndefined()

  server.answer = undefined
  // As long as `retryAfter`, so a stage that was kept falls due again and goes ahead of stage 2.
  await vi.advanceTimersByTimeAsync(60_000)
  await stages.add({ stage: 2 })
  expect(server.done).toEqual(isDropped ? [2] : [1, 2])
})

test('what a full device does not keep is said to be so, and goes out all the same', async () => {
  const { server, openStages, files, reconnection, openWindow } = world()
  const window = openWindow()
  const stop = window.start()
  const stages = openStages(window)
  server.isAway = true
  await stages.add({ stage: 1 })
  expect(stages.isKept).toBe(true)
  // Only writing fails. Stage 1 lies in the file, stage 2 just in memory, where `read` leaves it
  // because it was done in this window and the file does not know it.
  vi.spyOn(files, 'write').mockRejectedValue(new DOMException('Full', 'QuotaExceededError'))
  await stages.add({ stage: 2 })
  expect([stages.waiting.length, stages.isKept]).toEqual([2, false])
  server.isAway = false
  reconnection.emit()
  await settle()
  expect([server.done, stages.isKept]).toEqual([[1, 2], true])
  stop()
})

test('two windows lose nothing of each other, and each hears its own answers', async () => {
  const { server, openStages, reconnection, openWindow } = world()
  server.isAway = true
  const windows = [openWindow(), openWindow()]
  const stops = windows.map((window) => window.start())
  const [first, second] = windows.map(openStages)
  const heard: unknown[] = []
  first!.settled.listen(({ input, answer }) => heard.push(['first', input.stage, answer]))
  second!.settled.listen(({ input, answer }) => heard.push(['second', input.stage, answer]))
  await first!.add({ stage: 1 })
  await second!.add({ stage: 2 })
  await first!.add({ stage: 3 })
  server.isAway = false
  reconnection.emit()
  await settle()
  expect(server.done).toEqual([1, 2, 3])
  // The window whose turn comes first sends all three from the file and so hears of the other's
  // stages too; hence no exact list. The other then sends its own again under the same keys and
  // gets the same coins.
  expect(heard).toEqual(
    expect.arrayContaining([
      ['first', 1, 10],
      ['first', 3, 30],
      ['second', 2, 20],
    ]),
  )
  expect([first!.waiting, second!.waiting]).toEqual([[], []])
  for (const stop of stops) stop()
})

test('nothing goes out in the name of somebody else', async () => {
  const { server, openStages, signIn, sent, api } = world(accessToken({ sub: 'ann' }))
  const stages = openStages()
  server.isAway = true
  await stages.add({ stage: 1 })
  server.isAway = false

  signIn('bob')
  // Ann's letter is not gone: `waiting` shows only those of the player who is here.
  expect(stages.waiting).toEqual([])
  await stages.retry()
  // Ann's token is still there when Bob's first result goes out.
  const before = sent.length
  await stages.add({ stage: 2 })
  // The request names Bob as its player while the token is Ann's, so it fails before anything is
  // sent, and his stage waits.
  expect(sent).toHaveLength(before)
  await api.tokens.saveTokens(accessToken({ sub: 'bob' }), 'r')
  await stages.retry()
  expect(server.done).toEqual([2])

  await api.tokens.saveTokens(accessToken({ sub: 'ann' }), 'r')
  signIn('ann')
  // No window was started, so signing in sends nothing by itself; it takes this call.
  await stages.retry()
  expect(server.done).toEqual([2, 1])
})
