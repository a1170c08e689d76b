import { makeAutoObservable, runInAction } from 'mobx'
import { type GameRulePreference, gameRulePreferences, gameRulesWireName } from '#core/go/rules.ts'
import { jsonMapOrEmpty, optionalInt, trimmedText } from '#core/json.ts'
import type { ApiClient } from '#core/net/api-client.ts'
import { gql, loudGql } from '#core/net/document.ts'
import { runGraphQlRequest } from '#core/net/request.ts'
import { Task } from '#core/task.ts'

const fields = 'rulePreference effectiveRuleType defaultKomi settingsVersion'
const gamePreferences = gql`query gamePreferences { gamePreferences { ${fields} } }`
const updateGamePreferences = loudGql`
  mutation updateGamePreferences($input: UpdateGamePreferencesInput!) {
    updateGamePreferences(input: $input) { ${fields} }
  }`

export function preferenceWireName(preference: GameRulePreference): string {
  if (preference === 'followLanguage') return 'FOLLOW_LANGUAGE'
  return preference === 'ing' ? 'ING' : gameRulesWireName(preference).toUpperCase().replaceAll('-', '_')
}

export function parseRulePreference(value: unknown): GameRulePreference {
  const name = trimmedText(value)?.toUpperCase().replaceAll('-', '_')
  if (name === 'STONE_SCORING') return 'ing'
  return gameRulePreferences.find((preference) => preferenceWireName(preference) === name) ?? 'followLanguage'
}

/** The rules that a player's new games begin with. The account keeps them, for all devices. */
export class RuleChoice {
  preference: GameRulePreference = 'followLanguage'
  /** The account has told it. */
  isKnown = false
  readonly saving = new Task()
  private version = 0

  constructor(private readonly api: ApiClient) {
    makeAutoObservable(this, {}, { autoBind: true, deep: false })
  }

  start(): () => void {
    return this.saving.leave
  }

  async load(): Promise<void> {
    await runGraphQlRequest(this.api, gamePreferences, { parse: this.take }).catch(() => {})
  }

  /** Answers whether it is so now. A choice that another device has overtaken gives way to that one's. */
  async choose(preference: GameRulePreference): Promise<boolean> {
    const before = this.preference
    if (preference === before || this.saving.isRunning) return true
    this.preference = preference
    const isDone = await this.saving.run(async () => {
      if (!this.isKnown) await this.load()
      const input = { rulePreference: preferenceWireName(preference), expectedVersion: this.version }
      await runGraphQlRequest(this.api, updateGamePreferences, { variables: { input }, parse: this.take })
    })
    if (this.saving.error === undefined) return isDone
    runInAction(() => {
      this.preference = before
    })
    await this.load()
    return false
  }

  private take(value: unknown): void {
    const { rulePreference, settingsVersion } = jsonMapOrEmpty(value)
    runInAction(() => {
      this.preference = parseRulePreference(rulePreference)
      this.version = optionalInt(settingsVersion) ?? 0
      this.isKnown = true
    })
  }
}
