import { describe, expect, it } from 'vitest'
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
