import { provider } from '#core/container.ts'
import type { JsonMap } from '#core/json.ts'
import { type ApiClient, apiClientProvider } from '#core/net/api-client.ts'
import { accessTokenNeedsRefresh } from '#core/net/credentials/access-token.ts'
import { gql } from '#core/net/document.ts'
import { type RegionService, regionServiceProvider } from '#core/net/regions.ts'
import { runGraphQlRequest } from '#core/net/request.ts'
import { toAuthApiException } from './auth-api-exception.ts'
import { parseSignInAnswer, signInAnswerFields } from './sign-in-answer.ts'
import { parseViewer, type Viewer, viewerFields } from './viewer.ts'

const loginDocument = gql`
  mutation login($input: LoginInput!) {
    login(input: $input) { ${signInAnswerFields} }
  }
`
const viewerDocument = gql`query viewer { viewer { ${viewerFields} } }`
const unregisterPushDeviceDocument = gql`mutation unregisterPushDevice { unregisterPushDevice { ok } }`
const logoutDocument = gql`mutation logout { logout { ok message } }`

/** Long enough for the requests of a start; a token closer to its end is renewed first. */
const startMargin = 300_000

export interface SignIn {
  readonly viewer: Viewer
  /** Why the invite code that came with the request was not taken. */
  readonly inviteRejected?: string | undefined
}

/** Everything the app says to the backend about accounts. */
export class AuthRepository {
  constructor(
    private readonly api: ApiClient,
    private readonly regions: RegionService,
  ) {}

  async login(email: string, password: string): Promise<SignIn> {
    await this.regions.lookupRegionForEmail(email)
    return this.signIn({
      name: 'login',
      document: loginDocument,
      variables: { input: { email, password } },
      silent: true,
    })
  }

  fetchViewer(): Promise<Viewer> {
    return runGraphQlRequest(this.api, { name: 'viewer', document: viewerDocument, parse: parseViewer })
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
    const ok = { parse: () => {}, silent: true }
    try {
      await runGraphQlRequest(this.api, {
        name: 'unregisterPushDevice',
        document: unregisterPushDeviceDocument,
        ...ok,
      }).catch(() => {})
      await runGraphQlRequest(this.api, { name: 'logout', document: logoutDocument, ...ok })
    } finally {
      await this.api.tokens.clearTokens()
    }
  }

  /** Runs one of the operations that answer with a new session, and keeps its tokens. */
  private async signIn(operation: SignInOperation): Promise<SignIn> {
    const { accessToken, refreshToken, inviteRejected, user } = await runGraphQlRequest(this.api, {
      ...operation,
      parse: parseSignInAnswer,
      auth: false,
    }).catch((error) => {
      throw toAuthApiException(error)
    })
    await this.api.tokens.saveTokens(accessToken, refreshToken)
    return { viewer: parseViewer(user), inviteRejected }
  }
}

interface SignInOperation {
  readonly name: string
  readonly document: string
  readonly variables: JsonMap
  readonly silent: boolean
}

export const authRepositoryProvider = provider(
  (get) => new AuthRepository(get(apiClientProvider), get(regionServiceProvider)),
)
