import { autorun } from 'mobx'
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { Events } from '#core/events.ts'
import type { JsonMap } from '#core/json.ts'
import { testBackend } from '#core/net/test-backend.ts'
import { memoryPreferences } from '#core/platform/preferences.ts'
import { silentCoaches } from '../speech/test-coach.ts'
import { CoachCatalogue } from './catalogue.ts'
import { builtInProfileOrDefault, parseCoachId } from './coach.ts'
import { CoachChoice, type CoachChoiceServices } from './coach-choice.ts'
import { CoachPreferenceService, parseAccentColor } from './coach-service.ts'

test.each([
  [' qi ', 'mia'],
  ['sensei', 'ethan'],
  [`a${'b'.repeat(31)}`, `a${'b'.repeat(31)}`],
  [`a${'b'.repeat(32)}`, undefined],
  ['QI', undefined],
  ['9dan', undefined],
  [null, undefined],
])('the id %j is %j', (raw, id) => expect(parseCoachId(raw)).toBe(id))

test.each([
  ['#FF8A65', '#ff8a65'],
  ['80FF8A65', '#ff8a6580'],
  ['coral', undefined],
])('the colour %s is %s', (text, colour) => expect(parseAccentColor(text)).toBe(colour))

describe('the catalogue', () => {
  const entries = (...ids: string[]) => ids.map((id) => ({ profile: builtInProfileOrDefault(id), lines: [] }))
  const ids = (catalogue: CoachCatalogue, locale: 'zhCn' | 'zhTw' | 'ja') =>
    catalogue.availableCoaches(locale).map(({ id }) => id)

  test('a language offers the coaches who speak it, in the order of the server', () => {
    const catalogue = new CoachCatalogue()
    expect([ids(catalogue, 'zhTw'), ids(catalogue, 'ja')]).toEqual([
      ['mia', 'ethan'],
      ['spark', 'atlas'],
    ])
    catalogue.ingestCoachCatalogue(entries('ethan', 'guest'), 'zhTw', 'home')
    expect([ids(catalogue, 'zhTw'), ids(catalogue, 'zhCn')]).toEqual([['ethan'], ['mia', 'ethan']])
    expect(catalogue.defaultCoachFor('zhTw')).toBe('ethan')
    catalogue.ingestCoachCatalogue([], 'zhTw', 'home')
    expect([ids(catalogue, 'zhTw'), catalogue.defaultCoachFor('zhTw')]).toEqual([[], 'mia'])
  })
})

const coach = (more: JsonMap = {}): JsonMap => ({
  slug: 'mia',
  name: '米娅',
  tagline: ' ',
  locale: 'ZH_CN',
  coachLocale: 'ZH_CN',
  resolvedDisplayLocale: 'ZH_TW',
  gender: 'FEMALE',
  accentColor: '#010203',
  avatarUrl: '/media/mia.webp',
  voice: { voiceId: 'own' },
  lines: [],
  ...more,
})

function serviceOf(answer: unknown) {
  const catalogue = new CoachCatalogue()
  const { api, sent } = testBackend(({ operationName }) => ({ data: { [operationName!]: answer } }))
  return { catalogue, sent, service: new CoachPreferenceService(api, catalogue) }
}

describe('the coaches of the server', () => {
  test('come with their lines, each in their own voice or in none', async () => {
    const audio = { url: '/media/1.mp3', hash: 'f00', voiceId: 'own', role: 'COACH_SPEECH', locale: 'ZH_CN' }
    const line = (text: string, changed: JsonMap | undefined) => ({
      event: 'PUZZLE_COMPLETE',
      targetType: 'GLOBAL',
      text,
      expression: 'HAPPY',
      ...(changed && { audio: { ...audio, ...changed } }),
    })
    const lines = [
      line('own', {}),
      line('another voice', { voiceId: 'other' }),
      line('another language', { locale: 'EN' }),
      line('unchecked', { hash: '' }),
      line('elsewhere, in the open', { url: 'http://elsewhere.example/1.mp3' }),
      line('silent', undefined),
    ]
    const { catalogue, service, sent } = serviceOf([coach({ lines })])
    await service.fetchCoachCatalogue('puzzlePlay', 'zhTw')
    expect(sent[0]!.variables).toEqual({ scene: 'PUZZLE_PLAY', appLocale: 'ZH_TW' })
    expect(catalogue.coachEntryForLocale('mia', 'zhTw')).toMatchObject({
      nameZh: '米娅',
      nameEn: 'Mia',
      taglineZh: '轻声相伴，认真走好每一步',
      accentColor: '#010203',
      avatarUrl: 'https://api.kaloran.example/media/mia.webp',
    })
    const said = catalogue.generalLines('puzzlePlay', 'mia', 'zhTw', 'solvedWithMistakes')
    expect(said.map(({ text, audioSource }) => [text, audioSource])).toEqual([
      ['own', 'https://api.kaloran.example/media/1.mp3'],
      ...lines.slice(1).map(({ text }) => [text, undefined]),
    ])
    expect(said[0]).toMatchObject({ event: 'puzzleComplete', expression: 'happy', weight: 100 })
  })

  test.each([
    ['Invalid coach list', {}],
    ['Invalid typed coach payload', [coach({ voice: null, slug: '' })]],
    ['Missing slug', [coach({ slug: ' ' })]],
    ['COACH_LOCALE_MISMATCH', [coach(), coach({ coachLocale: 'EN' })]],
    ['Unknown CoachGender', [coach({ gender: 'female' })]],
  ])('%s: nothing is taken over', async (message, answer) => {
    const { catalogue, service } = serviceOf(answer)
    await expect(service.fetchCoachCatalogue('home', 'zhTw')).rejects.toThrow(message)
    expect(catalogue.availableCoaches('zhTw').map(({ nameZh }) => nameZh)).toEqual(['Mia', 'Ethan'])
  })
})

describe('the choice of a coach', () => {
  beforeEach(() => void vi.useFakeTimers())
  afterEach(() => void vi.useRealTimers())

  function choiceOf(stored: Record<string, string> = {}, coaches: Partial<CoachChoiceServices['coaches']> = {}) {
    const preferences = memoryPreferences(stored)
    const saved: string[] = []
    const shared: NonNullable<CoachChoiceServices['shared']> = new Events()
    const services = {
      preferences,
      catalogue: new CoachCatalogue(),
      shared,
      coaches: {
        ...silentCoaches,
        saveCoachPreference: async (_: unknown, id: string) => void saved.push(id),
        ...coaches,
      },
    }
    const choice = new CoachChoice('puzzlePath', 'zhCn', services)
    choice.start()
    return { choice, preferences, services, saved, stored: () => preferences.readText('coach_selected_zh_cn') }
  }

  test('a choice kept under an older name moves to the new one', async () => {
    const { choice, stored } = choiceOf({ puzzle_path_selected_coach: 'sensei' })
    await choice.restoreCoachChoice({ localOnly: true })
    expect([choice.coach, await stored()]).toEqual(['ethan', 'ethan'])
  })

  test('the account knows better than the device, unless it names somebody who does not teach here', async () => {
    const remote = choiceOf({ coach_selected_zh_cn: 'mia' }, { fetchCoachPreference: async () => 'ethan' })
    const other = new CoachChoice('home', 'zhCn', remote.services)
    other.start()
    await remote.choice.restoreCoachChoice()
    expect([remote.choice.coach, other.coach, await remote.stored()]).toEqual(['ethan', 'ethan', 'ethan'])

    const foreign = choiceOf({ coach_selected_zh_cn: 'ethan' }, { fetchCoachPreference: async () => 'atlas' })
    await foreign.choice.restoreCoachChoice()
    expect(foreign.choice.coach).toBe('ethan')
  })

  test('whoever is picked while the server is asked stays, also when it is the same coach', async () => {
    for (const picked of ['ethan', 'mia']) {
      let answer = (_: string) => {}
      const asked = new Promise<string>((resolve) => {
        answer = resolve
      })
      const { choice, saved, stored } = choiceOf({}, { fetchCoachPreference: () => asked })
      const restoring = choice.restoreCoachChoice()
      await vi.advanceTimersByTimeAsync(0)
      await choice.selectCoach(picked)
      answer(picked === 'mia' ? 'ethan' : 'mia')
      await restoring
      expect([choice.coach, saved, await stored(), choice.isRestoring]).toEqual([picked, [picked], picked, false])
    }
  })

  test('a voice that is heard of later is seen at once', () => {
    const { choice, services } = choiceOf()
    const seen: boolean[] = []
    autorun(() => void seen.push(choice.isRecorded))
    const { catalogue } = services
    const line = catalogue.lineWithText('puzzlePath', 'mia', 'zhCn', 'greeting', '来')
    const lines = [{ ...line, audioSource: '/voices/1.mp3' }]
    catalogue.ingestCoachCatalogue([{ profile: choice.profile, lines }], 'zhCn', 'puzzlePath')
    expect(seen).toEqual([false, true])
  })

  test('a slow server holds nobody up', async () => {
    const { choice } = choiceOf(
      { coach_selected_zh_cn: 'ethan' },
      { fetchCoachCatalogue: () => new Promise(() => {}), fetchCoachPreference: () => new Promise(() => {}) },
    )
    const restoring = choice.restoreCoachChoice()
    await vi.advanceTimersByTimeAsync(6000)
    await restoring
    expect([choice.coach, choice.isRestoring]).toEqual(['ethan', false])
  })

  test('another language brings a coach who speaks it, and the one chosen for it', async () => {
    const { choice } = choiceOf({ coach_selected_en: 'atlas' })
    choice.applyLocaleChange('ko')
    expect(choice.coach).toBe('spark')
    await vi.advanceTimersByTimeAsync(0)
    expect(choice.coach).toBe('atlas')
  })
})
