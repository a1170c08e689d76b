import { describe, expect, it, vi } from 'vitest'
import type { JsonMap } from '#core/json.ts'
import { en } from '#core/l10n/messages/en.ts'
import { sayIn } from '#core/l10n/say.ts'
import { refusal, type SentRequest, type TestAnswer, testBackend } from '#core/net/test-backend.ts'
import type { AuthProvider } from '../auth-repository.ts'
import type { ProviderCredential } from '../sign-in/provider-sources.ts'
import { parseViewer, type Viewer } from '../viewer.ts'
import { AccountChangeForm, type ProofKind } from './account-change-form.ts'
import { AccountDeletionService } from './account-deletion.ts'
import { deletionBlockerMessage, regionBlockerMessage } from './blocker.ts'

interface Circumstances {
  readonly preview?: JsonMap
  readonly available?: readonly AuthProvider[]
  readonly credential?: ProviderCredential
  readonly answer?: (request: SentRequest) => TestAnswer
}

async function leaving({ preview, available = [], credential, answer }: Circumstances = {}) {
  const { api, sent } = testBackend(
    (request) => {
      if (request.operationName === 'accountDeletionPreview') {
        return { data: { accountDeletionPreview: { allowed: true, reauth: ['PASSWORD'], ...preview } } }
      }
      return answer?.(request) ?? { data: { requestAccountDeletion: { ok: true } } }
    },
    { access_token: 'a', refresh_token: 'r' },
  )
  const session = {
    viewer: parseViewer({ id: 'mei' }) as Viewer | undefined,
    signOutLocally: vi.fn(async () => {
      session.viewer = undefined
    }),
  }
  const source = (provider: AuthProvider) => ({
    isAvailable: async () => available.includes(provider),
    signIn: vi.fn(async () => credential),
  })
  const sources = { GOOGLE: source('GOOGLE'), APPLE: source('APPLE') }
  const form = new AccountChangeForm(new AccountDeletionService(api, session).deletionOf('mei'), sources)
  const leave = form.start()
  await expect.poll(() => form.preview).toBeTypeOf('object')
  form.setAccepted(true)
  form.setPassword(' secret ')
  const proofs = () => sent.flatMap(({ variables: { input } }) => (input === undefined ? [] : [input]))
  return { form, leave, session, sources, proofs, api }
}

it.each<[reauth: string[], available: AuthProvider[], offered: ProofKind[]]>([
  [['PASSWORD'], ['GOOGLE'], ['PASSWORD']],
  [['PASSWORD', 'GOOGLE'], ['GOOGLE'], ['PASSWORD', 'GOOGLE']],
  [['PASSWORD', 'GOOGLE', 'APPLE'], ['GOOGLE', 'APPLE'], ['APPLE']],
  [['PASSWORD', 'APPLE'], [], ['PASSWORD']],
  [['APPLE'], [], []],
])('with %s taken and %s at hand offers %s', async (reauth, available, offered) => {
  const { form } = await leaving({ preview: { reauth }, available })
  expect(form.proofs).toEqual(offered)
})

it('reads a short preview', async () => {
  const { form } = await leaving({ preview: { allowed: 'yes', blockers: [{}, null] } })
  expect(form.preview).toMatchObject({
    allowed: false,
    retentionDays: 7,
    blockers: [{ code: 'BLOCKED_DATA' }, { code: 'BLOCKED_DATA' }],
  })
})

describe('deleting', () => {
  it('sends the password as typed, once, and forgets the account on this device', async () => {
    const { form, proofs, session, api } = await leaving()
    expect(await Promise.all([form.submit('PASSWORD'), form.submit('PASSWORD')])).toEqual([true, false])
    expect(proofs()).toEqual([{ password: ' secret ' }])
    expect(session.viewer).toBeUndefined()
    expect(await api.tokens.readAccessToken()).toBeUndefined()
    expect(await api.tokens.readRefreshToken()).toBeUndefined()
  })

  it('needs the consent', async () => {
    const { form, proofs } = await leaving()
    form.setAccepted(false)
    expect(await form.submit('PASSWORD')).toBe(false)
    expect(proofs()).toEqual([])
  })

  it("sends a provider's word with its nonce", async () => {
    const { form, proofs, sources } = await leaving({
      credential: { token: 't', nonce: 'n', displayName: 'Mei', authorizationCode: 'c' },
    })
    await form.submit('APPLE')
    expect(sources.APPLE.signIn).toHaveBeenCalledWith(true)
    expect(proofs()).toEqual([{ provider: 'APPLE', proof: 't', nonce: 'n', authorizationCode: 'c' }])
  })

  it('ends quietly when the provider was cancelled', async () => {
    const { form, proofs } = await leaving()
    expect(await form.submit('GOOGLE')).toBe(false)
    expect(proofs()).toEqual([])
    expect(form.asking).toMatchObject({ isRunning: false, error: undefined })
  })

  it('signs out somebody who has left the page, and says nothing', async () => {
    const { form, leave, session } = await leaving()
    const deletion = form.submit('PASSWORD')
    leave()
    expect(await deletion).toBe(false)
    expect(session.signOutLocally).toHaveBeenCalledOnce()
  })

  it('leaves another account alone that has signed in meanwhile', async () => {
    const { form, session, api } = await leaving()
    const deletion = form.submit('PASSWORD')
    session.viewer = parseViewer({ id: 'ken' })
    await deletion
    expect(session.viewer?.id).toBe('ken')
    expect(await api.tokens.readAccessToken()).toBe('a')
  })

  it('keeps the password and looks again when something stands in the way', async () => {
    const { form, session } = await leaving({
      answer: () => refusal('ACCOUNT_DELETION_BLOCKED', { blockers: [{ code: 'ACTIVE_GAME', count: 1 }] }),
    })
    expect(await form.submit('PASSWORD')).toBe(false)
    expect(form.asking.error).toMatchObject({ code: 'ACCOUNT_DELETION_BLOCKED', blockers: [{ code: 'ACTIVE_GAME' }] })
    expect(form).toMatchObject({ password: ' secret ', isAccepted: true })
    expect(session.viewer?.id).toBe('mei')
  })
})

it.each([
  ['REMOTE_ROOM', en.aGameIsInProgressFinish, en.aGameIsInProgressFinish],
  [
    'PENDING_ORDER',
    'A purchase is still being processed. Try again later.',
    'A purchase is still being processed. Try again later.',
  ],
  ['COOLDOWN', en.youCanChangeRegionOnceA, en.yourAccountCantBeDeletedRight],
  ['constructor', en.yourAccountCantChangeRegionRight, en.yourAccountCantBeDeletedRight],
])('explains %s', (code, moving, deleting) => {
  expect(sayIn(en, 'en', regionBlockerMessage(code))).toBe(moving)
  expect(sayIn(en, 'en', deletionBlockerMessage(code))).toBe(deleting)
})
