import { beforeAll, expect, test } from 'vitest'
import { testPlayer } from '../test-player.ts'
import { ask } from '../testing/server.ts'
import { testServer } from '../testing/test-server.ts'

const server = testServer()
let token: string
beforeAll(async () => {
  const login = 'mutation login($input: LoginInput!) { login(input: $input) { accessToken } }'
  const { email, password } = testPlayer
  token = (await ask(server.home, login, { input: { email, password } })).data.accessToken
})

const fields = 'rulePreference effectiveRuleType defaultKomi settingsVersion'
const update = `mutation updateGamePreferences($input: UpdateGamePreferencesInput!) {
  updateGamePreferences(input: $input) { ${fields} } }`

test('the rules follow the language of the app until the player chooses some', async () => {
  const preferences = `query gamePreferences { gamePreferences { ${fields} } }`
  const headers = { 'Accept-Language': 'fr-CA,ja;q=0.8,en;q=0.5' }
  const { data: first } = await ask(server.home, preferences, {}, { token, headers })
  expect(first.effectiveRuleType).toBe('japanese')
  const report = 'mutation reportAppLanguage($language: String!) { reportAppLanguage(language: $language) }'
  expect((await ask(server.home, report, { language: 'tlh' }, { token })).data).toBe(false)
  for (const [language, effectiveRuleType, defaultKomi] of [
    ['ko', 'korean', 6.5],
    ['zh-TW', 'chinese', 7.5],
    ['en', 'aga', 7.5],
  ]) {
    expect((await ask(server.home, report, { language }, { token })).data).toBe(true)
    const { data } = await ask(server.home, preferences, {}, { token })
    expect(data).toEqual({ rulePreference: 'FOLLOW_LANGUAGE', effectiveRuleType, defaultKomi, settingsVersion: 0 })
  }
})

test('every rule set can be chosen, by whoever saw the newest settings', async () => {
  const komi = { JAPANESE: 6.5, ING: 8, TROMP_TAYLOR: 7.5, NEW_ZEALAND: 7.5 }
  let expectedVersion = 0
  for (const [rulePreference, defaultKomi] of Object.entries(komi)) {
    const choose = () => ask(server.home, update, { input: { rulePreference, expectedVersion } }, { token })
    // Again, after a lost answer.
    const [{ data }, again] = [await choose(), await choose()]
    expect(data).toMatchObject({ rulePreference, defaultKomi, settingsVersion: ++expectedVersion })
    expect(again.data).toEqual(data)
  }
  const late = await ask(server.home, update, { input: { rulePreference: 'AGA', expectedVersion: 0 } }, { token })
  expect(late.code).toBe('VERSION_CONFLICT')
})
