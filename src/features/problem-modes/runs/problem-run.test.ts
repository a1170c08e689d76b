import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { Events } from '#core/events.ts'
import { ApiRequestError } from '#core/net/failure.ts'
import type { Settled } from '#core/outbox.ts'
import type { Problem } from '#core/problems/problem.ts'
import type { RunResult, RunScore } from '../challenge-modes.ts'
import { difficultyForCount, formatRunClock, ProblemRun, type RunMode } from './problem-run.ts'

async function open(mode: RunMode) {
  let count = 0
  const fetchProblem = vi.fn(async (difficulty: string) => ({ id: `p${++count}`, difficulty }) as Problem)
  const modes = {
    fetchBlitzBest: vi.fn(async () => 4),
    fetchEndlessBest: vi.fn(async () => 4),
    fetchBlitzProblem: fetchProblem,
    fetchEndlessProblem: fetchProblem,
    markBlitzProblemSeen: vi.fn(async () => {}),
  }
  const answer = { bestScore: 5, isNewRecord: true }
  const settled = new Events<Settled<RunScore, RunResult>>()
  const keep = async (input: RunScore, key = '') => settled.emit({ key, input, answer })
  const results = { settled, keep: vi.fn(keep) }
  const run = new ProblemRun(mode, { modes: modes as never, results, haptics: { play() {} } })
  const leave = run.start()
  await vi.advanceTimersByTimeAsync(0)
  if (mode === 'blitz') run.begin()
  await vi.advanceTimersByTimeAsync(0)
  const solve = async (times = 1) => {
    for (let done = 0; done < times; done++) {
      run.solved([], { usedHelp: false })
      run.solved([], { usedHelp: false })
      await vi.advanceTimersByTimeAsync(600)
    }
  }
  return { run, modes, results, fetchProblem, solve, leave }
}

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

it.each([
  [0, '15k'],
  [2, '15k'],
  [3, '14k'],
  [42, '1k'],
  [45, '1d'],
  [57, '5d'],
  [100, '5d'],
])('after %i problems comes %s', (count, difficulty) => expect(difficultyForCount(count)).toBe(difficulty))

it.each([
  [60_000, '01:00.0'],
  [9500, '00:09.5'],
  [0, '00:00.0'],
  [65_432, '01:05.4'],
])('%i milliseconds read %s', (milliseconds, text) => expect(formatRunClock(milliseconds)).toBe(text))

it('goes on after a hint, without a point for it', async () => {
  const { run, solve, fetchProblem } = await open('endless')
  await solve()
  run.solved([], { usedHelp: true })
  await vi.advanceTimersByTimeAsync(600)
  expect([run.score, fetchProblem.mock.calls.length]).toEqual([1, 3])
})

describe('a blitz', () => {
  it('ends when the time is up, and sends its result once', async () => {
    const { run, results } = await open('blitz')
    await vi.advanceTimersByTimeAsync(60_100)
    expect([run.state, run.bestScore, run.isNewRecord]).toEqual(['finished', 5, true])
    const result = { score: 0, highestDifficulty: '15k', durationMs: expect.any(Number) }
    expect(results.keep.mock.calls).toEqual([[result, expect.any(String)]])
  })

  it('gives time for solved problems, takes it for mistakes, and goes back to easy ones', async () => {
    const { run, modes, fetchProblem, solve } = await open('blitz')
    await solve(3)
    expect([run.score, run.difficulty]).toEqual([3, '14k'])
    expect(run.clock.left).toBeGreaterThan(60_000 + 9000 - 2000)
    run.mistake()
    expect(run.clock.left).toBeLessThan(60_000 + 4000)
    await vi.advanceTimersByTimeAsync(600)
    expect(fetchProblem.mock.lastCall).toEqual(['15k'])
    expect([run.highestDifficulty, modes.markBlitzProblemSeen.mock.calls.length]).toEqual(['14k', 5])
    for (let mistakes = 0; mistakes < 13; mistakes++) run.mistake()
    expect(run.state).toBe('finished')
  })

  it('ends without a problem left, and not the next run with it', async () => {
    const { run, fetchProblem } = await open('blitz')
    const none = new ApiRequestError('badResponse', '', {} as never, { status: 404, headers: {}, body: {} })
    fetchProblem.mockImplementationOnce(
      () => new Promise((_, refuse) => setTimeout(() => refuse(none), 5000)) as Promise<Problem>,
    )
    void run.fetch()
    run.begin()
    await vi.advanceTimersByTimeAsync(5000)
    expect(run.state).toBe('running')
    fetchProblem.mockRejectedValueOnce(none)
    await run.fetch()
    expect(run.state).toBe('finished')
  })
})

describe('an endless run', () => {
  it('goes on until the first mistake', async () => {
    const { run, results, solve } = await open('endless')
    await solve(7)
    run.mistake()
    run.mistake()
    await vi.advanceTimersByTimeAsync(1199)
    expect(run.state).toBe('running')
    await vi.advanceTimersByTimeAsync(1)
    expect(run.state).toBe('finished')
    expect(results.keep.mock.calls).toMatchObject([[{ score: 7, highestDifficulty: '13k' }, {}]])
    expect(run.isNewRecord).toBe(true)
  })

  it('also counts for who leaves it, once', async () => {
    const { results, solve, leave } = await open('endless')
    await solve(8)
    leave()
    leave()
    expect(results.keep.mock.calls).toMatchObject([[{ score: 8 }, {}]])
  })

  it('ends without an error for who is signed out in the middle of it', async () => {
    const { results, solve, leave } = await open('endless')
    const unheard = vi.fn()
    process.once('unhandledRejection', unheard)
    Object.assign(results, { keep: () => Promise.reject(new Error('Nobody can be named who did this')) })
    await solve()
    leave()
    vi.useRealTimers()
    await new Promise((done) => setTimeout(done))
    process.off('unhandledRejection', unheard)
    expect(unheard).not.toHaveBeenCalled()
  })

  it('is told as a record once the answer comes, not by that of an earlier run', async () => {
    const { run, results, solve } = await open('endless')
    results.keep.mockResolvedValue(undefined)
    const answer = { bestScore: 9, isNewRecord: true }
    await solve()
    run.mistake()
    await vi.advanceTimersByTimeAsync(1200)
    const [input, key] = results.keep.mock.lastCall!
    run.begin()
    run.mistake()
    results.settled.emit({ key: key!, input, answer })
    expect([run.bestScore, run.isNewRecord]).toEqual([9, false])
    results.settled.emit({ key: results.keep.mock.lastCall![1]!, input, answer })
    expect(run.isNewRecord).toBe(true)
  })
})
