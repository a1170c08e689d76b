import { QueryObserver } from '@tanstack/react-query'
import { afterEach, describe, expect, it, onTestFinished, vi } from 'vitest'
import { Container } from '#core/container.ts'
import { Events } from '#core/events.ts'
import { apiClientProvider, type CarriedOut } from '#core/net/api-client.ts'
import { memoryPreferences } from '#core/platform/preferences.ts'
import { parseProblemSummary } from '#core/problems/lists.ts'
import { sessionControllerProvider } from '#features/account/session.ts'
import { earnsProgress } from '#features/gold/earning.ts'
import { queryClientProvider } from '#ui/query-client.ts'
import type { ProblemAttempt } from '../service.ts'
import { followProgress } from './follow-progress.ts'
import { progressSnapshots } from './snapshots.ts'
import { buildProgressSummary, progressRankText, recentlySolvedKeys } from './summary.ts'

const attempt = (problemId: string, result: string, day: number): ProblemAttempt => ({
  id: day,
  problemId,
  problemSlug: '',
  result,
  attemptedAt: `2026-05-0${day}T10:00:00Z`,
})

const levels = [
  { level: '30k', total: 10, solved: 12 },
  { level: '29k', total: 0, solved: 0 },
  { level: '28k', total: 20, solved: 5 },
]
const attempts = [
  attempt('a', 'solved', 1),
  attempt('b', 'failed', 2),
  attempt('c', 'correct', 3),
  attempt('a', 'solved', 5),
  attempt('', 'solved', 6),
]
const known = ['a', 'c'].map((id) => parseProblemSummary({ id }))
const summary = buildProgressSummary({ levels, streakDays: 3 }, attempts, known)

describe('the progress of a player', () => {
  it('counts problems once, and shows those solved last', () => {
    expect(summary).toMatchObject({
      rank: '30k',
      totalSolved: 15,
      totalAttempted: 3,
      totalProblems: 30,
      currentStreak: 3,
      difficultyProgress: [
        { difficulty: '30k', total: 10, solved: 10 },
        { difficulty: '28k', total: 20, solved: 5 },
      ],
    })
    expect(summary.recentSolved.map(({ id }) => id)).toEqual(['a', 'c'])
    expect(buildProgressSummary({ levels, streakDays: 0 }, undefined, []).totalAttempted).toBeUndefined()
  })

  it('counts the problems themselves where the backend counts no grades', () => {
    const problems = ['5k', 'HARD', 'EASY', '5k'].map((difficulty, id) =>
      parseProblemSummary({ id: `${id}`, difficulty }),
    )
    const solved = [attempt('0', 'solved', 1), attempt('2', 'failed', 2)]
    expect(buildProgressSummary({ levels: [], streakDays: 0 }, solved, problems)).toMatchObject({
      totalSolved: 1,
      totalProblems: 4,
      difficultyProgress: [
        { difficulty: 'EASY', total: 1, solved: 0 },
        { difficulty: 'HARD', total: 1, solved: 0 },
        { difficulty: '5k', total: 2, solved: 1 },
      ],
    })
  })

  it('remembers six problems at the most', () => {
    const many = Array.from({ length: 9 }, (_, index) => attempt(`${index}`, 'solved', index + 1))
    expect(recentlySolvedKeys(many)).toEqual(['8', '7', '6', '5', '4', '3'])
  })

  it.each([
    [0, [], '30k'],
    [84, ['8k', '30k'], '8k'],
    [58, ['4-6d'], '1k'],
    [4000, ['4-6d'], '4d'],
  ])('%i solved problems, ten of %j each, make %s', (solved, grades, rank) => {
    const practised = grades.map((difficulty) => ({ difficulty, total: 40, solved: 10 }))
    expect(progressRankText(solved, [...practised, { difficulty: '9d', total: 40, solved: 9 }])).toBe(rank)
  })

  it.each([
    ['submitProblemAttemptV2', { outcome: 'CORRECT' }, true],
    ['submitProblemAttemptV2', { outcome: 'WRONG' }, false],
    ['completeDailyProblemSlot', { alreadyCompleted: true }, false],
    ['completeLadderProblem', {}, true],
    ['toString', {}, false],
  ])('%s with %j earns it: %s', (operation, data, earns) => expect(earnsProgress(operation, data)).toBe(earns))
})

it('is kept on the device as a whole', async () => {
  const preferences = memoryPreferences()
  await progressSnapshots(preferences).write('me', summary)
  expect(await progressSnapshots(preferences).read('me')).toEqual(summary)
})

describe('numbers on a page', () => {
  afterEach(() => void vi.useRealTimers())

  it('are asked for anew after a success, and again 15 seconds later when they did not come', async () => {
    vi.useFakeTimers()
    const answers = new Events<CarriedOut>()
    const container = new Container()
      .set(apiClientProvider, { answers } as never)
      .set(sessionControllerProvider, { viewer: {} } as never)
    const stop = followProgress(container.get)
    const load = vi.fn(async () => 'numbers')
    const client = container.get(queryClientProvider)
    onTestFinished(new QueryObserver(client, { queryKey: ['mei', 'progress'], queryFn: load }).subscribe(() => {}))
    const askedIn = async (milliseconds: number) => {
      await vi.advanceTimersByTimeAsync(milliseconds)
      return load.mock.calls.splice(0).length
    }
    const solve = (outcome: string) =>
      answers.emit({ operation: 'submitProblemAttemptV2', data: { outcome }, outdates: [] })
    expect(await askedIn(0)).toBe(1)

    solve('WRONG')
    expect(await askedIn(60_000)).toBe(0)
    load.mockRejectedValue(new Error('no connection'))
    solve('CORRECT')
    expect([await askedIn(14_000), await askedIn(1_000)]).toEqual([1, 1])
    load.mockResolvedValue('numbers')
    expect([await askedIn(15_000), await askedIn(60_000)]).toEqual([1, 0])

    load.mockRejectedValue(new Error('no connection'))
    solve('CORRECT')
    expect(await askedIn(0)).toBe(1)
    stop()
    expect(await askedIn(60_000)).toBe(0)
  })
})
