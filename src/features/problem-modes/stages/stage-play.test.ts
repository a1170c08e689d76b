import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { Problem } from '#core/problems/problem.ts'
import { StagePlay } from './stage-play.ts'

const stage = { id: 4, title: '', problemCount: 3, maxLives: 3, difficultyFilter: '', bestStars: 0, passed: false }

async function open({ isGuest = false, maxLives = 3 } = {}) {
  const modes = {
    fetchChallengeStageProblems: vi.fn(async () => ['a', 'b', 'c'].map((id) => ({ id }) as Problem)),
    submitChallengeStage: vi.fn(async () => 20),
  }
  const outdateStages = vi.fn()
  const play = new StagePlay(modes as never, { viewer: isGuest ? undefined : ({ id: '1' } as never) }, outdateStages)
  await play.play({ ...stage, maxLives })
  const solve = async () => {
    play.solved()
    play.solved()
    await vi.advanceTimersByTimeAsync(900)
  }
  return { play, modes, outdateStages, solve }
}

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

it.each([
  [0, 3],
  [1, 2],
  [4, 1],
])('a stage cleared with %i mistakes brings %i stars', async (mistakes, stars) => {
  const { play, modes, outdateStages, solve } = await open({ maxLives: 9 })
  for (let made = 0; made < mistakes; made++) play.mistake()
  for (const id of ['a', 'b', 'c']) {
    expect(play.problem?.id).toBe(id)
    await solve()
  }
  expect([play.phase, play.stars, play.solvedCount, play.coins]).toEqual(['cleared', stars, 3, 20])
  expect(modes.submitChallengeStage.mock.calls).toMatchObject([[{ stageId: 4, score: 3, maxScore: 3, stars }]])
  expect(outdateStages).toHaveBeenCalledTimes(1)
})

it('ends with the last life; a solved problem gives one back, never more than there were', async () => {
  const { play, modes, solve } = await open()
  await solve()
  expect(play.lives).toBe(3)
  play.mistake()
  play.mistake()
  expect(play.lives).toBe(1)
  play.mistake()
  play.mistake()
  await vi.advanceTimersByTimeAsync(1200)
  expect(play.phase).toBe('failed')
  expect(modes.submitChallengeStage.mock.calls).toMatchObject([[{ stars: 0, livesRemaining: 0, passed: false }]])
})

it('keeps nothing of a guest, who needs an account from the fourth stage on', async () => {
  const { play, modes, solve } = await open({ isGuest: true, maxLives: 0 })
  expect([play.needsAccount(stage), play.needsAccount({ ...stage, id: 3 }), play.lives]).toEqual([true, false, 5])
  for (let solved = 0; solved < 3; solved++) await solve()
  expect(play.phase).toBe('cleared')
  expect(modes.submitChallengeStage).not.toHaveBeenCalled()
})
