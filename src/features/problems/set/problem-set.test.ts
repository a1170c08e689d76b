import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { Problem } from '#core/problems/problem.ts'
import { readProblemSetSettings } from '../payloads.ts'
import { ProblemSet } from './problem-set.ts'

async function open({ timeLimit, found = 30 }: { timeLimit?: number; found?: number } = {}) {
  const problems = {
    fetchProblemList: vi.fn(async ({ page }: { page: number }) =>
      Array.from({ length: page === 0 ? found : 0 }, (_, id) => ({ id: `${id}`, slug: '' }) as never),
    ),
    fetchNextPracticeProblem: vi.fn(async ({ problem }: { problem?: string }) => ({ id: problem }) as Problem),
  }
  const set = new ProblemSet({ title: '', problemCount: 10, rank: '10k', timeLimit }, problems as never)
  const leave = set.start()
  await vi.advanceTimersByTimeAsync(0)
  return { set, problems, leave }
}

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

it('counts the first answer to each of ten problems, and none that a hint gave away', async () => {
  const { set } = await open()
  const seen = new Set<string>()
  for (let index = 0; index < 10; index++) {
    seen.add(set.problem!.id)
    if (index % 3 === 0) set.mistake()
    set.solved([], { usedHelp: index === 8 })
    set.mistake()
    await vi.advanceTimersByTimeAsync(700)
  }
  expect([set.correct, set.wrong, set.missed.length]).toEqual([5, 4, 5])
  expect([set.state, seen.size, set.duration]).toEqual(['finished', 10, 7])
})

it('ends when the time is up, and starts afresh', async () => {
  const { set } = await open({ timeLimit: 300 })
  await vi.advanceTimersByTimeAsync(270_000)
  expect(set.clock.seconds).toBe(30)
  await vi.advanceTimersByTimeAsync(30_000)
  expect(set.state).toBe('finished')
  void set.begin()
  await vi.advanceTimersByTimeAsync(2000)
  expect([set.state, set.clock.seconds, set.index]).toEqual(['running', 298, 0])
})

it('goes on where it was after a gap in the network, and the clock with it', async () => {
  const { set, problems } = await open({ timeLimit: 300 })
  problems.fetchNextPracticeProblem.mockRejectedValue(new Error('no connection'))
  for (let index = 0; index < 2; index++) {
    set.solved([], { usedHelp: false })
    await vi.advanceTimersByTimeAsync(700)
  }
  expect(set.state).toBe('failed')
  const { seconds } = set.clock
  await vi.advanceTimersByTimeAsync(10_000)
  problems.fetchNextPracticeProblem.mockResolvedValue({ id: 'next' } as Problem)
  await set.retry()
  expect([set.state, set.index, set.correct, set.clock.seconds]).toEqual(['running', 2, 2, seconds])
})

it('says that there is nothing, or that it did not come', async () => {
  const { set, problems } = await open({ found: 0 })
  expect(set.state).toBe('empty')
  problems.fetchProblemList.mockRejectedValueOnce(new Error('no connection'))
  await set.begin()
  expect(set.state).toBe('failed')
})

it('reads what the page before hands over, and nothing else', () => {
  const settings = { title: 'a', problemCount: 10, rank: '5k' }
  expect(readProblemSetSettings({ ...settings, timeLimit: 300 })).toEqual({ ...settings, timeLimit: 300 })
  expect(readProblemSetSettings({ ...settings, timeLimit: null })).toEqual(settings)
  expect(readProblemSetSettings({ problemId: '3' })).toBeUndefined()
})
