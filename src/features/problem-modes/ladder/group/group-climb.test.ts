import { observable, runInAction } from 'mobx'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { JsonMap } from '#core/json.ts'
import { noAnswer, refusal, type SentRequest, type TestAnswer, testBackend } from '#core/net/test-backend.ts'
import { Outboxes } from '#core/outbox.ts'
import { memoryFiles } from '#core/platform/files.ts'
import { testEnvelope } from '#core/problems/test-problem.ts'
import type { Viewer } from '#features/account/viewer.ts'
import { ladderSending } from '../completions.ts'
import { LadderService } from '../ladder-service.ts'
import { GroupClimb } from './group-climb.ts'
import { TakeDown } from './take-down.ts'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

const ann = { id: 'ann', internalCapabilities: new Set(['LADDER_PROBLEM_OFFLINE']) } as Partial<Viewer> as Viewer
const quota = { mode: 'LIMITED', limit: 10, used: 1, remaining: 9, resetsAt: null }

/** A server with a group of three problems, which a test can have answer otherwise. */
function server({ solvedMask = 0, passed = false } = {}) {
  const answers: Record<string, (input: JsonMap) => TestAnswer> = {
    startLadderGroup: () => ({
      sessionId: 's1',
      playPreferences: { advanceMode: 'AUTO_COUNTDOWN', countdownSeconds: 3 },
      hintQuota: { ...quota, used: 0, remaining: 10 },
      group: {
        id: 'r1.4',
        releaseId: 'r1',
        totalGroups: 9,
        groupNo: 4,
        requiredMask: 0b1011,
        progress: { solvedMask, passed, answerUsed: false, version: 1 },
        slots: [0, 1, 3].map((slotNo) => ({ slotNo, problem: testEnvelope() })),
      },
    }),
    completeLadderProblem: ({ slotNo }) => {
      solvedMask |= 1 << (slotNo as number)
      passed = (solvedMask & 0b1011) === 0b1011
      const progress = { solvedMask, passed, answerUsed: false, version: 2 }
      return { groupNo: 4, highestPassed: passed ? 4 : 3, currentGroup: passed ? 5 : 4, progress }
    },
    requestLadderHint: () => ({ granted: true, alreadyGranted: false, quota }),
    updateLadderPlayPreferences: ({ advanceMode }) => ({ advanceMode: advanceMode as string, countdownSeconds: 3 }),
  }
  const backend = testBackend(async ({ operationName, variables }: SentRequest) => {
    const answer = answers[operationName]!((variables.input ?? variables) as JsonMap)
    return typeof answer === 'object' && 'errors' in answer ? answer : { data: { [operationName]: answer } }
  })
  const sentOf = (name: string) =>
    backend.sent
      .filter(({ operationName }) => operationName === name)
      .map(({ variables }) => variables.input as JsonMap)
  return { answers, api: backend.api, sentOf }
}

/** The page of a group, on a device that may have kept something. */
async function open({ api }: ReturnType<typeof server>, files = memoryFiles()) {
  const session = observable(
    {
      viewer: ann,
      refreshViewer: vi.fn(async () => {}),
      get playerId() {
        return this.viewer.id
      },
    },
    {},
    { deep: false },
  )
  const outboxes = new Outboxes({ api, files, reconnection: { listen: () => () => {} }, session })
  const services = {
    ladder: new LadderService(api),
    completions: outboxes.open('ladder', ladderSending),
    mistakes: { add: vi.fn(async () => undefined) },
    session,
    sounds: { play: vi.fn() },
    coach: { start: () => () => {}, tell: vi.fn(), tellSolved: vi.fn() } as never,
    tell: vi.fn(),
  }
  const climb = new GroupClimb(4, services)
  const leave = climb.start()
  await settle()
  return { climb, leave, services, files }
}

const settle = () => vi.advanceTimersByTimeAsync(1)

/** The test problem: row 2 column 3, an answer, row 3 column 5. */
async function solve(climb: GroupClimb) {
  climb.player!.tap(3, 2)
  await vi.advanceTimersByTimeAsync(400)
  climb.player!.tap(5, 3)
  await settle()
  expect(climb.player!.state).toBe('solved')
}

test('a group is climbed problem by problem, and passed once the server says so', async () => {
  const backend = server()
  const { climb } = await open(backend)
  expect([0, 1, 2].map(climb.canOpen)).toEqual([true, false, false])
  await solve(climb)
  expect([climb.afterSolve, climb.toNext.seconds, climb.solvedMask]).toEqual(['goOn', 3, 1])
  await vi.advanceTimersByTimeAsync(2000)
  expect([climb.index, climb.toNext.seconds]).toEqual([0, 1])
  await vi.advanceTimersByTimeAsync(1000)
  expect(climb.index).toBe(1)

  await climb.setAdvanceMode('confirm')
  await solve(climb)
  await vi.advanceTimersByTimeAsync(9000)
  expect([climb.index, climb.toNext.seconds]).toEqual([1, 0])
  climb.goOn()
  await solve(climb)
  // Who reports the last problem isn't torn away from that.
  climb.openReport(true)
  await vi.advanceTimersByTimeAsync(1200)
  expect([climb.index, climb.afterSolve, climb.isPassed]).toEqual([2, 'saving', false])
  climb.openReport(false)
  expect(climb.isPassed).toBe(true)

  const sent = backend.sentOf('completeLadderProblem')
  expect(sent.map(({ slotNo }) => slotNo)).toEqual([0, 1, 3])
  expect(sent[0]).toMatchObject({
    sessionId: 's1',
    problemRevision: expect.any(Number),
    idempotencyKey: expect.stringMatching(/^l\d{16}_0$/),
    answerPath: [
      { row: 2, col: 3, pass: false },
      { row: 3, col: 5, pass: false },
    ],
  })
})

test('a passed group is climbed again without telling the server', async () => {
  const backend = server({ solvedMask: 0b1011, passed: true })
  const { climb } = await open(backend)
  for (const index of [0, 1, 2]) {
    expect([climb.index, climb.isPassed]).toEqual([index, false])
    await solve(climb)
    climb.goOn()
  }
  await vi.advanceTimersByTimeAsync(1200)
  expect(climb.isPassed).toBe(true)
  expect(backend.sentOf('completeLadderProblem')).toEqual([])
})

test('what could not be sent stays on the device and goes out before the group is opened again', async () => {
  const backend = server()
  const complete = backend.answers.completeLadderProblem!
  backend.answers.completeLadderProblem = () => {
    throw noAnswer
  }
  const { climb, leave, services, files } = await open(backend)
  await solve(climb)
  expect(services.tell).toHaveBeenCalledWith('failedToSaveProgress', expect.any(Function))
  await vi.advanceTimersByTimeAsync(3000)
  await solve(climb)
  expect(climb.solvedMask).toBe(0b11)
  leave()

  backend.answers.completeLadderProblem = complete
  const { climb: later } = await open(backend, files)
  expect([later.index, later.solvedMask]).toEqual([2, 0b11])
  const keys = backend.sentOf('completeLadderProblem').map(({ idempotencyKey }) => idempotencyKey)
  expect(new Set(keys).size).toBe(2)
  expect(keys.slice(-2)).toEqual([...new Set(keys)])
})

test('the last problem can be saved once more when that failed', async () => {
  const backend = server({ solvedMask: 0b11 })
  const complete = backend.answers.completeLadderProblem!
  backend.answers.completeLadderProblem = () => refusal('INTERNAL_ERROR', { httpStatus: 500 })
  const { climb } = await open(backend)
  await solve(climb)
  await vi.advanceTimersByTimeAsync(1200)
  expect([climb.afterSolve, climb.isPassed]).toEqual(['saveFailed', false])
  backend.answers.completeLadderProblem = complete
  await climb.saveAgain()
  expect(climb.isPassed).toBe(true)
})

test('a problem that the server has changed is dropped, and the group opened anew', async () => {
  const backend = server()
  backend.answers.completeLadderProblem = () => refusal('LADDER_PROBLEM_REVISION_MISMATCH')
  const { climb, services } = await open(backend)
  climb.player!.tap(3, 2)
  await vi.advanceTimersByTimeAsync(400)
  climb.player!.tap(5, 3)
  await settle()
  expect(services.tell.mock.calls).toEqual([['thisProblemWasJustUpdatedTry']])
  expect([climb.solvedMask, climb.index, climb.player!.state]).toEqual([0, 0, 'solving'])
  expect(services.completions.waiting).toEqual([])
})

test('another player on the same device sends nothing of the first one', async () => {
  const backend = server()
  backend.answers.completeLadderProblem = () => {
    throw noAnswer
  }
  const { climb, services } = await open(backend)
  await solve(climb)
  const count = backend.sentOf('completeLadderProblem').length
  runInAction(() => {
    services.session.viewer = { ...ann, id: 'bob' }
  })
  await services.completions.retry()
  expect(backend.sentOf('completeLadderProblem')).toHaveLength(count)
})

test('a mistake is owned up to, told once, and the clock begins anew', async () => {
  const { climb, services } = await open(server())
  const player = climb.player!
  await vi.advanceTimersByTimeAsync(5000)
  expect(player.clock.seconds).toBe(55)
  for (const _ of [1, 2]) {
    player.tap(0, 0)
    expect([player.state, player.toPlay, player.message]).toEqual(['mistaken', null, 'thatMoveDoesNotWorkConfirm'])
    await vi.advanceTimersByTimeAsync(5000)
    player.tryAgain()
  }
  expect([player.clock.seconds, player.wrongCount]).toEqual([60, 2])
  expect(services.mistakes.add).toHaveBeenCalledTimes(1)
  expect(services.mistakes.add).toHaveBeenCalledWith(
    expect.objectContaining({
      source: 'LADDER',
      referenceId: 's1',
      slotNo: 0,
      answerPath: [{ row: 0, col: 0, pass: false }],
    }),
  )

  // A refuted line is played to its bitter end.
  player.tap(3, 4)
  await vi.advanceTimersByTimeAsync(400)
  expect([player.state, player.wrongCount]).toEqual(['mistaken', 3])
  player.tryAgain()
  await vi.advanceTimersByTimeAsync(60_000)
  expect([player.state, player.verdict?.title]).toEqual(['mistaken', 'timeIsUp'])
})

test('a forbidden move is marked for a moment and changes nothing', async () => {
  const { climb } = await open(server())
  const player = climb.player!
  const [taken] = player.stones
  player.tap(taken!.column, taken!.row)
  expect([player.state, player.verdict?.title, player.wrongCount]).toEqual(['solving', 'cannotPlayHere', 1])
  await vi.advanceTimersByTimeAsync(1500)
  expect(player.message).toBeUndefined()
})

test('moves are tried freely while the problem waits as it was', async () => {
  const { climb } = await open(server())
  const player = climb.player!
  await climb.askHint()
  const before = { stones: player.stones, answer: player.shownAnswer }
  player.explore()
  expect([player.shownAnswer.hint, climb.canHint]).toEqual([undefined, false])
  player.tap(0, 0)
  player.tap(1, 0)
  await vi.advanceTimersByTimeAsync(90_000)
  expect([player.stones.length, player.clock.seconds]).toEqual([before.stones.length + 2, 60])
  player.endTryPlay()
  expect({ stones: player.stones, answer: player.shownAnswer }).toEqual(before)
})

test('a hint comes from the quota, and only to the board that asked for it', async () => {
  const backend = server()
  const { climb } = await open(backend)
  await climb.askHint()
  expect(climb.player!.shownAnswer.hint).toMatchObject({ row: 2, column: 3 })
  expect(climb.hintQuota?.remaining).toBe(9)

  climb.restart()
  const asking = climb.askHint()
  climb.player!.tap(3, 2)
  await asking
  expect(climb.player!.shownAnswer.hint).toBeUndefined()

  await vi.advanceTimersByTimeAsync(400)
  climb.restart()
  backend.answers.requestLadderHint = () => ({ granted: false, quota: { ...quota, remaining: 0 } })
  await climb.askHint()
  expect([climb.player!.usedHelp, climb.hintQuota?.remaining]).toEqual([false, 0])
  backend.answers.requestLadderHint = () => 500
  await climb.askHint()
  expect(climb.player!.message).toBe('couldNotGetAHintCheck')
})

test('a setting that cannot be kept is taken back', async () => {
  const backend = server()
  backend.answers.updateLadderPlayPreferences = () => 500
  const { climb, services } = await open(backend)
  await solve(climb)
  await climb.setAdvanceMode('confirm')
  expect([climb.preferences.advanceMode, climb.toNext.seconds]).toEqual(['autoCountdown', 3])
  expect(services.tell).toHaveBeenCalledWith('couldNotSaveTheNextProblem')
})

test('staff take a problem off the ladder; without an answer the same request is sent again', async () => {
  const backend = server()
  const { climb, services } = await open(backend)
  const takeDown = new TakeDown(climb, services)
  backend.answers.previewCurrentLadderProblemOffline = () => ({ problemId: 'p', canOffline: true })
  backend.answers.offlineCurrentLadderProblem = () => 500
  takeDown.open()
  await vi.advanceTimersByTimeAsync(5000)
  expect([takeDown.preview?.canOffline, climb.player!.clock.seconds, climb.player!.toPlay]).toEqual([true, 60, null])
  await takeDown.confirm('Other: twice there')
  expect(services.tell).toHaveBeenLastCalledWith('couldNotTakeTheProblemOffline', expect.any(Function))
  expect(climb.isHeld).toBe(false)

  backend.answers.offlineCurrentLadderProblem = () => ({ disabledSlotCount: 1, affectedUserCount: 2 })
  await takeDown.send()
  const [first, second] = backend.sentOf('offlineCurrentLadderProblem')
  expect(second).toEqual(first)
  expect(first).toMatchObject({
    slotNo: 0,
    reason: 'Other: twice there',
    idempotencyKey: expect.stringMatching(/^offline_\d+_0$/),
  })
  expect(takeDown.pending).toBeUndefined()

  backend.answers.offlineCurrentLadderProblem = () => refusal('INTERNAL_CAPABILITY_REQUIRED')
  takeDown.open()
  await takeDown.confirm('Other')
  expect(services.session.refreshViewer).toHaveBeenCalled()
  expect(services.tell).toHaveBeenLastCalledWith('couldNotTakeTheProblemOffline', undefined)
})
