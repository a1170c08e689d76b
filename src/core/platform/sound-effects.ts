import { provider } from '../container.ts'
import { type Haptic, type Haptics, hapticsProvider } from './haptics.ts'
import { type Preferences, preferencesProvider } from './preferences.ts'
import { type Mixer, newMixerProvider } from './sounds.ts'

interface Effect {
  readonly file: string
  readonly haptic?: Haptic
  /** A stone never sounds twice alike. */
  readonly varies?: boolean
}

const effects = {
  stonePlace: { file: 'stone_place', varies: true },
  capture: { file: 'capture', varies: true },
  correct: { file: 'correct', haptic: 'light' },
  wrong: { file: 'wrong', haptic: 'heavy' },
  stoneFirm: { file: 'stone_firm', varies: true },
  bowlStir: { file: 'bowl_stir', varies: true },
  captureMulti: { file: 'capture_multi', varies: true },
  streakPop: { file: 'streak_pop', haptic: 'light' },
  blunderAlert: { file: 'blunder_alert', haptic: 'heavy' },
  gameStart: { file: 'game_start' },
  countdownBeep: { file: 'countdown_beep' },
  countdown3: { file: 'countdown_3' },
  countdown2: { file: 'countdown_2' },
  countdown1: { file: 'countdown_1' },
  victoryFanfare: { file: 'victory_fanfare', haptic: 'medium' },
} as const satisfies Record<string, Effect>

export type SoundEffect = keyof typeof effects

export const soundEffects = Object.keys(effects) as readonly SoundEffect[]

/** How a stone sounds and feels, by how many it takes. */
export function stoneCue(captured: number): readonly [SoundEffect, Haptic] {
  if (captured === 0) return ['stonePlace', 'light']
  return captured < 6 ? ['capture', 'medium'] : ['captureMulti', 'heavy']
}

const enabledKey = 'settings.sound_effects_enabled'

const sourceOf = (effect: SoundEffect) => `/assets/audio/sfx/${effects[effect].file}.wav`

/** The app's short sounds, with the taps that belong to them. Nobody waits for a sound, and none ever fails a game. */
export class SoundEffectsController {
  enabled = true

  private mixer: Mixer
  private readonly preferencesLoad: Promise<void>

  constructor(
    preferences: Preferences,
    private readonly haptics: Haptics,
    private readonly newMixer: () => Mixer,
  ) {
    this.mixer = newMixer()
    this.preferencesLoad = this.loadPreferences(preferences)
  }

  async play(effect: SoundEffect): Promise<void> {
    await this.preferencesLoad
    const { haptic, varies }: Effect = effects[effect]
    if (haptic) this.haptics.play(haptic)
    if (!this.enabled) return
    const rate = varies ? 0.97 + Math.random() * 0.06 : 1
    const { mixer } = this
    try {
      await mixer.play(sourceOf(effect), rate)
    } catch (error) {
      reportFailure(`play.${effect}`, error)
      this.replaceMixer(mixer)
      await this.mixer.play(sourceOf(effect), rate).catch((again) => reportFailure(`playRetry.${effect}`, again))
    }
  }

  /** Has the first stone sound at once. */
  async prewarm(): Promise<void> {
    await this.preferencesLoad
    if (this.enabled) await this.mixer.load(sourceOf('stonePlace')).catch(() => {})
  }

  /** A device that has lost its sound gives it back to a new mixer only. */
  private replaceMixer(failed: Mixer) {
    if (this.mixer !== failed) return
    this.mixer = this.newMixer()
    failed.close().catch((error) => reportFailure('disposeFailedBackend', error))
  }

  private async loadPreferences(preferences: Preferences) {
    try {
      this.enabled = (await preferences.readFlag(enabledKey)) ?? true
    } catch (error) {
      reportFailure('preferences', error)
    }
  }
}

/** Goes the way of errors that nobody caught: to the log, and to who collects reports. */
function reportFailure(context: string, error: unknown) {
  reportError(new Error(`Problem sound ${context} failed: ${error}`, { cause: error }))
}

export const soundEffectsProvider = provider(
  (get) => new SoundEffectsController(get(preferencesProvider), get(hapticsProvider), get(newMixerProvider)),
)
