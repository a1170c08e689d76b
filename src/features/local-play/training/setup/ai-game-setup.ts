import { makeAutoObservable, runInAction } from 'mobx'
import type { Get } from '#core/container.ts'
import { defaultKomiFor, type GameRule, gameRulesWireName } from '#core/go/rules.ts'
import { jsonMapOrEmpty, readOrNothing } from '#core/json.ts'
import { type Preferences, preferencesProvider } from '#core/platform/preferences.ts'
import { readTrainingConfig, type TrainingConfig, usualTraining } from '../data/config.ts'
import type { TrainingSnapshot } from '../play/launch.ts'

const key = 'local_ai_settings_v1'

/** What somebody chooses who only wants a game against the engine of this device. */
export class AiGameSetup {
  isLoading = true
  config: TrainingConfig = { ...usualTraining, boardSize: 19, rules: 'aga', komi: defaultKomiFor('aga') }

  constructor(private readonly preferences: Pick<Preferences, 'readText' | 'write'>) {
    makeAutoObservable(this, {}, { autoBind: true, deep: false })
  }

  start() {
    void this.restore()
    return () => {}
  }

  choose(changes: Partial<TrainingConfig>) {
    this.config = { ...this.config, ...changes }
  }

  chooseRules(rules: GameRule) {
    this.choose({ rules, komi: defaultKomiFor(rules) })
  }

  /** What the game page is opened with. */
  async begin(): Promise<TrainingSnapshot> {
    const { boardSize, side: playerChoice, level, rules, komi } = this.config
    const chosen = { boardSize, playerChoice, level, handicap: 0, rules: gameRulesWireName(rules), komi }
    await this.preferences.write(key, JSON.stringify(chosen)).catch(() => {})
    return { config: this.config, isUnhurried: true, proposesFirst: true }
  }

  private async restore() {
    const text = await this.preferences.readText(key).catch(() => undefined)
    const saved = text && readOrNothing(() => readSaved(text))
    runInAction(() => {
      if (saved) this.config = saved
      this.isLoading = false
    })
  }
}

function readSaved(text: string): TrainingConfig {
  const { boardSize, playerChoice: side, level, rules, komi } = jsonMapOrEmpty(JSON.parse(text))
  const config = readTrainingConfig({ boardSize, side, level, rules })
  return { ...config, komi: typeof komi === 'number' ? komi : defaultKomiFor(config.rules) }
}

export const newAiGameSetup = (get: Get) => new AiGameSetup(get(preferencesProvider))
