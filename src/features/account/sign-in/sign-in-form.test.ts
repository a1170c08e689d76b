import { describe, expect, it, onTestFinished, vi } from 'vitest'
import { safeReturnPath } from '#core/return-path.ts'
import { AuthApiException } from '../auth-api-exception.ts'
import { SignInForm } from './sign-in-form.ts'
import { signInTexts } from './texts.ts'

const session = (signIn: () => Promise<void>, guest = false) => ({
  sent: [] as string[][],
  async signInWithEmail(...given: [string, string]) {
    this.sent.push(given)
    await signIn()
  },
  continueAsGuest: async () => guest,
})

describe('the sign-in form', () => {
  it('trims the address alone, and does one thing at a time', async () => {
    const used = session(async () => {}, true)
    const form = new SignInForm(used, ' mei@example.org ')
    form.setPassword(' secret ')
    expect(await Promise.all([form.signInWithEmail(), form.signInWithEmail(), form.continueAsGuest()])).toEqual([
      true,
      false,
      false,
    ])
    expect(used.sent).toEqual([['mei@example.org', ' secret ']])
    expect(form.entering.isRunning).toBe(false)
  })

  it('leads nowhere once it is closed', async () => {
    const form = new SignInForm(session(async () => {}))
    const close = form.start()
    const signedIn = form.signInWithEmail()
    close()
    expect(await signedIn).toBe(false)
  })

  it.each([
    [new AuthApiException('Wrong', 'INVALID_CREDENTIALS', false, 403), signInTexts.wrongCredentials],
    [new AuthApiException('Wrong', 'INVALID_CREDENTIALS', true, 403), 'tooManyAttemptsTryAgainLater'],
    [new AuthApiException('Broken', undefined, false, 503), 'serverIsTemporarilyUnavailablePleaseTry'],
    [new Error('odd'), 'somethingWentWrongTryAgainLater'],
  ])('tells why after "%s"', async (error, failure) => {
    const form = new SignInForm(session(() => Promise.reject(error)))
    expect(await form.signInWithEmail()).toBe(false)
    expect(form.failure).toBe(failure)
  })

  describe('whose guest waits long', () => {
    const slowEntry = async () => {
      vi.useFakeTimers()
      onTestFinished(() => void vi.useRealTimers())
      let answer = (_: boolean) => {}
      const entry = new Promise<boolean>((resolve) => {
        answer = resolve
      })
      const form = new SignInForm({ ...session(async () => {}), continueAsGuest: () => entry })
      const close = form.start()
      const entered = form.continueAsGuest()
      await vi.advanceTimersByTimeAsync(1499)
      expect([form.entering.isRunning, form.failure]).toEqual([true, undefined])
      await vi.advanceTimersByTimeAsync(1)
      expect([form.entering.isRunning, form.failure]).toEqual([false, signInTexts.notConnectedYet])
      return { form, close, entered, answer }
    }

    it('says so, and lets them in with the same tap', async () => {
      const { entered, answer } = await slowEntry()
      answer(true)
      expect(await entered).toBe(true)
    })

    it('says at last that nothing came', async () => {
      const { form, entered, answer } = await slowEntry()
      answer(false)
      expect([await entered, form.failure]).toEqual([false, 'cantConnectCheckYourConnectionAnd'])
    })

    it.each([
      ['taps again', 'continueAsGuest'],
      ['signs in', 'signInWithEmail'],
      ['leaves', 'close'],
    ] as const)('leads nowhere twice when the player %s', async (_, act) => {
      const { form, close, entered, answer } = await slowEntry()
      const next = act === 'close' ? close() : form[act]()
      answer(true)
      expect([await entered, await next]).toEqual([false, act === 'close' ? undefined : true])
    })
  })

  it('blames the connection when no guest can be made', async () => {
    const form = new SignInForm(session(async () => {}))
    expect(await form.continueAsGuest()).toBe(false)
    expect(form.failure).toBe('cantConnectCheckYourConnectionAnd')
  })
})

it.each([
  ['/play/room/5', '/play/room/5'],
  ['//evil/path', undefined],
  ['/\\evil/path', undefined],
  ['/\t/evil/path', undefined],
  ['home', undefined],
  ['', undefined],
])('returns from "%s" to %s', (from, path) => {
  expect(safeReturnPath(new URLSearchParams({ from }))).toBe(path)
})
