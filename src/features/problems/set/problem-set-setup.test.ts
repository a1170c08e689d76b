import { expect, it } from 'vitest'
import { memoryPreferences } from '#core/platform/preferences.ts'
import { ProblemSetSetup } from './problem-set-setup.ts'

async function open(goRank: string | undefined, preferences = memoryPreferences()) {
  const setup = new ProblemSetSetup(preferences, { playerId: '1', viewer: { goRank } as never })
  setup.start()
  await expect.poll(() => setup.isLoading).toBe(false)
  return setup
}

it.each([
  ['3k', '3k'],
  ['24k', '15k'],
  ['7d', '3d'],
  [undefined, '10k'],
])('offers problems for a player of %s', async (goRank, rank) => {
  expect((await open(goRank)).choice.rank).toBe(rank)
})

it('opens with the last choice, as far as it is still one', async () => {
  const preferences = memoryPreferences()
  const setup = await open('3k', preferences)
  setup.choose({ rank: '1d', timeLimit: 0 })
  expect(setup.begin('Set')).toEqual({ title: 'Set', rank: '1d', problemCount: 10, timeLimit: undefined })
  expect((await open('3k', preferences)).choice).toEqual({ rank: '1d', problemCount: 10, timeLimit: 0 })
  await preferences.write('problems.set.v1.1', ['30k', '20'])
  expect((await open('3k', preferences)).choice).toEqual({ rank: '3k', problemCount: 20, timeLimit: 600 })
})
