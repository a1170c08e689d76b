import { expect, it, vi } from 'vitest'
import { noAnswer } from '#core/net/test-backend.ts'
import { AuthApiException } from '../auth-api-exception.ts'
import { ForgotPasswordForm, ResetPasswordForm } from './password-recovery.ts'

it('asks for a mail once, and for none without an address', async () => {
  const requestPasswordReset = vi.fn(async () => {})
  const form = new ForgotPasswordForm({ requestPasswordReset })
  expect(await form.send()).toBe(false)
  form.setEmail(' mei@example.org ')
  expect(await Promise.all([form.send(), form.send()])).toEqual([true, false])
  expect(requestPasswordReset.mock.calls).toEqual([['mei@example.org']])
})

const refused = (code: string, message = '') => new AuthApiException(message, code, false, 400)

it.each([
  ['12345', 'new-stones', 'new-stones', undefined, 'enterTheEmailAndSixDigit'],
  ['1234567', 'new-stones', 'new-stones', undefined, 'enterTheEmailAndSixDigit'],
  ['123456', '1234567', 'other', undefined, 'newPasswordMustBeAtLeast'],
  ['123456', 'new-stones', 'New-stones', undefined, 'theNewPasswordsDoNotMatch'],
  ['123456 ', ' 234567 ', ' 234567 ', undefined, undefined],
  ['123456', 'new-stones', 'new-stones', refused('RESET_CODE_INVALID'), 'resetFailedCheckWhetherTheVerification'],
  ['123456', 'new-stones', 'new-stones', refused('OTHER', 'Not today'), 'Not today'],
  ['123456', 'new-stones', 'new-stones', noAnswer, 'cantConnectCheckYourConnectionAnd'],
])('with code %j and password %j says %j', async (code, newPassword, confirmation, refusal, error) => {
  const resetPassword = vi.fn(async () => {
    if (refusal) throw refusal
  })
  const form = new ResetPasswordForm({ resetPassword }, 'mei@example.org')
  form.fill('code', code)
  form.fill('newPassword', newPassword)
  form.fill('confirmation', confirmation)
  await form.reset()
  const said = typeof form.error === 'function' ? form.error({} as never, 'en') : form.error
  expect([said, form.isDone]).toEqual([error, error === undefined])
  if (form.isDone) expect(resetPassword).toHaveBeenCalledWith('mei@example.org', code.trim(), newPassword)
})
