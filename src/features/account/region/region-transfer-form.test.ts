import { expect, it, vi } from 'vitest'
import { RegionTransferException, type RegionTransferPrecheck } from './region-transfer.ts'
import { RegionTransferForm } from './region-transfer-form.ts'

const target = { id: 'us-west', apiOrigin: 'https://us.kaloran.example', wsUrl: 'wss://us.kaloran.example/graphql/ws' }
const allowed = { allowed: true } as RegionTransferPrecheck

async function openForm() {
  const regionTransferPrecheck = vi.fn(async () => allowed)
  const requestRegionTransfer = vi.fn(async () => {})
  const signIn = vi.fn()
  const google = { isAvailable: async () => true, signIn }
  const form = new RegionTransferForm(target, { regionTransferPrecheck, requestRegionTransfer }, google)
  await form.open()
  return { form, regionTransferPrecheck, requestRegionTransfer, signIn }
}

it('sends nothing without consent and password, and one request for two taps', async () => {
  const { form, requestRegionTransfer } = await openForm()
  form.setPassword(' secret ')
  await form.submitPassword()
  form.setPassword('')
  form.setAccepted(true)
  await form.submitPassword()
  expect(requestRegionTransfer).not.toHaveBeenCalled()
  form.setPassword(' secret ')
  await Promise.all([form.submitPassword(), form.submitPassword(), form.submitGoogle()])
  expect(requestRegionTransfer).toHaveBeenCalledExactlyOnceWith(target, { password: ' secret ' })
})

it('takes the word of Google, unless the player changes their mind', async () => {
  const { form, requestRegionTransfer, signIn } = await openForm()
  form.setAccepted(true)
  await form.submitGoogle()
  expect(requestRegionTransfer).not.toHaveBeenCalled()
  expect(form).toMatchObject({ busy: undefined, refusal: undefined })
  signIn.mockResolvedValue({ token: 't', nonce: 'n' })
  await form.submitGoogle()
  expect(signIn).toHaveBeenLastCalledWith(true)
  expect(requestRegionTransfer).toHaveBeenCalledWith(target, { provider: 'GOOGLE', proof: 't', nonce: 'n' })
})

it.each([
  ['looks again at what stands in the way', new RegionTransferException('X', [{ code: 'ACTIVE_GAME' }]), 'X', 2],
  ['keeps the form after a wrong password', new RegionTransferException('REAUTH_FAILED'), 'REAUTH_FAILED', 1],
  ['tells of any other failure', new Error('?'), 'UNKNOWN', 1],
])('%s', async (_, error, code, prechecks) => {
  const { form, regionTransferPrecheck, requestRegionTransfer } = await openForm()
  requestRegionTransfer.mockRejectedValue(error)
  form.setAccepted(true)
  form.setPassword('secret')
  await form.submitPassword()
  expect(form).toMatchObject({ refusal: { code }, busy: undefined, isAccepted: true, password: 'secret' })
  expect(regionTransferPrecheck).toHaveBeenCalledTimes(prechecks)
})
