import { expect, test } from 'vitest'
import { memoryPreferences } from '#core/platform/preferences.ts'
import { AiGameSetup } from './ai-game-setup.ts'

test('a game is set up as the last one was, and other rules bring their own komi', async () => {
  const preferences = memoryPreferences()
  const open = async () => {
    const setup = new AiGameSetup(preferences)
    setup.start()
    await expect.poll(() => setup.isLoading).toBe(false)
    return setup
  }
  const first = await open()
  expect(first.config).toMatchObject({ boardSize: 19, side: 'random', level: 'beginner', rules: 'aga', komi: 7.5 })
  first.choose({ boardSize: 13, level: 'advanced', komi: 0.5 })
  const { config } = await first.begin()
  const second = await open()
  expect(second.config).toEqual(config)
  second.chooseRules('ing')
  expect(second.config.komi).toBe(8)
})
