import { expect, it, vi } from 'vitest'
import { AuthApiException } from './auth-api-exception.ts'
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
  ['12345', 'new-stones', 'new-stones', undefined, { text: 'enterTheEmailAndSixDigit' }],
  ['1234567', 'new-stones', 'new-stones', undefined, { text: 'enterTheEmailAndSixDigit' }],
  ['123456', '1234567', 'other', undefined, { text: 'newPasswordMustBeAtLeast' }],
  ['123456', 'new-stones', 'New-stones', undefined, { text: 'theNewPasswordsDoNotMatch' }],
  ['123456 ', '        ', '        ', undefined, undefined],
  ['123456', 'new-stones', 'new-stones', refused('RESET_CODE_INVALID'), { text: 'thatCodeIsWrongOrHas' }],
  ['123456', 'new-stones', 'new-stones', refused('OTHER', 'Not today'), { message: 'Not today' }],
  [
    '123456',
    'new-stones',
    'new-stones',
    new AuthApiException('Timeout'),
    { text: 'cantConnectCheckYourConnectionAnd' },
  ],
])('with code %j and password %j says %j', async (code, newPassword, confirmation, refusal, error) => {
  const resetPassword = vi.fn(async () => {
    if (refusal) throw refusal
  })
  const form = new ResetPasswordForm({ resetPassword }, 'mei@example.org')
  form.fill('code', code)
  form.fill('newPassword', newPassword)
  form.fill('confirmation', confirmation)
  await form.reset()
  expect([form.error, form.isDone]).toEqual([error, error === undefined])
  if (form.isDone) expect(resetPassword).toHaveBeenCalledWith('mei@example.org', code.trim(), newPassword)
})
