import { afterEach, expect, test, vi } from 'vitest'
import { accessToken, refusal, type TestAnswer, testBackend } from '#core/net/test-backend.ts'
import { Website } from './website.ts'

const origin = 'https://www.kaloran.example'
const session = { access_token: accessToken({ exp: 9_999_999_999 }) }
const code = { data: { beginAppHandoff: { token: 'sg-main.a+b' } } }

afterEach(() => vi.useRealTimers())

test.each<[string, Record<string, string>, TestAnswer | Promise<TestAnswer>, string]>([
  ['signed in', session, code, '/api/auth/app-handoff?token=sg-main.a%2Bb&next=%2Fzh-TW%2Fdownload'],
  ['signed out', {}, code, '/zh-TW/download'],
  ['without a code', session, refusal('RATE_LIMITED'), '/zh-TW/download'],
  ['without an answer in time', session, new Promise(() => {}), '/zh-TW/download'],
])('opens a page of the website %s', async (_, secrets, answer, address) => {
  vi.useFakeTimers()
  const opened: string[] = []
  const { api } = testBackend(() => answer, secrets)
  const open = new Website(api, (to) => opened.push(to) > 0, origin).openWebPath('/download', 'zhTw')
  await vi.advanceTimersByTimeAsync(5000)
  expect(await open).toBe(true)
  expect(opened).toEqual([origin + address])
})

test('a browser that does not open leaves no code in the log', async () => {
  const warned = vi.spyOn(console, 'warn').mockImplementation(() => {})
  const { api } = testBackend(() => code, session)
  expect(await new Website(api, () => false, origin).openWebPath('/download', 'en')).toBe(false)
  expect(warned.mock.calls).toEqual([[`WebNav.openUri failed: ${origin}/en/download`]])
  warned.mockRestore()
})
