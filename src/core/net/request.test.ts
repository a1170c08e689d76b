import { describe, expect, it, vi } from 'vitest'
import type { JsonMap } from '../json.ts'
import { type ApiFailure, ApiRequestError, apiErrorCode, classifyApiFailure } from './failure.ts'
import { runGraphQlRequest } from './request.ts'
import { refusal, type SentRequest, type TestAnswer, testBackend } from './test-backend.ts'
import { TransportFailure } from './transport.ts'

const tokens = { access_token: 'old', refresh_token: 'r1' }
const fresh = { data: { refreshSession: { accessToken: 'new', refreshToken: 'r2', session: { id: 's' } } } }
const guest = { data: { issueGuestToken: { guestToken: 'g', guestId: '1', expiresAt: '2999-01-01T00:00:00Z' } } }
const sgMain = { regionId: 'sg-main', apiOrigin: 'https://sg.kaloran.example/', wsUrl: 'wss://sg.kaloran.example/ws' }

const ask = (api: Parameters<typeof runGraphQlRequest>[0], more: { auth?: boolean; silent?: boolean } = {}) =>
  runGraphQlRequest(
    api,
    { name: 'hello', document: 'query hello { hello }' },
    { parse: (value) => value, silent: false, ...more },
  )

/** Answers "hello" with the given answers in turn, the last one for good, and the app's own operations as a backend does. */
function backend(...answers: readonly (TestAnswer | ((request: SentRequest) => TestAnswer))[]) {
  let turn = 0
  const test = testBackend((request) => {
    if (request.operationName === 'refreshSession') return fresh
    if (request.operationName === 'issueGuestToken') return guest
    const answer = answers[Math.min(turn++, answers.length - 1)]!
    return typeof answer === 'function' ? answer(request) : answer
  }, tokens)
  const hellos = () => test.sent.filter(({ operationName }) => operationName === 'hello')
  return { ...test, hellos }
}

const hello = { data: { hello: 'hi' }, errors: [] }

describe('a request that is refused', () => {
  const unauthenticated = refusal('UNAUTHENTICATED', { httpStatus: 401 })
  const unverified = refusal('EMAIL_VERIFICATION_REQUIRED')
  const redirected = refusal('REGION_REDIRECT', sgMain)
  const cases: readonly [name: string, answers: readonly JsonMap[], sends: number, end: string, auth?: boolean][] = [
    ['refreshes the session and asks again', [unauthenticated, hello], 2, 'hi'],
    ['refreshes only once', [unauthenticated], 2, 'UNAUTHENTICATED'],
    ['needs the status 401 to refresh', [refusal('UNAUTHENTICATED')], 1, 'UNAUTHENTICATED'],
    ['renews the guest only once', [refusal('GUEST_TOKEN_EXPIRED')], 2, 'GUEST_TOKEN_EXPIRED'],
    ['follows the backend to another region', [redirected, hello], 2, 'hi'],
    ['follows only once in a row', [redirected], 2, 'REGION_REDIRECT'],
    [
      'follows to no region without a name',
      [refusal('REGION_REDIRECT', { ...sgMain, regionId: '' })],
      1,
      'REGION_REDIRECT',
    ],
    ['waits for the e-mail address', [unverified, hello], 2, 'hi'],
    ['asks nobody without a session', [unverified], 1, 'EMAIL_VERIFICATION_REQUIRED', false],
    [
      'ends after eight sends at the latest',
      [unverified, redirected, unverified, unauthenticated, unverified, redirected, unverified, redirected, hello],
      8,
      'REGION_REDIRECT',
    ],
  ]
  it.each(cases)('%s', async (_, answers, sends, end, auth = true) => {
    const { api, hellos } = backend(...answers)
    api.emailVerification.handler = async () => true
    const result = await ask(api, { auth }).catch(apiErrorCode)
    expect([result, hellos().length]).toEqual([end, sends])
  })

  it.each([
    ['has no answer rather than a refusal while new tokens are only delayed', 503, undefined],
    ['is refused once the session is over', refusal('SESSION_REVOKED'), 'UNAUTHENTICATED'],
  ])('%s', async (_, renewal, code) => {
    const { api } = testBackend(
      ({ operationName }) => (operationName === 'refreshSession' ? renewal : unauthenticated),
      tokens,
    )
    const error = await ask(api, { silent: true }).catch((error) => error)
    expect([error instanceof ApiRequestError, apiErrorCode(error)]).toEqual([true, code])
  })

  it('goes out again with the new token, to the new region', async () => {
    const { api, hellos, preferences } = backend(refusal('UNAUTHENTICATED', { httpStatus: 401 }), redirected, hello)
    await ask(api)
    expect(hellos().map(({ url, headers }) => [url, headers.Authorization])).toEqual([
      ['https://api.kaloran.example/graphql', 'Bearer old'],
      ['https://api.kaloran.example/graphql', 'Bearer new'],
      ['https://sg.kaloran.example/graphql', 'Bearer new'],
    ])
    expect(await preferences.readText('app.home_region_id.v1')).toBe('sg-main')
  })

  it('shares one question for the e-mail address', async () => {
    const { api } = backend(unverified, unverified, hello)
    const handler = vi.fn(() => new Promise<boolean>((resolve) => setTimeout(resolve, 5, true)))
    api.emailVerification.handler = handler
    expect(await Promise.all([ask(api), ask(api)])).toEqual(['hi', 'hi'])
    expect(handler).toHaveBeenCalledOnce()
  })

  it('ends the session that it was sent for, not a newer one', async () => {
    const { api } = backend(refusal('SESSION_REVOKED'))
    const terminations: string[] = []
    api.apiSessionTerminations.listen((code) => terminations.push(code))
    await expect(ask(api)).rejects.toThrow('No')
    expect(terminations).toEqual(['SESSION_REVOKED'])
    await api.tokens.saveTokens('a', 'b')
    await api.invalidateSession('SESSION_REVOKED', 'bearer old')
    expect([terminations.length, await api.tokens.readAccessToken()]).toEqual([1, 'a'])
  })

  it('tells of a needed upgrade', async () => {
    const { api } = backend(refusal('CLIENT_UPGRADE_REQUIRED', { minBuildNumber: 80.5, downloadPageKey: 'get' }))
    const heard = vi.fn()
    api.apiClientUpgrade.listen(heard)
    await expect(ask(api)).rejects.toBeInstanceOf(ApiRequestError)
    expect(heard).toHaveBeenCalledWith({ code: 'CLIENT_UPGRADE_REQUIRED', minBuildNumber: 80, downloadPageKey: 'get' })
  })
})

describe('a request that fails', () => {
  it.each([
    ['an answer without the field', { data: {} }],
    ['an answer that is no JSON', '<html>'],
    ['an empty answer', ''],
  ])('names the missing field of %s', async (_, answer) => {
    await expect(ask(backend(answer).api)).rejects.toThrow('GraphQL response has no hello field')
  })

  it.each([
    [503, false, { kind: 'server', operation: 'hello', statusCode: 503 }],
    [404, false, { kind: 'client', operation: 'hello', statusCode: 404, message: 'Broken' }],
    [401, false, undefined],
    [503, true, undefined],
  ])('with status %i, silent %s, tells the person %o', async (status, silent, told) => {
    const { api } = backend(status)
    const failures: ApiFailure[] = []
    api.apiFailures.listen((failure) => failures.push(failure))
    await expect(ask(api, { silent })).rejects.toMatchObject({ kind: 'badResponse', response: { status } })
    expect(failures).toEqual(told ? [told] : [])
    expect(await api.tokens.readAccessToken()).toBe(status === 401 ? undefined : 'old')
  })

  it('without any answer is a network failure', async () => {
    const { api } = backend(() => {
      throw new TransportFailure('receiveTimeout', 'Too slow')
    })
    const error = await ask(api).catch((failure: ApiRequestError) => failure)
    expect(error).toMatchObject({ kind: 'receiveTimeout', message: 'Too slow' })
    expect(classifyApiFailure(error as ApiRequestError)).toEqual({ kind: 'network', operation: 'hello' })
  })

  it.each(['x'.repeat(201), 'a <b>page</b>', 'two\nlines', ''])('keeps an unfit message to itself: %j', (message) => {
    const request = {
      path: '/graphql',
      headers: {},
      body: { operationName: '', query: '', variables: {} },
    }
    const error = new ApiRequestError('badResponse', '', request, { status: 400, headers: {}, body: { message } })
    expect(classifyApiFailure(error)).toEqual({ kind: 'client', operation: '/graphql', statusCode: 400 })
  })
})
