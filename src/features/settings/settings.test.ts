import { describe, expect, it } from 'vitest'
import { gameRulePreferences } from '#core/go/rules.ts'
import type { ApiFailure } from '#core/net/failure.ts'
import { refusal, type TestAnswer, testBackend } from '#core/net/test-backend.ts'
import { TransportFailure } from '#core/net/transport.ts'
import type { Preferences } from '#core/platform/preferences.ts'
import { byteSizeText } from './ai-resources.ts'
import { BoardAppearanceNotifier } from './board-appearance.ts'
import { reportReference } from './error-report-page.tsx'
import { parseRulePreference, preferenceWireName, RuleChoice } from './rule-choice.ts'
import { UserSettingsService } from './user-settings.ts'

it('reads every way to write a rule preference', () => {
  expect(gameRulePreferences.map((preference) => parseRulePreference(preferenceWireName(preference)))).toEqual(
    gameRulePreferences,
  )
  expect(['stone-scoring', ' tromp-taylor ', 'chess', undefined].map(parseRulePreference)).toEqual([
    'ing',
    'trompTaylor',
    'followLanguage',
    'followLanguage',
  ])
})

it('lends no board or stones to those who have not bought them', async () => {
  const board = new BoardAppearanceNotifier({ write: async () => {} } as unknown as Preferences)
  await board.updateBoardAppearance({ boardTexture: 'inkJade', stoneStyle: 'jade' })
  const shown = () => [board.shown.boardTexture, board.shown.stoneStyle]
  expect(shown()).toEqual(['inkJade', 'jade'])
  board.setOwnedItems(new Set(['stone.style.jade']))
  expect(shown()).toEqual(['wood', 'jade'])
  board.setOwnedItems(new Set())
  expect(shown()).toEqual(['wood', 'gradient'])
  await board.updateBoardAppearance({ boardTexture: 'paper' })
  expect(shown()).toEqual(['paper', 'gradient'])
})

describe('the rules of new games', () => {
  const told = (rulePreference: string, settingsVersion: number) => ({ rulePreference, settingsVersion })

  async function choice(...answers: TestAnswer[]) {
    const { api, sent } = testBackend(() => answers.shift()!)
    const rules = new RuleChoice(api)
    await rules.load()
    return { rules, sent }
  }

  it('are changed with the version that was seen', async () => {
    const { rules, sent } = await choice(
      { data: { gamePreferences: told('AGA', 4) } },
      { data: { updateGamePreferences: told('ING', 5) } },
    )
    expect([await rules.choose('aga'), await rules.choose('ing'), rules.preference]).toEqual([true, true, 'ing'])
    expect(sent[1]?.variables).toEqual({ input: { rulePreference: 'ING', expectedVersion: 4 } })
    expect(sent).toHaveLength(2)
  })

  it('give way to what another device has chosen', async () => {
    const { rules } = await choice({ data: { gamePreferences: told('AGA', 4) } }, refusal('VERSION_CONFLICT'), {
      data: { gamePreferences: told('KOREAN', 5) },
    })
    expect([await rules.choose('ing'), rules.preference]).toEqual([false, 'korean'])
  })
})

it.each([
  [1023, '1023 B'],
  [1024, '1.0 KB'],
  [1_048_575, '1024.0 KB'],
  [1_048_576, '1.0 MB'],
])('%i bytes are %s', (bytes, text) => expect(byteSizeText(bytes)).toBe(text))

it('tells when the account does not get a setting, and asks for them quietly', async () => {
  const { api } = testBackend(() => {
    throw new TransportFailure('connectionError', 'No route')
  })
  const settings = new UserSettingsService(api)
  const told: ApiFailure[] = []
  api.apiFailures.listen((failure) => told.push(failure))
  await expect(settings.fetch()).rejects.toThrow('No route')
  expect(told).toEqual([])
  await expect(settings.update({ autoAdvanceInProblems: false })).rejects.toThrow('No route')
  expect(told).toMatchObject([{ kind: 'network' }])
})

it('tells a report by the end of its id', () => {
  expect(reportReference('01hzxyabcdefghjkmnpqrstvwx')).toBe('STVWX'.padStart(6, 'R'))
  expect(reportReference('abc-1234567')).toBe('ABC-1234567')
})
