import { expect, it, vi } from 'vitest'
import { noAnswer } from '#core/net/test-backend.ts'
import { ChannelFailure, ChannelUnavailable, type NativeChannel } from '#core/platform/channels.ts'
import { AuthApiException } from '../auth-api-exception.ts'
import { ProviderSignIn } from './provider-sign-in.ts'
import { AppleSignInSource, GoogleSignInSource } from './provider-sources.ts'

const native = (answers: Record<string, unknown>) => {
  const invoke = vi.fn(async (method: string, _payload?: unknown) => {
    if (answers[method] instanceof Error) throw answers[method]
    return answers[method]
  })
  return { invoke, listen: () => () => {} } satisfies NativeChannel
}

const accounts = (isEnabled = true) => ({
  beginProviderAuth: vi.fn(async () => 'nonce-of-the-server'),
  isProviderEnabled: async () => isEnabled,
})

const google = (answers: Record<string, unknown>, { clientId = 'client', isEnabled = true } = {}) =>
  new GoogleSignInSource(accounts(isEnabled), native(answers), clientId)

it.each([
  ['all is set up', google({ isAvailable: true }), true],
  ['the phone says no', google({ isAvailable: 'true' }), false],
  ['the backend says no', google({ isAvailable: true }, { isEnabled: false }), false],
  ['the build names no client', google({ isAvailable: true }, { clientId: '' }), false],
  ['the phone is an Android', new AppleSignInSource(accounts(), native({}), 'android'), false],
  ['the phone is an iPhone', new AppleSignInSource(accounts(), native({}), 'ios'), true],
])('offers a provider when %s: %#', async (_, source, isAvailable) => {
  expect(await source.isAvailable()).toBe(isAvailable)
})

it('lets Apple sign the digest of the nonce, and hands on the nonce', async () => {
  const channel = native({ signIn: { identityToken: 'token', displayName: ' Mei ' } })
  const server = accounts()
  const credential = await new AppleSignInSource(server, channel, 'ios').signIn(true)
  expect(credential).toMatchObject({ token: 'token', nonce: 'nonce-of-the-server', displayName: 'Mei' })
  expect(channel.invoke).toHaveBeenCalledWith('signIn', { nonce: expect.stringMatching(/^[0-9a-f]{64}$/) })
  expect(server.beginProviderAuth).toHaveBeenCalledWith('APPLE', true)
})

it('needs a token', async () => {
  await expect(google({ signIn: { idToken: '' } }).signIn()).rejects.toThrow('Missing Google ID token')
})

function panel(answer: unknown, inviteRejected?: string) {
  const session = { signInWithProvider: vi.fn(async () => {}), inviteRejected }
  const invites = { readPendingInviteCode: async () => 'ABCDEFGH', clearPendingInviteCode: vi.fn(async () => {}) }
  const source = google({ signIn: answer })
  return { session, invites, panel: new ProviderSignIn({ GOOGLE: source, APPLE: source }, session, invites) }
}

it('sends nothing for somebody who changed their mind', async () => {
  const { panel: providers, session } = panel(new ChannelFailure('CANCELED', ''))
  expect(await providers.signIn('GOOGLE')).toBe(false)
  expect(session.signInWithProvider).not.toHaveBeenCalled()
})

it.each([
  [undefined, 0],
  ['OWN_CODE', 1],
])('lets the player in with an invite code; refused: %s', async (inviteRejected, cleared) => {
  const { panel: providers, session, invites } = panel({ idToken: 'token' }, inviteRejected)
  expect(await providers.signIn('GOOGLE')).toBe(true)
  expect(session.signInWithProvider).toHaveBeenCalledWith({
    provider: 'GOOGLE',
    proof: 'token',
    nonce: 'nonce-of-the-server',
    displayName: undefined,
    inviteCode: 'ABCDEFGH',
  })
  expect(invites.clearPendingInviteCode).toHaveBeenCalledTimes(cleared)
})

it.each([
  [new AuthApiException('No', 'PROVIDER_EMAIL_IN_USE', false, 409), 'thisEmailAlreadyHasAnAccountSignInWith'],
  [new AuthApiException('No', 'OTHER', false, 400), 'googleSignInFailedPleaseTry'],
  [noAnswer, 'cantConnectCheckYourConnectionAnd'],
  [new ChannelUnavailable(), 'googleSignInFailedPleaseTry'],
])('explains %s', async (error, what) => {
  const { panel: providers, session } = panel({ idToken: 'token' })
  session.signInWithProvider.mockRejectedValue(error)
  await expect(providers.signIn('GOOGLE')).rejects.toMatchObject({ what })
})
