import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { Problem } from '#core/problems/problem.ts'
import type { StageAttempt } from '../challenge-modes.ts'
import { StagePlay, withResults } from './stage-play.ts'

const stage = { id: 4, title: '', problemCount: 3, maxLives: 3, difficultyFilter: '', bestStars: 0, passed: false }

async function open({ isGuest = false, maxLives = 3 } = {}) {
  const modes = {
    fetchChallengeStageProblems: vi.fn(async () => ['a', 'b', 'c'].map((id) => ({ id }) as Problem)),
  }
  const results = { add: vi.fn(async (input: StageAttempt) => ({ key: '', input, answer: 20 })) }
  const play = new StagePlay(modes, results, { viewer: isGuest ? undefined : ({ id: '1' } as never) })
  await play.play({ ...stage, maxLives })
  const solve = async () => {
    play.solved([{ column: 1, row: 2 }])
    play.solved([{ column: 1, row: 2 }])
    await vi.advanceTimersByTimeAsync(900)
  }
  return { play, results, solve }
}

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

it.each([
  [0, 3],
  [1, 2],
  [4, 1],
])('a stage cleared with %i mistakes brings %i stars', async (mistakes, stars) => {
  const { play, results, solve } = await open({ maxLives: 9 })
  for (let made = 0; made < mistakes; made++) play.mistake()
  for (const id of ['a', 'b', 'c']) {
    expect(play.problem?.id).toBe(id)
    await solve()
  }
  expect([play.phase, play.stars, play.solvedCount, play.coins]).toEqual(['cleared', stars, 3, 20])
  expect(results.add.mock.calls).toMatchObject([
    [{ stageId: 4, score: 3, maxScore: 3, stars, answerPaths: Array(3).fill([{ row: 2, col: 1, pass: false }]) }],
  ])
})

it('ends with the last life; a solved problem gives one back, never more than there were', async () => {
  const { play, results, solve } = await open()
  await solve()
  expect(play.lives).toBe(3)
  play.mistake()
  play.mistake()
  expect(play.lives).toBe(1)
  play.mistake()
  play.mistake()
  await vi.advanceTimersByTimeAsync(1200)
  expect(play.phase).toBe('failed')
  expect(results.add.mock.calls).toMatchObject([[{ stars: 0, livesRemaining: 0, passed: false }]])
})

it('is kept as soon as its last problem is solved, and a mistake after that changes nothing', async () => {
  const { play, results, solve } = await open()
  await solve()
  await solve()
  play.solved([{ column: 1, row: 2 }])
  play.mistake()
  play.start()()
  await vi.advanceTimersByTimeAsync(2000)
  expect([play.mistakeCount, results.add.mock.calls]).toMatchObject([0, [[{ passed: true, stars: 3 }]]])
})

it('keeps nothing of a guest, who needs an account from the fourth stage on', async () => {
  const { play, results, solve } = await open({ isGuest: true, maxLives: 0 })
  expect([play.needsAccount(stage), play.needsAccount({ ...stage, id: 3 }), play.lives]).toEqual([true, false, 5])
  for (let solved = 0; solved < 3; solved++) await solve()
  expect(play.phase).toBe('cleared')
  expect(results.add).not.toHaveBeenCalled()
})

it('shows the stars that the server has not heard of yet', () => {
  const attempt = (stars: number) => ({ stageId: 4, stars, passed: stars > 0 }) as StageAttempt
  const known = { ...stage, bestStars: 2 }
  expect(withResults([attempt(1), attempt(3)])(known)).toMatchObject({ bestStars: 3, passed: true })
  expect(withResults([attempt(3)])({ ...known, id: 5 })).toMatchObject({ bestStars: 2, passed: false })
})
