import { observable, runInAction } from 'mobx'
import { expect, it, vi } from 'vitest'
import { runGraphQlRequest } from '#core/net/request.ts'
import { noAnswer, refusal, testBackend } from '#core/net/test-backend.ts'
import { AuthApiException } from '../auth-api-exception.ts'
import type { Viewer } from '../viewer.ts'
import { EmailCodeCooldown } from './email-code-cooldown.ts'
import { EmailVerificationPrompt } from './email-verification.ts'
import { EmailVerificationForm } from './email-verification-form.ts'

const mei = { id: 'mei' } as Viewer

function app(viewer: Viewer | undefined) {
  let isVerified = false
  const { api, sent } = testBackend(() =>
    isVerified ? { data: { follow: 'done' } } : refusal('EMAIL_VERIFICATION_REQUIRED'),
  )
  const session = observable({ viewer }, {}, { deep: false })
  const prompt = new EmailVerificationPrompt(session, api.emailVerification)
  prompt.start()
  const follow = () =>
    runGraphQlRequest(api, { name: 'follow', document: 'mutation follow { follow }' }, { parse: String })
  const verify = () => {
    isVerified = true
    prompt.close(true)
  }
  return { prompt, session, sent, follow, verify }
}

it('asks once for two refused requests, and both go out again', async () => {
  const { prompt, follow, verify, sent } = app(mei)
  const answers = Promise.all([follow(), follow()])
  await expect.poll(() => prompt.isOpen).toBe(true)
  await expect.poll(() => sent).toHaveLength(2)
  verify()
  expect(await answers).toEqual(['done', 'done'])
  expect([prompt.isOpen, sent.length]).toEqual([false, 4])
})

it('lets the request fail when the player would rather not, or is gone', async () => {
  const { prompt, session, follow, sent } = app(mei)
  for (const leave of [() => prompt.close(false), () => runInAction(() => (session.viewer = undefined))]) {
    const answer = follow().catch(({ message }) => message)
    await expect.poll(() => prompt.isOpen).toBe(true)
    leave()
    expect([await answer, prompt.isOpen]).toEqual(['No', false])
  }
  await expect(follow()).rejects.toThrow('No')
  expect(sent).toHaveLength(3)
})

const openForm = (cooldown = new EmailCodeCooldown()) => {
  const session = { viewer: mei, refreshViewer: vi.fn(async () => {}), verifyEmail: vi.fn(async () => {}) }
  const accounts = { requestEmailVerification: vi.fn(async () => {}) }
  return { session, accounts, cooldown, form: new EmailVerificationForm(session, accounts, cooldown) }
}

it('remembers in the next dialog that a code was just sent', async () => {
  const { form, cooldown } = openForm()
  await form.sendCode()
  const next = openForm(cooldown)
  await next.form.sendCode()
  expect(next.accounts.requestEmailVerification).not.toHaveBeenCalled()
})

it('notices that the address was confirmed on another device', async () => {
  const { form, session } = openForm()
  session.refreshViewer.mockImplementation(async () => {
    session.viewer = { ...mei, emailVerified: true }
  })
  expect([await form.sendCode(), form.codeSent]).toEqual([true, false])
})

it.each([
  ['12345', undefined, 'enterAValidSixDigitCode'],
  ['12a3456', new AuthApiException('No', 'EMAIL_VERIFICATION_CODE_INVALID', false, 400), 'thatCodeIsWrongOrHas'],
  ['123456', noAnswer, 'cantConnectCheckYourConnectionAnd'],
  ['123456', new AuthApiException('No', 'RATE_LIMITED', false, 429), 'somethingWentWrongTryAgainLater'],
])('says what is wrong with the code %s', async (code, error, message) => {
  const { form, session } = openForm()
  if (error) session.verifyEmail.mockRejectedValue(error)
  form.setCode(code)
  expect(await form.verify()).toBe(false)
  expect(form.verifyError).toBe(message)
  expect(session.verifyEmail).toHaveBeenCalledTimes(error ? 1 : 0)
  await form.sendCode()
  expect(form.verifyError).toBeUndefined()
})
