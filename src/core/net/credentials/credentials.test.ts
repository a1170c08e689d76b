import { describe, expect, it } from 'vitest'
import { runGraphQlRequest } from '../request.ts'
import { accessToken, refusal, type SentRequest, type TestAnswer, testBackend } from '../test-backend.ts'
import { accessTokenNeedsRefresh, sessionClaims } from './access-token.ts'

const hello = { name: 'hello', document: 'query hello { hello }' }
const parse = (value: unknown) => value
const session = (access: string, refresh: string) => ({
  data: { refreshSession: { accessToken: access, refreshToken: refresh, session: { id: 's' } } },
})

function refreshing(answer: TestAnswer | (() => Promise<TestAnswer>), secrets: Record<string, string>) {
  return testBackend(({ operationName }: SentRequest) => {
    if (operationName !== 'refreshSession') return { data: { hello: 'hi' } }
    return typeof answer === 'function' ? answer() : answer
  }, secrets)
}

describe('refreshing', () => {
  it('happens once for two requests without an access token', async () => {
    const { api, sent } = refreshing(session('a2', 'r2'), { refresh_token: 'r1' })
    await Promise.all([runGraphQlRequest(api, hello, { parse }), runGraphQlRequest(api, hello, { parse })])
    expect(sent.map(({ operationName, headers }) => [operationName, headers.Authorization])).toEqual([
      ['refreshSession', undefined],
      ['hello', 'Bearer a2'],
      ['hello', 'Bearer a2'],
    ])
  })

  it.each([
    ['a whole answer', session('a2', 'r2')],
    ['an answer without tokens', session('', '')],
    ['an answer that is no JSON', 'oops'],
    ['a revocation', refusal('SESSION_REVOKED')],
  ])('leaves a newer sign-in alone: %s', async (_, answer) => {
    const { api } = refreshing(
      async () => {
        await api.tokens.saveTokens('newer', 'signed-in')
        return answer
      },
      { refresh_token: 'r1' },
    )
    await api.refreshTokens()
    expect([await api.tokens.readAccessToken(), await api.tokens.readRefreshToken()]).toEqual(['newer', 'signed-in'])
  })

  it.each([
    ['a revocation', refusal('SESSION_REVOKED'), undefined],
    ['another refusal', refusal('BUSY'), 'r1'],
    ['an answer without a session', { data: { refreshSession: { accessToken: 'a', refreshToken: 'b' } } }, undefined],
    ['a broken server', 503, 'r1'],
    ["a network's own page", '<h1>Please accept our rules</h1>', 'r1'],
  ])('after %s keeps what may still serve', async (_, answer, kept) => {
    const { api } = refreshing(answer, { access_token: 'a1', refresh_token: 'r1' })
    expect(await api.refreshTokens()).toBe(false)
    expect(await api.tokens.readRefreshToken()).toBe(kept)
  })

  it('keeps the access token that knows the session better', async () => {
    const stored = accessToken({ sid: 's', sessionVersion: '5' })
    const { api } = refreshing(session(accessToken({ sid: 's', sessionVersion: 4 }), 'r2'), {
      access_token: stored,
      refresh_token: 'r1',
    })
    expect(await api.refreshTokens()).toBe(true)
    expect([await api.tokens.readAccessToken(), await api.tokens.readRefreshToken()]).toEqual([stored, 'r2'])
  })
})

describe('access tokens', () => {
  it.each([
    [accessToken({ sid: ' s ', sessionVersion: 0 }), { sid: 's', sessionVersion: 0 }],
    [accessToken({ sid: 's', sessionVersion: -1 }), undefined],
    [accessToken({ sid: '', sessionVersion: 1 }), undefined],
    ['a.b', undefined],
    ['a.%.c', undefined],
  ])('%s names %o', (token, claims) => expect(sessionClaims(token)).toEqual(claims))

  it.each([
    [accessToken({ exp: Date.now() / 1000 + 300 }), false],
    [accessToken({ exp: Date.now() / 1000 + 30 }), true],
    [accessToken({ exp: 'soon' }), true],
    ['opaque', true],
  ])('%s needs a refresh: %s', (token, needed) => expect(accessTokenNeedsRefresh(token)).toBe(needed))
})

describe('guests', () => {
  const issuing = () => {
    let issued = 0
    return testBackend(({ operationName }) =>
      operationName === 'issueGuestToken'
        ? {
            data: {
              issueGuestToken: {
                guestToken: `g${++issued}`,
                guestId: '1',
                expiresAt: new Date(Date.now() + (issued === 1 ? 30_000 : 600_000)),
              },
            },
          }
        : { data: { hello: 'hi' } },
    )
  }

  it('keep their installation and get a new token shortly before the old one ends', async () => {
    const { api, sent } = issuing()
    expect(await Promise.all([api.ensureSession(), api.ensureSession()])).toEqual([true, true])
    await api.ensureSession()
    await api.ensureSession()
    const installIds = sent.map(({ variables }) => (variables.input as { installId: string }).installId)
    expect(installIds).toEqual([expect.stringMatching(/^[\w-]{22}$/), installIds[0]])
    expect(sent[0]!.variables).toEqual({ input: { installId: installIds[0], appVersion: '1.3.0+70' } })
  })

  it('are named in requests only after they chose to go on as guests', async () => {
    const { api, sent } = issuing()
    await api.ensureSession()
    await runGraphQlRequest(api, hello, { parse })
    await api.guests.setGuestLoginActive(true)
    await runGraphQlRequest(api, hello, { parse })
    await runGraphQlRequest(api, hello, { parse, auth: false })
    expect(sent.slice(1).map(({ headers }) => headers.Authorization)).toEqual([undefined, 'Bearer g1', undefined])
  })

  it('start anew when their stored credentials cannot be read', async () => {
    const { api } = testBackend(() => 500, { guest_credentials_v1: '{"installId":7}' })
    expect(await api.ensureSession()).toBe(false)
    expect((await api.guests.loadGuestCredentials())?.installId).toMatch(/^[\w-]{22}$/)
  })
})
