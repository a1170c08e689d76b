import { afterEach, beforeEach, describe, expect, it, onTestFinished, vi } from 'vitest'
import { Events } from '#core/events.ts'
import { RegionService } from '#core/net/regions.ts'
import { accessToken, refusal, type SentRequest, type TestAnswer, testBackend } from '#core/net/test-backend.ts'
import { memorySecureStore } from '#core/platform/secure-store.ts'
import { AuthApiException } from './auth-api-exception.ts'
import { AuthRepository } from './auth-repository.ts'
import { LastPlayer } from './last-player.ts'
import { SessionController } from './session.ts'

const viewer = { data: { viewer: { id: 'mei' } } }
const soon = (seconds: number) => ({ exp: Date.now() / 1000 + seconds })
const device = {
  id: 's1',
  clientType: 'android',
  deviceLabel: 'Phone',
  createdAt: '2026-01-01T00:00:00Z',
  lastSeenAt: '2026-01-01T00:00:00Z',
  expiresAt: '2027-01-01T00:00:00Z',
}
const signIn = { accessToken: 'a', refreshToken: 'r', session: device, user: { id: 'mei' } }
const never = new Promise<TestAnswer>(() => {})

type Answers = Readonly<Record<string, TestAnswer | Promise<TestAnswer>>>

const usual: Answers = {
  viewer,
  refreshSession: { data: { refreshSession: { accessToken: 'new', refreshToken: 'r2', session: { id: 's' } } } },
  issueGuestToken: { data: { issueGuestToken: { guestToken: 'g', guestId: '1', expiresAt: '2999-01-01T00:00:00Z' } } },
  login: { data: { login: signIn } },
  logout: { data: { logout: { ok: true } } },
}

function app(answers: Answers, secrets: Readonly<Record<string, string>> = {}) {
  const backend = testBackend(
    ({ operationName }: SentRequest) => answers[operationName] ?? usual[operationName] ?? refusal('UNKNOWN'),
    secrets,
  )
  const disconnect = vi.fn()
  const repository = new AuthRepository(backend.api, new RegionService(backend.api))
  const lastPlayer = new LastPlayer(memorySecureStore(secrets))
  const reconnected = new Events<void>()
  const session = new SessionController(repository, backend.api, disconnect, lastPlayer, reconnected)
  onTestFinished(session.start())
  const operations = () => backend.sent.map(({ operationName }) => operationName)
  return { ...backend, session, disconnect, operations, lastPlayer, reconnected }
}

const guest = (seconds: number, loginActive = true) => ({
  guest_credentials_v1: JSON.stringify({
    installId: 'i',
    guestToken: 'old',
    expiresAt: new Date(Date.now() + seconds * 1000),
    loginActive,
  }),
})

beforeEach(() => {
  vi.useFakeTimers({ now: new Date('2026-03-01T12:00:00Z') })
  vi.spyOn(console, 'warn').mockImplementation(() => {})
})
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

it('makes a guest a member in another region too, with all that is theirs', async () => {
  const { api, sent } = testBackend(({ operationName, headers }: SentRequest) => {
    if (operationName !== 'register') return usual[operationName] ?? refusal('UNKNOWN')
    return headers.Authorization === 'Bearer g' ? { data: { register: signIn } } : refusal('INVALID_GUEST_TOKEN')
  }, guest(3600))
  const repository = new AuthRepository(api, new RegionService(api))
  const { viewer } = await repository.register({ email: 'mei@example.org', password: 'secret-stones' })
  expect([viewer.id, sent.map(({ operationName }) => operationName)]).toEqual([
    'mei',
    ['register', 'issueGuestToken', 'register'],
  ])
})

describe('registering', () => {
  const mei = { email: 'mei@example.org', password: 'secret-stones' }
  const register = { data: { register: { ...signIn, user: { id: '1' } } } }

  it('leaves a guest who is not here where they are', async () => {
    const { session, sent } = app({ register }, guest(3600, false))
    await session.registerAccount(mei)
    expect(sent.map(({ headers }) => headers.Authorization)).toEqual([undefined])
  })

  it('shows a pass of the server, whatever the clock of the device says', async () => {
    const outdated = { data: { issueGuestToken: { guestToken: 'g', guestId: '1', expiresAt: '2026-02-01T00:00:00Z' } } }
    const { session, sent } = app({ register, issueGuestToken: outdated }, guest(-3600))
    await session.registerAccount(mei)
    expect(sent.map(({ headers }) => headers.Authorization)).toEqual([undefined, 'Bearer g'])
  })

  it('makes no empty account of a guest whose pass cannot be renewed', async () => {
    const { session, operations } = app({ register, issueGuestToken: 503 }, guest(-3600))
    await expect(session.registerAccount(mei)).rejects.toMatchObject({ what: 'cantConnectCheckYourConnectionAnd' })
    expect(operations()).toEqual(['issueGuestToken'])
  })

  it('makes room for another guest', async () => {
    const answers: Record<string, TestAnswer> = { register }
    const { session } = app(answers)
    await session.continueAsGuest()
    await session.registerAccount(mei)
    await session.logout()
    answers.issueGuestToken = { data: { issueGuestToken: { guestToken: 'h', guestId: '2', expiresAt: '2999-01-01' } } }
    expect([await session.continueAsGuest(), session.playerId]).toEqual([true, '2'])
  })
})

describe('the start', () => {
  const cases: readonly [
    name: string,
    secrets: () => Readonly<Record<string, string>>,
    answers: Answers,
    who: string,
    sent: readonly string[],
  ][] = [
    ['knows nobody on a new device', () => ({}), {}, 'nobody', []],
    [
      'trusts a token that lasts',
      () => ({ access_token: accessToken(soon(360)), refresh_token: 'r' }),
      {},
      'mei',
      ['viewer'],
    ],
    [
      'renews a token that ends in four minutes',
      () => ({ access_token: accessToken(soon(240)), refresh_token: 'r' }),
      {},
      'mei',
      ['refreshSession', 'viewer'],
    ],
    [
      'renews a token that it cannot read',
      () => ({ access_token: 'odd', refresh_token: 'r' }),
      {},
      'mei',
      ['refreshSession', 'viewer'],
    ],
    [
      'goes on without the server, and makes no guest of a player',
      () => ({ access_token: accessToken(soon(999)), ...guest(999) }),
      { viewer: 503 },
      'nobody',
      ['viewer'],
    ],
    ['takes up a guest', () => guest(999), {}, 'guest', []],
    ['gives a guest a new token', () => guest(30), {}, 'guest', ['issueGuestToken']],
    [
      'does not wait for a guest token for ever',
      () => guest(30),
      { issueGuestToken: never },
      'nobody',
      ['issueGuestToken'],
    ],
    ['leaves a guest alone who went away', () => guest(999, false), {}, 'nobody', []],
  ]
  it.each(cases)('%s', async (_, secrets, answers, who, sent) => {
    const { session, operations } = app(answers, secrets())
    const afterSignIn = vi.fn(async () => {
      throw new Error('not synced')
    })
    const restored = session.restoreSession(afterSignIn)
    await vi.advanceTimersByTimeAsync(1500)
    await restored
    expect(session.isReady).toBe(true)
    expect(session.viewer?.id ?? (session.isGuestActive ? 'guest' : 'nobody')).toBe(who)
    expect(operations()).toEqual(sent)
    expect(afterSignIn).toHaveBeenCalledTimes(session.viewer ? 1 : 0)
  })
})

describe('going on as a guest', () => {
  it('counts what is done for the guest whom the server knows, though the device knew another one', async () => {
    const { session, api } = app({}, guest(3600, false))
    await session.continueAsGuest()
    await api.ensureSession(true)
    expect(session.playerId).toBe('1')
  })

  it('sends the guest token from then on, until somebody signs in', async () => {
    const { session, api } = app({})
    expect(await session.continueAsGuest()).toBe(true)
    expect([session.isGuestActive, await api.guests.guestBearerToken()]).toEqual([true, 'g'])
    await session.signInWithEmail('mei@example.org', 'secret')
    expect([session.isGuestActive, await api.guests.guestBearerToken()]).toEqual([false, undefined])
  })

  it('leaves what was done to the same player, who has an account now', async () => {
    const { session } = app({ login: { data: { login: { ...signIn, user: { id: '1' } } } } })
    expect(session.playerId).toBeUndefined()
    await session.continueAsGuest()
    expect(session.playerId).toBe('1')
    await session.signInWithEmail('mei@example.org', 'secret')
    expect(session.playerId).toBe('1')
  })

  it('makes no guest of who signed in while the token was awaited', async () => {
    let issue = (_: boolean) => {}
    const { session, api } = app({})
    vi.spyOn(api, 'ensureSession').mockReturnValue(new Promise((resolve) => (issue = resolve)))
    const entered = session.continueAsGuest()
    await session.signInWithEmail('mei@example.org', 'secret')
    issue(true)
    expect([await entered, session.isGuestActive]).toEqual([false, false])
  })

  it('is refused while a session is stored', async () => {
    const { session, operations } = app({}, { refresh_token: 'r' })
    expect(await session.continueAsGuest()).toBe(false)
    expect(operations()).toEqual([])
  })
})

describe('signing in', () => {
  it.each([
    ['a refusal', refusal('INVALID_CREDENTIALS', { httpStatus: 403 }, 'Wrong'), { message: 'Wrong', httpStatus: 403 }],
    ['a captcha', refusal('X', { requiresCaptcha: true }), { requiresCaptcha: true, httpStatus: 400 }],
    ['a broken server', 503, { message: 'Broken', httpStatus: 503 }],
  ])('fails with %s and changes nothing', async (_, login, told) => {
    const { session, api } = app({ login })
    const error = await session.signInWithEmail('mei@example.org', 'x').catch((error) => error)
    expect(error).toBeInstanceOf(AuthApiException)
    expect(error).toMatchObject(told)
    expect([session.viewer, await api.tokens.readAccessToken()]).toEqual([undefined, undefined])
  })

  it.each([
    ['tokens', { ...signIn, refreshToken: '' }, 'Authentication response is missing tokens', undefined],
    ['user', { ...signIn, user: null }, 'Authentication response is missing user', 'a'],
    [
      'device name',
      { ...signIn, session: { ...device, deviceLabel: ' ' } },
      'UserSession.deviceLabel is missing',
      undefined,
    ],
    [
      'date',
      { ...signIn, session: { ...device, expiresAt: undefined } },
      'UserSession.expiresAt is invalid',
      undefined,
    ],
  ])('needs an answer with a %s', async (_, login, message, stored) => {
    const { session, api } = app({ login: { data: { login } } })
    await expect(session.signInWithEmail('mei@example.org', 'x')).rejects.toThrow(message)
    expect(await api.tokens.readAccessToken()).toBe(stored)
  })
})

describe('signing out', () => {
  it('is over at once, also while the server is silent', async () => {
    const { session, api, disconnect, sent, lastPlayer } = app({ unregisterPushDevice: {}, logout: never })
    await session.signInWithEmail('mei@example.org', 'x')
    await session.logout()
    expect(await lastPlayer.read()).toBeUndefined()
    await vi.advanceTimersByTimeAsync(0)
    expect(sent.at(-1)).toMatchObject({ operationName: 'logout', headers: { Authorization: 'Bearer a' } })
    expect([session.viewer, session.sessionRevoked, await api.tokens.readRefreshToken()]).toEqual([
      undefined,
      false,
      undefined,
    ])
    expect(disconnect).toHaveBeenCalledOnce()
  })

  it('of all devices leaves this one signed in when the server does not answer', async () => {
    const { session, api } = app({ logoutAllSessions: 503 })
    await session.signInWithEmail('mei@example.org', 'x')
    await expect(session.logoutAllDevices()).rejects.toThrow()
    expect([session.viewer?.id, await api.tokens.readRefreshToken()]).toEqual(['mei', 'r'])
  })

  it('happens once when several requests hear that the session is over', async () => {
    const { session, api, disconnect } = app({})
    await session.signInWithEmail('mei@example.org', 'x')
    for (let n = 0; n < 3; n++) api.apiSessionTerminations.emit('SESSION_REVOKED')
    await vi.advanceTimersByTimeAsync(0)
    expect([session.viewer, session.sessionRevoked, disconnect.mock.calls.length]).toEqual([undefined, true, 1])
  })

  it('is not undone by a profile that arrives late', async () => {
    let answer = (_: TestAnswer) => {}
    const late = new Promise<TestAnswer>((resolve) => {
      answer = resolve
    })
    const { session } = app({ viewer: late })
    await session.signInWithEmail('mei@example.org', 'x')
    const refreshed = session.refreshViewer()
    await session.signOutLocally(false)
    answer(viewer)
    await refreshed
    expect(session.viewer).toBeUndefined()
  })
})

describe('a start without an answer', () => {
  const mei = JSON.stringify({ id: 'mei', displayName: 'Mei', internalCapabilities: ['PROBLEM_INSPECT'] })
  const signedIn = { access_token: accessToken(soon(3600)), refresh_token: 'r', 'app.last_player.v1': mei }

  it.each([
    ['silent', never],
    ['broken', 502],
    ['behind a page of somebody else', '<html>'],
    ['shut by a proxy', 403],
    ['asked too often', refusal('RATE_LIMITED', { httpStatus: 429 })],
  ])('keeps the last player while the server is %s, and hears of it when it can', async (_, answer) => {
    const answers: Record<string, TestAnswer | Promise<TestAnswer>> = { viewer: answer }
    const { session, reconnected } = app(answers, signedIn)
    void session.restoreSession(() => never)
    await vi.advanceTimersByTimeAsync(3000)
    expect([session.isReady, session.viewer?.displayName]).toEqual([true, 'Mei'])
    expect(session.viewer?.internalCapabilities.has('PROBLEM_INSPECT')).toBe(true)

    if (answer === never) return
    answers.viewer = { data: { viewer: { id: 'mei', displayName: 'Mei Lin' } } }
    reconnected.emit()
    await vi.advanceTimersByTimeAsync(0)
    expect(session.viewer?.displayName).toBe('Mei Lin')
  })

  it('does not wait for the settings of the account for ever', async () => {
    const { session } = app({}, signedIn)
    void session.restoreSession(() => never)
    await vi.advanceTimersByTimeAsync(3000)
    expect([session.isReady, session.viewer?.id]).toEqual([true, 'mei'])
  })

  it.each<[string, TestAnswer, string | undefined]>([
    ['ends with the sign-in page when half an answer has cost the tokens', { data: { refreshSession: {} } }, undefined],
    ['keeps the last player when a page of somebody else stands in for new tokens', '<html>', 'Mei'],
  ])('%s', async (_, refreshSession, shown) => {
    const answers: Record<string, TestAnswer> = { viewer: '<html>', refreshSession }
    const { session, reconnected } = app(answers, { ...signedIn, access_token: accessToken(soon(60)) })
    await session.restoreSession(async () => {})
    expect(session.viewer?.displayName).toBe('Mei')
    answers.viewer = refusal('UNAUTHENTICATED', { httpStatus: 401 })
    reconnected.emit()
    await vi.advanceTimersByTimeAsync(0)
    expect([session.viewer?.displayName, session.sessionRevoked]).toEqual([shown, false])
  })

  it('signs nobody in whom the server has refused', async () => {
    const { session } = app({ viewer: refusal('FORBIDDEN') }, signedIn)
    await session.restoreSession(async () => {})
    expect(session.viewer).toBeUndefined()
  })
})
