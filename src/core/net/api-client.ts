import { provider } from '../container.ts'
import { Events } from '../events.ts'
import { microsecondsNow } from '../ids.ts'
import { type SecureStore, secureStoreProvider } from '../platform/secure-store.ts'
import { singleFlight } from '../single-flight.ts'
import {
  type ClientIdentity,
  clientIdentityProvider,
  clientType,
  deviceTimeZone,
  gameProtocolVersion,
} from './client-identity.ts'
import { playerOfToken } from './credentials/access-token.ts'
import { GuestCredentialStore, isGuestTokenValid } from './credentials/guest-credentials.ts'
import { issueGuestToken } from './credentials/guest-session.ts'
import { refreshSession } from './credentials/session-refresh.ts'
import type { SessionTerminationCode } from './credentials/termination.ts'
import { TokenStorage } from './credentials/token-storage.ts'
import type { AnswerName } from './document.ts'
import { EmailVerificationGate } from './email-verification.ts'
import { type CurrentRegionEndpoints, currentRegionEndpoints } from './endpoints.ts'
import {
  type ApiFailure,
  type ApiRequest,
  ApiRequestError,
  type ApiResponse,
  classifyApiFailure,
  type GraphQlEnvelope,
  type UpgradeRequirement,
} from './failure.ts'
import { type HttpTransport, httpTransportProvider, TransportFailure } from './transport.ts'

export interface RequestFlags {
  readonly silent?: boolean
  readonly skipBearerAuth?: boolean
  /** In the place of the stored one. */
  readonly accessToken?: string | undefined
  /** Nobody else's name may stand on the request. */
  readonly playerId?: string | undefined
  readonly signal?: AbortSignal | undefined
}

/** An operation that the backend has carried out, with the value of its root field. */
export interface CarriedOut {
  readonly operation: string
  readonly data: unknown
  /** The answers that it has made old. */
  readonly outdates: readonly AnswerName[]
}

/** The one line to the backend: it knows the region, keeps the session's credentials and puts them on every request. */
export class ApiClient {
  /** What other parts of the app follow: a solved problem changes the numbers on the home page. */
  readonly answers = new Events<CarriedOut>()
  /** Failed requests that the person should hear of. */
  readonly apiFailures = new Events<ApiFailure>()
  readonly apiClientUpgrade = new Events<UpgradeRequirement>()
  /** What the last of these events said, for whoever comes later. */
  requiredUpgrade: UpgradeRequirement | undefined
  readonly apiSessionTerminations = new Events<SessionTerminationCode>()
  /** The backend refuses requests because the account is moving to another region. */
  readonly accountTransferring = new Events<void>()
  readonly emailVerification = new EmailVerificationGate()
  readonly tokens: TokenStorage
  readonly guests: GuestCredentialStore
  isQuiet = false
  /** The app's own language, as a tag; the backend's texts come in it, whatever the device speaks. */
  language: string | undefined

  constructor(
    readonly region: CurrentRegionEndpoints,
    readonly identity: ClientIdentity,
    secrets: SecureStore,
    private readonly transport: HttpTransport,
  ) {
    this.tokens = new TokenStorage(secrets)
    this.guests = new GuestCredentialStore(secrets)
    this.apiClientUpgrade.listen((upgrade) => {
      this.requiredUpgrade = upgrade
    })
  }

  /** Answers whether there is a usable access token afterwards. */
  readonly refreshTokens = singleFlight(() => refreshSession(this))

  /** Makes sure that requests can name somebody: the signed-in person, or else a guest. */
  async ensureSession(forceNewGuest = false): Promise<boolean> {
    return Boolean(await this.tokens.readAccessToken()) || this.ensureGuestToken(forceNewGuest)
  }

  async ensureGuestToken(forceNew = false): Promise<boolean> {
    const stored = forceNew ? undefined : await this.guests.loadGuestCredentials()
    return (stored !== undefined && isGuestTokenValid(stored)) || this.issueGuestToken()
  }

  private readonly issueGuestToken = singleFlight(() => issueGuestToken(this))

  /** Ends the session that the backend declared over, unless a newer one has taken its place. */
  async invalidateSession(code: SessionTerminationCode, authorization?: string, refreshToken?: string): Promise<void> {
    const accessToken = authorization?.match(/^\s*bearer (.*)$/i)?.[1]?.trim() || undefined
    if (await this.tokens.clearTokensIfCurrent(accessToken, refreshToken)) this.apiSessionTerminations.emit(code)
  }

  /** Sends one operation as it is. Features ask through `runGraphQlRequest`, which knows the backend's refusals. */
  async postGraphqlEnvelope(
    body: GraphQlEnvelope,
    { silent = false, skipBearerAuth = false, accessToken, playerId, signal }: RequestFlags = {},
  ): Promise<{ request: ApiRequest; response: ApiResponse }> {
    await this.region.restore()
    const request = {
      path: '/graphql',
      headers: await this.headers(skipBearerAuth, accessToken, playerId),
      body,
    }
    try {
      return { request, response: await this.send(request, signal) }
    } catch (error) {
      if (!(error instanceof ApiRequestError)) throw error
      if (error.response?.status === 401 && accessToken === undefined) await this.tokens.clearAccessToken()
      if (!silent) this.tellOf(error)
      throw error
    }
  }

  /** Requests that the work begins at once keep their failures to the caller, also those of loud operations. */
  quietly<T>(work: () => T): T {
    const before = this.isQuiet
    this.isQuiet = true
    try {
      return work()
    } finally {
      this.isQuiet = before
    }
  }

  /** The player hears of the failure. */
  tellOf(error: ApiRequestError): void {
    const failure = classifyApiFailure(error)
    if (failure) this.apiFailures.emit(failure)
  }

  private async send(request: ApiRequest, signal: AbortSignal | undefined): Promise<ApiResponse> {
    const url = this.region.value.apiOrigin + request.path
    try {
      const answer = await this.transport.post(url, request.headers, JSON.stringify(request.body), signal)
      const response = { status: answer.status, headers: answer.headers, body: jsonOrNothing(answer.text) }
      if (answer.status >= 200 && answer.status < 300) return response
      throw new ApiRequestError('badResponse', `The server answered with status ${answer.status}`, request, response)
    } catch (error) {
      throw error instanceof TransportFailure ? new ApiRequestError(error.kind, error.message, request) : error
    }
  }

  private async headers(
    skipBearerAuth: boolean,
    accessToken?: string,
    playerId?: string,
  ): Promise<Readonly<Record<string, string>>> {
    const { deviceId, brand, model, clientVersion, distributionChannel } = await this.identity.load()
    const timeZone = deviceTimeZone()
    const token = skipBearerAuth ? undefined : (accessToken ?? (await this.bearerToken()))
    if (token && playerId && (playerOfToken(token) ?? playerId) !== playerId) throw new Error('Another player is here')
    return {
      'Content-Type': 'application/json',
      ...(this.language && { 'Accept-Language': this.language }),
      'X-Game-Protocol-Version': `${gameProtocolVersion}`,
      'X-Client-Type': clientType,
      'X-Client-Version': clientVersion,
      'X-Device-Id': deviceId,
      ...(distributionChannel && { 'X-Client-Channel': distributionChannel }),
      ...(brand && { 'X-Device-Brand': brand }),
      ...(model && { 'X-Device-Model': model }),
      'X-Request-Id': newRequestId(),
      ...(timeZone && { 'X-Client-Time-Zone': timeZone }),
      ...(token && { Authorization: `Bearer ${token}` }),
    }
  }

  private async bearerToken(): Promise<string | undefined> {
    const accessToken = await this.tokens.readAccessToken()
    if (accessToken) return accessToken
    if (!(await this.tokens.readRefreshToken())) return this.guests.guestBearerToken()
    return (await this.refreshTokens()) ? this.tokens.readAccessToken() : undefined
  }
}

function jsonOrNothing(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return undefined
  }
}

function newRequestId(): string {
  const random = crypto.getRandomValues(new Uint32Array(1))[0]! % 0x7fffffff
  return microsecondsNow().toString(16) + random.toString(16)
}

export const apiClientProvider = provider(
  (get) =>
    new ApiClient(
      get(currentRegionEndpoints),
      get(clientIdentityProvider),
      get(secureStoreProvider),
      get(httpTransportProvider),
    ),
)
