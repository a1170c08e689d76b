import { describe, expect, it, vi } from 'vitest'
import { type TestAnswer, testBackend } from '#core/net/test-backend.ts'
import { TransportFailure } from '#core/net/transport.ts'
import { parseViewer, type Viewer } from '#features/account/viewer.ts'
import { LanguagePreference, normaliseAppLanguage } from './language-preference.ts'

const profile = { displayName: 'Mei', biography: null, preferredLanguage: 'fr', profileVersion: 7 }

function account(saved: TestAnswer | Promise<TestAnswer>, isSignedIn = true) {
  const backend = testBackend(({ operationName }) =>
    operationName === 'viewer' ? { data: { viewer: profile } } : saved,
  )
  const session = {
    viewer: isSignedIn ? parseViewer({ id: 'mei' }) : undefined,
    replaceViewer(viewer: Viewer) {
      session.viewer = viewer
    },
  }
  return { ...backend, session, setting: new LanguagePreference(backend.preferences, backend.api, session) }
}

const answered = (preferredLanguage: string) => ({
  data: { updateProfile: { id: 'mei', preferredLanguage, profileVersion: 8 } },
})

it.each([
  ['zh_TW', 'zh_Hant'],
  ['zh-Hans-CN', 'zh'],
  ['ZH', 'zh'],
  ['zhx', undefined],
  ['en_GB', 'en'],
  ['pt-BR', undefined],
  [' ', undefined],
  ['system', 'system'],
])('reads the language %j as %s', (text, language) => {
  expect(normaliseAppLanguage(text)).toBe(language)
})

describe('choosing a language', () => {
  it('works signed out, and stays', async () => {
    const { setting, sent, preferences } = account(503, false)
    await setting.setPreferredLanguage('ja')
    expect([setting.language, await preferences.readText('settings.language')]).toEqual(['ja', 'ja'])
    expect(sent).toEqual([])
  })

  it('tells the account, with what the profile holds', async () => {
    const { setting, sent, session } = account(answered('zh-TW'))
    const saving = setting.setPreferredLanguage('zh-HK')
    expect(setting.language).toBe('zh_Hant')
    await saving
    expect(sent[1]?.variables).toEqual({
      input: { displayName: 'Mei', biography: null, preferredLanguage: 'zh-TW', expectedVersion: 7 },
    })
    expect(session.viewer?.profileVersion).toBe(8)
  })

  it.each([
    ['another language', answered('en'), 'Server returned a different preferred language'],
    ['a failure', 503, 'The server answered with status 503'],
  ])('is taken back when the account answers with %s', async (_, saved, message) => {
    const { setting, preferences } = account(saved)
    await expect(setting.setPreferredLanguage('ja')).rejects.toThrow(message)
    expect([setting.language, await preferences.readText('settings.language')]).toEqual(['system', 'system'])
  })
})

it('keeps a choice made without a network, and tells the account later', async () => {
  const answers: TestAnswer[] = []
  const { api, sent, preferences } = testBackend(({ operationName }) => {
    if (answers.length === 0) throw new TransportFailure('connectionError', 'No route')
    return operationName === 'viewer' ? { data: { viewer: profile } } : answers[0]!
  })
  const session = { viewer: parseViewer({ id: 'mei' }), replaceViewer() {} }
  const setting = new LanguagePreference(preferences, api, session)
  await setting.setPreferredLanguage('ja')
  expect(setting.language).toBe('ja')

  answers.push(answered('ja'))
  await setting.syncAppLanguageFromViewer('en')
  expect([setting.language, sent.at(-1)?.operationName]).toEqual(['ja', 'updateProfile'])
  await setting.syncAppLanguageFromViewer('en')
  expect(setting.language).toBe('en')
})

it('keeps a choice though the app was closed before the account had heard of it', async () => {
  const closed = account(new Promise<never>(() => {}))
  void closed.setting.setPreferredLanguage('ja')
  await vi.waitFor(() => expect(closed.sent.at(-1)?.operationName).toBe('updateProfile'))
  const { api, session } = account(answered('ja'))
  const opened = new LanguagePreference(closed.preferences, api, session)
  await opened.load()
  await opened.syncAppLanguageFromViewer('en')
  expect(opened.language).toBe('ja')
})

it('tells nobody else what somebody has chosen without a network', async () => {
  let isOnline = false
  const { api, sent, preferences } = testBackend(() => {
    if (!isOnline) throw new TransportFailure('connectionError', 'No route')
    return answered('ja')
  })
  const session = { viewer: parseViewer({ id: 'mei' }), replaceViewer() {} }
  const setting = new LanguagePreference(preferences, api, session)
  await setting.setPreferredLanguage('ja')
  isOnline = true
  sent.length = 0
  session.viewer = parseViewer({ id: 'sora' })
  await setting.syncAppLanguageFromViewer('ko')
  expect([setting.language, sent.length]).toEqual(['ko', 0])
})

it.each([
  ['ja-JP', 'ja', 0],
  [undefined, 'system', 1],
])('takes over the profile language %j', async (preferredLanguage, language, requests) => {
  const { setting, sent } = account(503)
  await setting.syncAppLanguageFromViewer(preferredLanguage)
  expect([setting.language, sent.length]).toEqual([language, requests])
})

it.each([
  ['a new', false, ['viewer', 'viewer', 'updateProfile']],
  ['no older', true, ['viewer']],
])('tells %s account what a guest has chosen', async (_, rankConfigured, requests) => {
  const { setting, sent, session } = account(answered('ja'), false)
  await setting.setPreferredLanguage('ja')
  session.viewer = parseViewer({ id: 'mei', rankConfigured })
  await setting.syncAppLanguageFromViewer(undefined)
  expect([setting.language, sent.map(({ operationName }) => operationName)]).toEqual(['ja', requests])
})
