import { provider } from '#core/container.ts'
import { jsonMapOrEmpty, readList, readMap, readText } from '#core/json.ts'
import { type ApiClient, apiClientProvider } from '#core/net/api-client.ts'
import { accessTokenNeedsRefresh } from '#core/net/credentials/access-token.ts'
import { gql, loudGql } from '#core/net/document.ts'
import { SayableError } from '#core/net/explain.ts'
import { apiErrorCode } from '#core/net/failure.ts'
import { type RegionService, regionServiceProvider } from '#core/net/regions.ts'
import { runGraphQlRequest } from '#core/net/request.ts'
import { toAuthApiException } from './auth-api-exception.ts'
import { parseSignInAnswer, signInAnswerFields } from './sign-in-answer.ts'
import { parseUserSession, type UserSession, userSessionFields } from './user-session.ts'
import { parseViewer, type Viewer, viewerFields } from './viewer.ts'

export type AuthProvider = 'GOOGLE' | 'APPLE'

/** Whether a mailed code comes before the account, or the address is confirmed later. */
export type RegistrationEmailMode = 'upfront' | 'deferred'

export interface Registration {
  readonly email: string
  readonly password: string
  readonly displayName?: string | undefined
  readonly verificationCode?: string | undefined
  readonly inviteCode?: string | undefined
}

export interface ProviderLogin {
  readonly provider: AuthProvider
  /** The provider's identity token. */
  readonly proof: string
  readonly nonce: string
  readonly displayName?: string | undefined
  readonly inviteCode?: string | undefined
}

export interface AppHandoff {
  readonly token: string
  readonly path: string
}

export interface SignIn {
  readonly viewer: Viewer
  /** The device that had to make room for this one. */
  readonly evictedSession?: UserSession | undefined
  /** Why the invite code that came with the request was not taken. */
  readonly inviteRejected?: string | undefined
}

const operations = {
  login: gql`mutation login($input: LoginInput!) { login(input: $input) { ${signInAnswerFields} } }`,
  loginWithProvider: gql`mutation loginWithProvider($input: ProviderLoginInput!) {
    loginWithProvider(input: $input) { ${signInAnswerFields} }
  }`,
  register: loudGql`mutation register($input: RegisterInput!) { register(input: $input) { ${signInAnswerFields} } }`,
  completeRegionTransfer: gql`mutation completeRegionTransfer($input: CompleteRegionTransferInput!) {
    completeRegionTransfer(input: $input) { ${signInAnswerFields} }
  }`,
  completeAppHandoff: gql`mutation completeAppHandoff($input: AppHandoffInput!) {
    completeAppHandoff(input: $input) { ${signInAnswerFields} }
  }`,
  requestRegistrationCode: loudGql`mutation requestRegistrationCode($input: PasswordResetRequestInput!) {
    requestRegistrationCode(input: $input) { ok }
  }`,
  verifyEmail: gql`mutation verifyEmail($code: String!) { verifyEmail(code: $code) { ${viewerFields} } }`.changes(
    'invites',
  ),
  requestEmailVerification: gql`mutation requestEmailVerification { requestEmailVerification { ok } }`,
  requestPasswordReset: loudGql`mutation requestPasswordReset($input: PasswordResetRequestInput!) {
    requestPasswordReset(input: $input) { ok message }
  }`,
  resetPassword: loudGql`mutation resetPassword($input: ResetPasswordInput!) { resetPassword(input: $input) { ok message } }`,
  viewer: gql`query viewer { viewer { ${viewerFields} } }`,
  authMethods: gql`query authMethods { authMethods { provider enabled } }`,
  registrationConfig: gql`query registrationConfig { registrationConfig { emailVerification } }`,
  mySessions: loudGql`query mySessions { mySessions { ${userSessionFields} } }`,
  revokeMySession: loudGql`mutation revokeMySession($sessionId: ID!) { revokeMySession(sessionId: $sessionId) { ok message } }`,
  unregisterPushDevice: gql`mutation unregisterPushDevice { unregisterPushDevice { ok } }`,
  logout: gql`mutation logout { logout { ok message } }`,
  logoutAllSessions: loudGql`mutation logoutAllSessions { logoutAllSessions { ok message } }`,
}

const beginProviderAuth = (provider: AuthProvider, purpose: 'LOGIN' | 'REAUTH') =>
  gql`mutation beginProviderAuth { beginProviderAuth(provider: ${provider}, purpose: ${purpose}) { nonce } }`

const nonceOperations = {
  login: { GOOGLE: beginProviderAuth('GOOGLE', 'LOGIN'), APPLE: beginProviderAuth('APPLE', 'LOGIN') },
  reauth: { GOOGLE: beginProviderAuth('GOOGLE', 'REAUTH'), APPLE: beginProviderAuth('APPLE', 'REAUTH') },
}

/** Long enough for the requests of a start; a token closer to its end is renewed first. */
const startMargin = 300_000

const done = () => {}

/** Everything the app says to the backend about accounts. */
export class AuthRepository {
  constructor(
    private readonly api: ApiClient,
    private readonly regions: RegionService,
  ) {}

  async login(email: string, password: string): Promise<SignIn> {
    await this.regions.lookupRegionForEmail(email)
    return this.signIn('login', { email, password })
  }

  loginWithProvider(login: ProviderLogin): Promise<SignIn> {
    return this.signIn('loginWithProvider', login)
  }

  register(registration: Registration): Promise<SignIn> {
    return this.signIn('register', registration)
  }

  /**
   * A guest who gets an account keeps what is theirs, and shows by their pass that it is. Without one the account would
   * be empty, for good: rather none is made now. Whoever has left as a guest is not the one who asks.
   */
  private async guestPass(renewed = false): Promise<string | undefined> {
    const guest = await this.api.guests.loadGuestCredentials()
    if (!guest?.loginActive) return undefined
    if (!(await this.api.ensureGuestToken(renewed))) throw new SayableError('cantConnectCheckYourConnectionAnd')
    // The device's clock may be wrong: the backend says whether the pass still holds.
    return this.api.guests.guestBearerToken()
  }

  /** Signs in where the account has moved to. */
  completeRegionTransfer(handoffCode: string): Promise<SignIn> {
    return this.signIn('completeRegionTransfer', { handoffCode })
  }

  /** Signs in here with a code that the app on this device was given for one page. */
  completeAppHandoff(handoff: AppHandoff): Promise<SignIn> {
    return this.signIn('completeAppHandoff', handoff)
  }

  registrationConfig(): Promise<RegistrationEmailMode> {
    return runGraphQlRequest(this.api, operations.registrationConfig, {
      parse: (value) => (jsonMapOrEmpty(value).emailVerification === 'UPFRONT' ? 'upfront' : 'deferred'),
      auth: false,
    }).catch(() => 'deferred')
  }

  /** `language` is the tag of the language for the mail. */
  requestRegistrationCode(email: string, language: string): Promise<void> {
    const variables = { input: { email, language } }
    return refused(
      runGraphQlRequest(this.api, operations.requestRegistrationCode, {
        variables,
        parse: done,
        auth: false,
      }),
    )
  }

  requestEmailVerification(): Promise<void> {
    return refused(runGraphQlRequest(this.api, operations.requestEmailVerification, { parse: done }))
  }

  verifyEmail(code: string): Promise<Viewer> {
    return refused(runGraphQlRequest(this.api, operations.verifyEmail, { variables: { code }, parse: parseViewer }))
  }

  async requestPasswordReset(email: string): Promise<void> {
    await this.regions.lookupRegionForEmail(email)
    await runGraphQlRequest(this.api, operations.requestPasswordReset, {
      variables: { input: { email } },
      parse: done,
      auth: false,
    })
  }

  resetPassword(email: string, code: string, newPassword: string): Promise<void> {
    const variables = { input: { email, code, newPassword } }
    return refused(runGraphQlRequest(this.api, operations.resetPassword, { variables, parse: done, auth: false }))
  }

  isProviderEnabled(provider: AuthProvider): Promise<boolean> {
    return runGraphQlRequest(this.api, operations.authMethods, {
      parse: (value) =>
        readList(value, 'authMethods')
          .map(jsonMapOrEmpty)
          .some((method) => method.provider === provider && method.enabled === true),
      auth: false,
    })
  }

  /** Answers a nonce for the provider to sign; `reauth` when the signed-in player is to prove who they are. */
  beginProviderAuth(provider: AuthProvider, reauth = false): Promise<string> {
    return runGraphQlRequest(this.api, nonceOperations[reauth ? 'reauth' : 'login'][provider], {
      parse: (value) => readText(readMap(value, 'beginProviderAuth').nonce, 'nonce'),
      auth: reauth,
    })
  }

  fetchViewer(): Promise<Viewer> {
    return runGraphQlRequest(this.api, operations.viewer, { parse: parseViewer })
  }

  mySessions(): Promise<readonly UserSession[]> {
    return runGraphQlRequest(this.api, operations.mySessions, {
      parse: (value) => readList(value, 'mySessions').map(parseUserSession),
    })
  }

  revokeMySession(sessionId: string): Promise<void> {
    return runGraphQlRequest(this.api, operations.revokeMySession, {
      variables: { sessionId },
      parse: done,
    })
  }

  async hasStoredSession(): Promise<boolean> {
    return Boolean((await this.api.tokens.readAccessToken()) || (await this.api.tokens.readRefreshToken()))
  }

  /** Signs in with the tokens that the last run left. */
  async loginWithStoredTokens(): Promise<Viewer> {
    const accessToken = await this.api.tokens.readAccessToken()
    const isFresh = accessToken !== undefined && !accessTokenNeedsRefresh(accessToken, startMargin)
    if (!isFresh && (await this.api.tokens.readRefreshToken())) await this.api.refreshTokens()
    return this.fetchViewer()
  }

  /** Forgets the tokens at once. The backend hears of it when it can, by the old one. */
  async logout(): Promise<void> {
    const accessToken = await this.api.tokens.readAccessToken()
    await this.api.tokens.clearTokens()
    if (accessToken) void this.sayGoodbye(accessToken)
  }

  private async sayGoodbye(accessToken: string): Promise<void> {
    for (const operation of [operations.unregisterPushDevice, operations.logout]) {
      await runGraphQlRequest(this.api, operation, { parse: done, accessToken }).catch(done)
    }
  }

  /** Signs out every device, this one included. When that fails this one stays signed in. */
  async logoutAllSessions(): Promise<void> {
    await runGraphQlRequest(this.api, operations.logoutAllSessions, { parse: done })
    await this.api.tokens.clearTokens()
  }

  /** Runs one of the operations that answer with a new session, and keeps its tokens. */
  private async signIn(
    name: 'login' | 'loginWithProvider' | 'register' | 'completeRegionTransfer' | 'completeAppHandoff',
    input: object,
  ): Promise<SignIn> {
    const ask = (guest?: string) =>
      runGraphQlRequest(this.api, operations[name], {
        variables: { input },
        parse: parseSignInAnswer,
        ...(guest ? { accessToken: guest } : { auth: false }),
      })
    const makesAccounts = name === 'register' || name === 'loginWithProvider'
    const guest = makesAccounts ? await this.guestPass() : undefined
    const answer = ask(guest).catch(async (error) => {
      if (!guest || !/GUEST/.test(apiErrorCode(error) ?? '')) throw error
      // The pass has run out, or is one of another region: with a new one the guest keeps what is theirs.
      return ask(await this.guestPass(true))
    })
    const { accessToken, refreshToken, user, ...more } = await refused(answer)
    await this.api.tokens.saveTokens(accessToken, refreshToken)
    return { viewer: parseViewer(user), ...more }
  }
}

/** Names the refusal when the request has met one. */
function refused<T>(request: Promise<T>): Promise<T> {
  return request.catch((error) => {
    throw toAuthApiException(error)
  })
}

export const authRepositoryProvider = provider(
  (get) => new AuthRepository(get(apiClientProvider), get(regionServiceProvider)),
)
