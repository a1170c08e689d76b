import { provider } from '#core/container.ts'
import { jsonMapOrEmpty, readList, readMap, readText } from '#core/json.ts'
import { type ApiClient, apiClientProvider } from '#core/net/api-client.ts'
import { accessTokenNeedsRefresh } from '#core/net/credentials/access-token.ts'
import { gql } from '#core/net/document.ts'
import { type RegionService, regionServiceProvider } from '#core/net/regions.ts'
import { type GraphQlRequest, runGraphQlRequest } from '#core/net/request.ts'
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

export interface SignIn {
  readonly viewer: Viewer
  /** Why the invite code that came with the request was not taken. */
  readonly inviteRejected?: string | undefined
}

const documents = {
  login: gql`mutation login($input: LoginInput!) { login(input: $input) { ${signInAnswerFields} } }`,
  loginWithProvider: gql`mutation loginWithProvider($input: ProviderLoginInput!) {
    loginWithProvider(input: $input) { ${signInAnswerFields} }
  }`,
  register: gql`mutation register($input: RegisterInput!) { register(input: $input) { ${signInAnswerFields} } }`,
  completeRegionTransfer: gql`mutation completeRegionTransfer($input: CompleteRegionTransferInput!) {
    completeRegionTransfer(input: $input) { ${signInAnswerFields} }
  }`,
  requestRegistrationCode: gql`mutation requestRegistrationCode($input: PasswordResetRequestInput!) {
    requestRegistrationCode(input: $input) { ok }
  }`,
  verifyEmail: gql`mutation verifyEmail($code: String!) { verifyEmail(code: $code) { ${viewerFields} } }`,
  requestEmailVerification: gql`mutation requestEmailVerification { requestEmailVerification { ok } }`,
  requestPasswordReset: gql`mutation requestPasswordReset($input: PasswordResetRequestInput!) {
    requestPasswordReset(input: $input) { ok message }
  }`,
  resetPassword: gql`mutation resetPassword($input: ResetPasswordInput!) { resetPassword(input: $input) { ok message } }`,
  viewer: gql`query viewer { viewer { ${viewerFields} } }`,
  authMethods: gql`query authMethods { authMethods { provider enabled } }`,
  registrationConfig: gql`query registrationConfig { registrationConfig { emailVerification } }`,
  mySessions: gql`query mySessions { mySessions { ${userSessionFields} } }`,
  revokeMySession: gql`mutation revokeMySession($sessionId: ID!) { revokeMySession(sessionId: $sessionId) { ok message } }`,
  unregisterPushDevice: gql`mutation unregisterPushDevice { unregisterPushDevice { ok } }`,
  logout: gql`mutation logout { logout { ok message } }`,
  logoutAllSessions: gql`mutation logoutAllSessions { logoutAllSessions { ok message } }`,
}

const beginProviderAuth = (provider: AuthProvider, purpose: 'LOGIN' | 'REAUTH') =>
  gql`mutation beginProviderAuth { beginProviderAuth(provider: ${provider}, purpose: ${purpose}) { nonce } }`

const nonceDocuments = {
  login: { GOOGLE: beginProviderAuth('GOOGLE', 'LOGIN'), APPLE: beginProviderAuth('APPLE', 'LOGIN') },
  reauth: { GOOGLE: beginProviderAuth('GOOGLE', 'REAUTH'), APPLE: beginProviderAuth('APPLE', 'REAUTH') },
}

type Operation<T> = Omit<GraphQlRequest<T>, 'document' | 'name'>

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
    return this.signIn('login', { email, password }, true)
  }

  loginWithProvider(login: ProviderLogin): Promise<SignIn> {
    return this.signIn('loginWithProvider', login, true)
  }

  register(registration: Registration): Promise<SignIn> {
    return this.signIn('register', registration, false)
  }

  /** Signs in where the account has moved to. */
  completeRegionTransfer(handoffCode: string): Promise<SignIn> {
    return this.signIn('completeRegionTransfer', { handoffCode }, true)
  }

  registrationConfig(): Promise<RegistrationEmailMode> {
    return this.send('registrationConfig', {
      parse: (value) => (jsonMapOrEmpty(value).emailVerification === 'UPFRONT' ? 'upfront' : 'deferred'),
      silent: true,
      auth: false,
    }).catch(() => 'deferred')
  }

  /** `language` is the tag of the language for the mail. */
  requestRegistrationCode(email: string, language: string): Promise<void> {
    const variables = { input: { email, language } }
    return refused(this.send('requestRegistrationCode', { variables, parse: done, auth: false }))
  }

  requestEmailVerification(): Promise<void> {
    return refused(this.send('requestEmailVerification', { parse: done, silent: true }))
  }

  verifyEmail(code: string): Promise<Viewer> {
    return refused(this.send('verifyEmail', { variables: { code }, parse: parseViewer, silent: true }))
  }

  async requestPasswordReset(email: string): Promise<void> {
    await this.regions.lookupRegionForEmail(email)
    await this.send('requestPasswordReset', { variables: { input: { email } }, parse: done, auth: false })
  }

  resetPassword(email: string, code: string, newPassword: string): Promise<void> {
    const variables = { input: { email, code, newPassword } }
    return refused(this.send('resetPassword', { variables, parse: done, auth: false }))
  }

  isProviderEnabled(provider: AuthProvider): Promise<boolean> {
    return this.send('authMethods', {
      parse: (value) =>
        readList(value, 'authMethods')
          .map(jsonMapOrEmpty)
          .some((method) => method.provider === provider && method.enabled === true),
      silent: true,
      auth: false,
    })
  }

  /** Answers a nonce for the provider to sign; `reauth` when the signed-in player is to prove who they are. */
  beginProviderAuth(provider: AuthProvider, reauth = false): Promise<string> {
    return runGraphQlRequest(this.api, {
      name: 'beginProviderAuth',
      document: nonceDocuments[reauth ? 'reauth' : 'login'][provider],
      parse: (value) => readText(readMap(value, 'beginProviderAuth').nonce, 'nonce'),
      silent: true,
      auth: reauth,
    })
  }

  fetchViewer(): Promise<Viewer> {
    return this.send('viewer', { parse: parseViewer })
  }

  mySessions(): Promise<readonly UserSession[]> {
    return this.send('mySessions', { parse: (value) => readList(value, 'mySessions').map(parseUserSession) })
  }

  revokeMySession(sessionId: string): Promise<void> {
    return this.send('revokeMySession', { variables: { sessionId }, parse: done })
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

  /** Afterwards the device has no tokens, also when the backend did not answer. */
  async logout(): Promise<void> {
    try {
      await this.send('unregisterPushDevice', { parse: done, silent: true }).catch(done)
      await this.send('logout', { parse: done, silent: true })
    } finally {
      await this.api.tokens.clearTokens()
    }
  }

  /** Signs out every device, this one included. When that fails this one stays signed in. */
  async logoutAllSessions(): Promise<void> {
    await this.send('logoutAllSessions', { parse: done })
    await this.api.tokens.clearTokens()
  }

  /** Runs one of the operations that answer with a new session, and keeps its tokens. */
  private async signIn(
    name: 'login' | 'loginWithProvider' | 'register' | 'completeRegionTransfer',
    input: object,
    silent: boolean,
  ): Promise<SignIn> {
    const { accessToken, refreshToken, inviteRejected, user } = await refused(
      this.send(name, { variables: { input }, parse: parseSignInAnswer, silent, auth: false }),
    )
    await this.api.tokens.saveTokens(accessToken, refreshToken)
    return { viewer: parseViewer(user), inviteRejected }
  }

  private send<T>(name: keyof typeof documents, operation: Operation<T>): Promise<T> {
    return runGraphQlRequest(this.api, { ...operation, name, document: documents[name] })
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
