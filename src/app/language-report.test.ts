import { makeAutoObservable, runInAction } from 'mobx'
import { afterEach, beforeEach, expect, it, onTestFinished, vi } from 'vitest'
import { Container } from '#core/container.ts'
import { Events } from '#core/events.ts'
import type { AppUiLocale } from '#core/l10n/locale.ts'
import { apiClientProvider } from '#core/net/api-client.ts'
import { testBackend } from '#core/net/test-backend.ts'
import { lifecycleProvider } from '#core/platform/lifecycle.ts'
import { sessionControllerProvider } from '#features/account/session.ts'
import { appLanguageProvider } from './language.ts'
import { reportLanguage } from './language-report.ts'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

it('tells the backend once for each account and language, and again until it is heard', async () => {
  let isHeard = true
  const { api, sent } = testBackend(() => ({ data: { reportAppLanguage: isHeard } }))
  const session = makeAutoObservable({ viewer: undefined as { id: string } | undefined }, {}, { deep: false })
  const language = makeAutoObservable({ locale: 'en' as AppUiLocale })
  const lifecycle = new Events<'resumed'>()
  const container = new Container()
    .set(apiClientProvider, api)
    .set(sessionControllerProvider, session as never)
    .set(appLanguageProvider, language as never)
    .set(lifecycleProvider, lifecycle as never)
  onTestFinished(reportLanguage(container.get))
  const told = async (milliseconds: number) => {
    await vi.advanceTimersByTimeAsync(milliseconds)
    return sent.splice(0).map(({ variables }) => variables.language)
  }

  expect(await told(60_000)).toEqual([])
  runInAction(() => {
    session.viewer = { id: 'mei' }
  })
  expect([await told(299), await told(1), await told(60_000)]).toEqual([[], ['en'], []])

  isHeard = false
  runInAction(() => {
    language.locale = 'ja'
  })
  expect([await told(300), await told(30_000)]).toEqual([['ja'], ['ja']])
  isHeard = true
  expect(await told(60_000)).toEqual(['ja'])

  lifecycle.emit('resumed')
  expect(await told(270_000)).toEqual([])
  lifecycle.emit('resumed')
  expect(await told(300)).toEqual(['ja'])
})
