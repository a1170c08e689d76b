import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { pause } from '#core/alarm.ts'
import { en } from '#core/l10n/messages/en.ts'
import { sayIn } from '#core/l10n/say.ts'
import { ApiRequestError } from '#core/net/failure.ts'
import { parseProblemContentEnvelope } from '#core/problems/move-graph.ts'
import { moveGraphToProblem, type Problem, withSessionPosition } from '#core/problems/problem.ts'
import { testEnvelope } from '#core/problems/test-problem.ts'
import { PuzzleCoach } from '../player/puzzle-coach.ts'
import type { ProblemRequest } from '../problem-source.ts'
import { NoPracticeProblem } from '../service.ts'
import type { Attempts } from './attempt.ts'
import { PracticeSession } from './practice-session.ts'

const problemAt = (positionNo: number): Problem => {
  const envelope = parseProblemContentEnvelope(
    testEnvelope({ problemId: `p${positionNo}`, variantKey: `p${positionNo}:0` }),
  )
  return withSessionPosition(moveGraphToProblem(envelope), {
    sessionId: 's1',
    sessionKind: 'PRACTICE',
    positionNo,
    problemCount: 3,
    problemRevision: 1,
    variantKey: `p${positionNo}:0`,
    payloadHash: 'b',
    idempotencyKey: `key ${positionNo}`,
  })
}

function open({ isGuest = false, request = { startPractice: true, difficulty: '15k' } as ProblemRequest } = {}) {
  const problems = {
    startPracticeSession: vi.fn(async () => problemAt(0)),
    fetchSessionProblem: vi.fn(async ({ positionNo }: { positionNo: number }) => problemAt(positionNo)),
    fetchNextPracticeProblem: vi.fn(
      async (): Promise<Problem | undefined> => ({
        ...problemAt(7),
        sessionPosition: undefined,
      }),
    ),
  }
  type Answers = Attempts['session']['add']
  const answers = vi.fn<Answers>(async (input) => ({ key: '', input }))
  const single = vi.fn<Attempts['single']['add']>(async (input) => ({ key: '', input }))
  const settings = {
    fetch: vi.fn(async () => ({ autoAdvanceInProblems: true, problemMovePlacementMode: 'DIRECT' })),
    update: vi.fn(async () => ({})),
  }
  const haptics = { play: vi.fn() }
  const session = new PracticeSession(request, undefined, {
    problems: problems as never,
    attempts: { single: { add: single }, session: { add: answers } },
    settings: settings as never,
    session: { viewer: isGuest ? undefined : ({ id: '1' } as never) },
    haptics,
    board: { appearance: { board3d: false } },
    sounds: { play: vi.fn() },
    tell: vi.fn(),
    newAi: () => ({ open: async () => true, follow() {}, close() {} }) as never,
    coach: new PuzzleCoach({ start: () => () => {}, endOwnSpeech: () => {}, submitSpeechRequest: () => false }),
  })
  const leave = session.start()
  const play = async (row: number, column: number, milliseconds = 600) => {
    session.player!.tap(column, row)
    await vi.advanceTimersByTimeAsync(milliseconds)
  }
  const solve = async () => {
    await play(2, 3)
    await play(3, 5, 0)
  }
  return { session, problems, answers, single, settings, haptics, play, solve, leave }
}

const settled = () => vi.advanceTimersByTimeAsync(0)

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

describe('a practice session', () => {
  it('goes from problem to problem by itself, and stops at the last one', async () => {
    const { session, answers, solve, haptics } = open()
    await settled()
    for (const expected of ['p0', 'p1', 'p2']) {
      expect(session.player?.problem.id).toBe(expected)
      await solve()
      await vi.advanceTimersByTimeAsync(1600)
    }
    expect([session.player?.problem.id, session.hasNext, session.streak]).toEqual(['p2', false, 3])
    expect([session.isEnded, session.isOver, session.results]).toEqual([false, true, [true, true, true]])
    expect(haptics.play.mock.calls.flat()).toEqual(['selection', 'light'])
    expect(answers.mock.calls.map(([, key]) => key)).toEqual(['key 0', 'key 1', 'key 2'])
  })

  it('tells in the end how each problem first went, and begins another one', async () => {
    const { session, play, solve } = open()
    await settled()
    await play(8, 8)
    session.restart()
    await play(8, 8)
    expect(session.missed).toHaveLength(1)
    session.player!.endTryPlay()
    await solve()
    session.next()
    await settled()
    session.next()
    await settled()
    await solve()
    session.end()
    expect([session.isEnded, session.results]).toEqual([true, [false, undefined, true]])
    await session.again()
    expect([session.isEnded, session.results, session.player?.problem.id]).toEqual([false, [], 'p0'])
  })

  it('has the next problem ready before it is asked for', async () => {
    const { session, problems } = open()
    await settled()
    problems.fetchSessionProblem.mockClear()
    session.next()
    await Promise.resolve()
    await settled()
    expect(session.player?.problem.id).toBe('p1')
    expect(problems.fetchSessionProblem.mock.calls).toMatchObject([[{ positionNo: 2 }]])
  })

  it('counts a problem as it first went, and shows the solution once that is kept', async () => {
    const { session, answers, play, solve } = open()
    await settled()
    answers.mockResolvedValue(undefined)
    await play(8, 8, 0)
    session.player!.endTryPlay()
    expect(session.canShowSolution).toBe(true)
    await solve()
    expect(answers.mock.calls.map(([{ answerPath }]) => answerPath)).toEqual([[{ row: 8, column: 8 }]])
    expect([session.streak, session.canShowSolution]).toEqual([0, true])
  })

  it('shows a problem anew that was changed on the server', async () => {
    const { session, answers, solve } = open()
    await settled()
    const refusal = new ApiRequestError('badResponse', 'refused', {} as never, {
      status: 409,
      headers: {} as never,
      body: { code: 'PROBLEM_PRESENTATION_MISMATCH' },
    })
    answers.mockImplementationOnce(async (input) => ({ key: '', input, refusal }))
    await solve()
    await settled()
    expect([session.player?.state, session.message]).toEqual(['solving', 'thisProblemWasJustUpdatedTry'])
    expect(answers).toHaveBeenCalledTimes(1)
  })

  it('does not lead back to a problem that was changed on the server', async () => {
    const { session, problems, answers, solve } = open()
    await settled()
    const refusal = Object.assign(new Error('refused'), { code: 'PROBLEM_PRESENTATION_MISMATCH' })
    answers.mockImplementationOnce(async (input) => ({ key: '', input, refusal }))
    problems.fetchSessionProblem.mockImplementationOnce(() => pause(2000).then(() => problemAt(0)))
    await solve()
    await vi.advanceTimersByTimeAsync(3000)
    expect([session.player?.problem.id, session.message]).toEqual(['p1', undefined])
  })

  it.each([
    ['a hint', (session: PracticeSession) => session.showHint()],
    ['a new start', (session: PracticeSession) => session.restart()],
    [
      'a look at what the engine would play',
      async ({ player }: PracticeSession) => {
        await player!.askAi()
        player!.endTryPlay()
      },
    ],
  ])('ends a streak with %s', async (_, act) => {
    const { session, solve } = open()
    await settled()
    await solve()
    await vi.advanceTimersByTimeAsync(1600)
    await act(session)
    await solve()
    expect([session.streak, session.isPerfect, session.player?.state]).toEqual([0, false, 'solved'])
  })

  it('ends a streak with a wrong move, and says so whatever has come of it', async () => {
    const { session, play, solve } = open()
    await settled()
    for (const _ of [1, 2]) {
      await solve()
      await vi.advanceTimersByTimeAsync(1600)
    }
    // The opponent answers this one.
    await play(4, 3, 100)
    expect([session.streak, session.message]).toEqual([0, undefined])
    await vi.advanceTimersByTimeAsync(500)
    expect(sayIn(en, 'en', session.message!)).toMatch(/^Streak reset, keep going! Another move/)
    session.restart()
    await play(4, 3)
    expect(sayIn(en, 'en', session.message!)).toMatch(/^Another move/)
  })

  it('waits with the next problem while the player looks at the options of this one', async () => {
    const { session, solve } = open()
    await settled()
    await solve()
    session.openOptions(true)
    await vi.advanceTimersByTimeAsync(5000)
    session.openOptions(false)
    expect(session.player?.problem.id).toBe('p0')
  })

  it('tells apart that there is no problem and that it did not come', async () => {
    const { session, problems } = open()
    await settled()
    problems.startPracticeSession.mockRejectedValueOnce(new NoPracticeProblem())
    await session.load()
    expect([session.hasNoProblem, session.failure]).toEqual([true, 'noProblemsAreAvailableForThis'])
    problems.startPracticeSession.mockRejectedValueOnce(new Error('broken'))
    problems.fetchNextPracticeProblem.mockRejectedValueOnce(new Error('broken'))
    await session.load()
    expect([session.hasNoProblem, session.failure]).toEqual([false, 'failedToLoadProblem'])
    await session.load()
    expect(session.failure).toBeUndefined()
  })

  it('keeps how the player likes to solve', async () => {
    const { session, settings, play } = open()
    await settled()
    session.setAutoNext(false)
    session.setConfirmsMoves(true)
    expect(settings.update.mock.calls).toEqual([
      [{ autoAdvanceInProblems: false }],
      [{ problemMovePlacementMode: 'CONFIRM' }],
    ])
    await play(2, 3)
    await play(3, 5)
    await vi.advanceTimersByTimeAsync(5000)
    expect(session.player?.problem.id).toBe('p0')
  })
})

describe('a guest', () => {
  it('practises without a session, keeps nothing, and sees the solution after the first try', async () => {
    const { session, single, problems, settings, play } = open({ isGuest: true })
    await settled()
    expect(problems.startPracticeSession).not.toHaveBeenCalled()
    expect(settings.fetch).not.toHaveBeenCalled()
    await play(8, 8)
    session.player!.endTryPlay()
    expect(session.canShowSolution).toBe(true)
    expect(single).not.toHaveBeenCalled()
    expect(session.hasNext).toBe(true)
  })
})
