import { observable, runInAction } from 'mobx'
import { afterEach, beforeEach, describe, expect, it, onTestFinished, vi } from 'vitest'
import type { RegionEndpoints } from '#core/net/endpoints.ts'
import { noAnswer } from '#core/net/test-backend.ts'
import { AuthApiException } from '../auth-api-exception.ts'
import type { RegistrationEmailMode } from '../auth-repository.ts'
import { EmailCodeCooldown } from '../email/email-code-cooldown.ts'
import { LegalConsent } from '../legal/legal-consent.ts'
import { accountTexts } from '../texts.ts'
import { RegistrationForm } from './registration-form.ts'

const documents = { ready: true, documents: [], pendingIds: [], fromCache: false }

async function openForm({ emailMode = 'deferred' as RegistrationEmailMode, pendingInvite = '' } = {}) {
  const services = {
    session: { registerAccount: vi.fn(async () => {}) },
    accounts: { registrationConfig: async () => emailMode, requestRegistrationCode: vi.fn(async () => {}) },
    cooldown: new EmailCodeCooldown(),
    region: observable({ value: { id: 'sg-main' } as RegionEndpoints }, {}, { deep: false }),
    invites: {
      readPendingInviteCode: async () => pendingInvite || undefined,
      clearPendingInviteCode: vi.fn(async () => {}),
    },
  }
  const legal = {
    legalCacheKey: (locale: string) => locale,
    legalDocuments: vi.fn(async () => documents),
    recordPendingConsent: vi.fn(),
  }
  const form = new RegistrationForm(services, new LegalConsent(legal, 'en'), ' mei@example.org ')
  await form.prepare()
  form.fill('password', 'secret-stones')
  form.fill('displayName', ' Mei ')
  await form.consent.toggle()
  return { form, legal, ...services }
}

beforeEach(() => void vi.useFakeTimers({ now: new Date('2026-03-10T12:00:00Z') }))
afterEach(() => void vi.useRealTimers())

describe('registering', () => {
  it('sends what was entered, once', async () => {
    const { form, session, legal } = await openForm({ emailMode: 'upfront' })
    form.fill('verificationCode', '12 ３４-56')
    form.fill('inviteCode', 'abcd-efgh')
    expect(await Promise.all([form.register(), form.register()])).toEqual([true, false])
    expect(session.registerAccount.mock.calls).toEqual([
      [
        {
          email: 'mei@example.org',
          password: 'secret-stones',
          displayName: 'Mei',
          verificationCode: '123456',
          inviteCode: 'ABCDEFGH',
        },
      ],
    ])
    expect(legal.recordPendingConsent).toHaveBeenCalledWith('en', documents)
  })

  it('names every fault at once and asks nobody', async () => {
    const { form, session, legal } = await openForm({ emailMode: 'upfront', pendingInvite: 'ABC' })
    await form.consent.toggle()
    legal.legalDocuments.mockClear()
    for (const field of ['email', 'password', 'displayName'] as const) form.fill(field, ' ')
    expect(await form.register()).toBe(false)
    expect(form.errors).toEqual({
      email: 'enterAValidEmailAddress',
      password: 'passwordMustBeAtLeast8',
      displayName: 'enterADisplayNameWith1',
      verificationCode: 'enterAValidSixDigitCode',
      inviteCode: 'thatInviteCodeDoesntLookRight',
    })
    expect(form.consent.error).toBe('pleaseReadAndAcceptTheTerms')
    expect([legal.legalDocuments.mock.calls, session.registerAccount.mock.calls]).toEqual([[], []])
  })

  it('stands, although the invite code cannot be cleared away', async () => {
    const { form, invites } = await openForm()
    invites.clearPendingInviteCode.mockRejectedValue(new Error('Storage is full'))
    expect(await form.register()).toBe(true)
    expect(form.errors.general).toBeUndefined()
  })

  const refused = (code?: string, message = 'No') => new AuthApiException(message, code, false, 400)
  it.each([
    [refused('EMAIL_ALREADY_REGISTERED'), { email: 'thisEmailAlreadyHasAnAccountSignInOr' }],
    [refused(undefined, 'Email already registered'), { email: 'thisEmailAlreadyHasAnAccountSignInOr' }],
    [refused('PASSWORD_TOO_EASY'), { password: accountTexts.passwordTooEasy }],
    [refused('EMAIL_UNDELIVERABLE'), { email: 'thisAddressCantReceiveEmailCheck' }],
    [refused('RATE_LIMITED'), { general: 'tooManyAttemptsTryAgainLater' }],
    [refused('SOMETHING_NEW'), { general: 'registrationFailedTryAgainLater' }],
    [noAnswer, { general: 'cantConnectCheckYourConnectionAnd' }],
    [new Error('Broken'), { general: 'registrationFailedTryAgainLater' }],
  ])('explains %s', async (error, errors) => {
    const { form, session } = await openForm()
    session.registerAccount.mockRejectedValue(error)
    expect(await form.register()).toBe(false)
    expect(form.errors).toMatchObject(errors)
    expect([form.isBusy, form.password]).toEqual([false, 'secret-stones'])
  })

  it('asks for a mailed code once the server wants one', async () => {
    const { form, session } = await openForm()
    session.registerAccount.mockRejectedValue(refused('REGISTRATION_CODE_INVALID'))
    await form.register()
    expect([form.emailMode, form.errors.verificationCode]).toEqual(['upfront', 'enterAValidSixDigitCode'])
  })
})

describe('the consent', () => {
  it('falls when other documents have been published since', async () => {
    const { form, legal, session } = await openForm()
    const newer = { id: 'terms-2', title: '', summary: '', body: '', version: '2', effectiveAt: undefined }
    legal.legalDocuments.mockResolvedValue({ ...documents, documents: [newer] as never[] })
    expect(await form.register()).toBe(false)
    expect([form.consent.isGiven, form.consent.error]).toEqual([false, 'confirmationFailedOrTheDocumentsChanged'])
    expect(session.registerAccount).not.toHaveBeenCalled()
  })

  it('falls with a change of language', async () => {
    const { form } = await openForm()
    await form.consent.setLocale('ja')
    expect(form.consent.isGiven).toBe(false)
  })

  it('needs documents that can be read', async () => {
    const { form, legal } = await openForm()
    await form.consent.toggle()
    legal.legalDocuments.mockRejectedValue(new Error('No network'))
    await form.consent.setLocale('ja')
    await form.consent.toggle()
    expect([form.consent.isGiven, form.consent.error]).toEqual([false, 'documentsAreUnavailableConnectAndRetry'])
  })
})

describe('the mailed code', () => {
  it('is sent once a minute for an address, however it is written', async () => {
    const { form, accounts, cooldown } = await openForm({ emailMode: 'upfront' })
    await form.sendCode('en')
    form.fill('email', 'Mei@Example.org ')
    await form.sendCode('en')
    expect(accounts.requestRegistrationCode.mock.calls).toEqual([['mei@example.org', 'en']])
    expect(cooldown.secondsLeft(form.cooldownKey)).toBe(60)
    vi.advanceTimersByTime(59_500)
    expect(cooldown.secondsLeft(form.cooldownKey)).toBe(1)
    vi.advanceTimersByTime(500)
    await form.sendCode('en')
    expect(accounts.requestRegistrationCode).toHaveBeenCalledTimes(2)
  })

  it('is asked for anew in another region', async () => {
    const { form, accounts, region } = await openForm({ emailMode: 'upfront' })
    onTestFinished(form.start())
    await form.sendCode('en')
    form.fill('verificationCode', '123456')
    runInAction(() => {
      region.value = { ...region.value, id: 'us-west' }
    })
    expect([form.verificationCode, form.codeSent]).toEqual(['', false])
    await form.sendCode('en')
    expect(accounts.requestRegistrationCode).toHaveBeenCalledTimes(2)
  })

  it.each([
    ['REGISTRATION_CODE_RATE_LIMITED', 429, { verificationCode: 'pleaseWaitAMomentBeforeSending' }, 60],
    ['EMAIL_DOMAIN_NOT_SUPPORTED', 400, { email: 'thisEmailServiceIsntSupportedUse' }, 0],
    ['RATE_LIMITED', 429, { verificationCode: 'youveReachedTodaysLimitTryAgain' }, 0],
    ['no answer', undefined, { verificationCode: 'cantConnectCheckYourConnectionAnd' }, 0],
  ])('was not sent: %s', async (code, status, errors, wait) => {
    const { form, accounts, cooldown } = await openForm({ emailMode: 'upfront' })
    accounts.requestRegistrationCode.mockRejectedValue(
      status ? new AuthApiException('No', code, false, status) : noAnswer,
    )
    await form.sendCode('en')
    expect(form.errors).toMatchObject(errors)
    expect([form.codeSent, cooldown.secondsLeft(form.cooldownKey)]).toEqual([false, wait])
  })
})
