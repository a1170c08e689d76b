import { describe, expect, it, vi } from 'vitest'
import { accessToken, noAnswer, testBackend } from '#core/net/test-backend.ts'
import { changePassword, PasswordChangeForm } from './password-change.ts'

describe('the form', () => {
  const submit = async (next: string, confirmation: string, answer: Promise<void> = Promise.resolve()) => {
    const change = vi.fn(() => answer)
    const form = new PasswordChangeForm(change)
    form.start()
    form.fill('current', ' old ')
    form.fill('next', next)
    form.fill('confirmation', confirmation)
    return { told: await form.submit(), change }
  }

  it.each([
    ['1234567', '1234567', 'newPasswordMustBeAtLeast'],
    ['12345678', '12345678 ', 'theNewPasswordsDoNotMatch'],
  ])('does not send "%s" confirmed as "%s"', async (next, confirmation, message) => {
    const { told, change } = await submit(next, confirmation)
    expect(told).toBe(message)
    expect(change).not.toHaveBeenCalled()
  })

  it('sends eight characters, and both passwords as they were typed', async () => {
    const { told, change } = await submit(' 234567 ', ' 234567 ')
    expect(told).toBe('passwordChanged')
    expect(change).toHaveBeenCalledExactlyOnceWith(' old ', ' 234567 ')
  })

  it.each([
    [new Error('No'), 'passwordChangeFailed'],
    [noAnswer, 'cantConnectCheckYourConnectionAnd'],
  ])('tells why it failed: %s', async (error, message) => {
    expect((await submit('play-go-today', 'play-go-today', Promise.reject(error))).told).toBe(message)
  })
})

describe('the session after a change', () => {
  const token = (sessionVersion: number) => accessToken({ sid: 's', sessionVersion })
  const answer = { data: { changePassword: { accessToken: token(2), refreshToken: 'r2' } } }

  it('goes on with the new tokens', async () => {
    const { api } = testBackend(() => answer, { access_token: token(1), refresh_token: 'r' })
    await changePassword(api, 'old', 'new')
    expect(await api.tokens.readAccessToken()).toBe(token(2))
    expect(await api.tokens.readRefreshToken()).toBe('r2')
  })

  it('keeps a newer token that came meanwhile', async () => {
    const { api } = testBackend(
      async () => {
        await api.tokens.saveTokens(token(3), 'r3')
        return answer
      },
      { access_token: token(1) },
    )
    await changePassword(api, 'old', 'new')
    expect(await api.tokens.readAccessToken()).toBe(token(3))
  })

  it('asks nothing without a session', async () => {
    const { api, sent } = testBackend(() => answer)
    await expect(changePassword(api, 'old', 'new')).rejects.toThrow('requires an active access token')
    expect(sent).toHaveLength(0)
  })
})
