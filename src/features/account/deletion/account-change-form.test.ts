import { expect, it, vi } from 'vitest'
import { AccountChangeForm } from './account-change-form.ts'
import { AccountRefusal } from './account-refusal.ts'

async function openForm() {
  const preview = vi.fn(async () => ({ allowed: true, blockers: [] }))
  const request = vi.fn(async () => {})
  const signIn = vi.fn()
  const form = new AccountChangeForm({ preview, request }, { GOOGLE: { isAvailable: async () => true, signIn } })
  form.start()
  await expect.poll(() => form.proofs).toEqual(['PASSWORD', 'GOOGLE'])
  return { form, preview, request, signIn }
}

it('sends nothing without consent and password, and one request for two taps', async () => {
  const { form, request } = await openForm()
  form.setPassword(' secret ')
  await form.submit('PASSWORD')
  form.setPassword('')
  form.setAccepted(true)
  await form.submit('PASSWORD')
  expect(request).not.toHaveBeenCalled()
  form.setPassword(' secret ')
  await Promise.all([form.submit('PASSWORD'), form.submit('PASSWORD'), form.submit('GOOGLE')])
  expect(request).toHaveBeenCalledExactlyOnceWith({ password: ' secret ' })
})

it('takes the word of Google, unless the player changes their mind', async () => {
  const { form, request, signIn } = await openForm()
  form.setAccepted(true)
  await form.submit('GOOGLE')
  expect(request).not.toHaveBeenCalled()
  expect(form.asking).toMatchObject({ isRunning: false, error: undefined })
  signIn.mockResolvedValue({ token: 't', nonce: 'n' })
  await form.submit('GOOGLE')
  expect(signIn).toHaveBeenLastCalledWith(true)
  expect(request).toHaveBeenCalledWith({ provider: 'GOOGLE', proof: 't', nonce: 'n' })
})

it.each([
  ['looks again at what stands in the way', new AccountRefusal('X', [{ code: 'ACTIVE_GAME' }]), 2],
  ['keeps the form after a wrong password', new AccountRefusal('REAUTH_FAILED'), 1],
  ['tells of any other failure', new Error('?'), 1],
])('%s', async (_, error, previews) => {
  const { form, preview, request } = await openForm()
  request.mockRejectedValue(error)
  form.setAccepted(true)
  form.setPassword('secret')
  await form.submit('PASSWORD')
  expect(form.asking).toMatchObject({ isRunning: false, error })
  expect(form).toMatchObject({ isAccepted: true, password: 'secret' })
  expect(preview).toHaveBeenCalledTimes(previews)
  // Whoever has done something about it and looks again is not told of it once more.
  await form.loadPreview()
  expect(form.asking.error).toBeUndefined()
})
