import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { memoryPreferences } from './preferences.ts'
import { SoundEffectsController } from './sound-effects.ts'
import type { Mixer } from './sounds.ts'

const reported: string[] = []

beforeEach(() => {
  reported.length = 0
  vi.stubGlobal('reportError', (error: Error) => void reported.push(error.message))
})

afterEach(() => void vi.unstubAllGlobals())

function setUp({ fails = [] as boolean[], stored = {} } = {}) {
  const played: string[] = []
  const haptics: string[] = []
  let mixers = 0
  const newMixer = (): Mixer => {
    const number = ++mixers
    return {
      load: async () => {},
      close: async () => void played.push(`close ${number}`),
      play: async (source) => {
        if (fails.shift()) throw new Error('no output')
        played.push(`${number} ${source}`)
      },
    }
  }
  const sounds = new SoundEffectsController(
    memoryPreferences(stored),
    { play: (haptic) => void haptics.push(haptic) },
    newMixer,
  )
  return { sounds, played, haptics }
}

test('a wrong answer is heard and felt', async () => {
  const { sounds, played, haptics } = setUp()
  await sounds.play('wrong')
  expect(played).toEqual(['1 /assets/audio/sfx/wrong.wav'])
  expect(haptics).toEqual(['heavy'])
})

test('with sounds switched off an answer is felt only', async () => {
  const { sounds, played, haptics } = setUp({ stored: { 'settings.sound_effects_enabled': false } })
  await sounds.play('correct')
  await sounds.prewarm()
  expect(played).toEqual([])
  expect(haptics).toEqual(['light'])
})

test('a lost output is replaced once for all that failed on it, and each sound is tried again once', async () => {
  const { sounds, played } = setUp({ fails: [true, true] })
  await Promise.all([sounds.play('stonePlace'), sounds.play('capture')])
  expect(played).toEqual(['close 1', '2 /assets/audio/sfx/stone_place.wav', '2 /assets/audio/sfx/capture.wav'])
  expect(reported).toEqual([
    'Problem sound play.stonePlace failed: Error: no output',
    'Problem sound play.capture failed: Error: no output',
  ])
})

test('a sound that fails twice is given up, and the next one is played', async () => {
  const { sounds, played } = setUp({ fails: [true, true] })
  await sounds.play('correct')
  expect(reported.map((text) => text.split(' ')[2])).toEqual(['play.correct', 'playRetry.correct'])
  await sounds.play('countdown1')
  expect(played).toEqual(['close 1', '2 /assets/audio/sfx/countdown_1.wav'])
})
