import { FormatError, type JsonMap, jsonMapOrEmpty, optionalInt, optionalNumber, optionalTextForm } from '../json.ts'
import type { ApiClient } from './api-client.ts'
import { isSessionTerminationCode } from './credentials/termination.ts'
import type { Operation } from './document.ts'
import { parseRegionEndpoints } from './endpoints.ts'
import { type ApiRequest, ApiRequestError, upgradeRequirement } from './failure.ts'

export interface GraphQlRequest<T> {
  readonly variables?: JsonMap
  /** Reads the root field's value, which may be null. */
  readonly parse: (value: unknown) => T
  /** Keeps the failure of a loud operation to the caller: for what is asked again anyway. */
  readonly silent?: boolean
  /** False for requests that nobody needs to be signed in for. */
  readonly auth?: boolean
  /** Speaks for a session that this device has left: nothing is mended for it. */
  readonly accessToken?: string
  /** Goes out in the name of this player or not at all, whoever has signed in meanwhile. */
  readonly playerId?: string
  /** So long ago, by the device's clock, the player did what the server hears of only now. */
  readonly waitedMs?: number | undefined
  /** Gives the request up. */
  readonly signal?: AbortSignal | undefined
}

/** What a refusal may still be answered with before the same request goes out again. */
interface Permissions {
  readonly region: boolean
  readonly credentials: boolean
  readonly email: boolean
}

interface Refusal {
  readonly message: string
  readonly code: string | undefined
  readonly httpStatus: number
  readonly extensions: JsonMap
}

/**
 * Runs a query or mutation. Where a refusal can be mended (a token that ran out, another region, an unconfirmed
 * e-mail address) it is, and the request goes out again. Rejects with an `ApiRequestError`, or a `FormatError` for an
 * answer that is none.
 */
export async function runGraphQlRequest<T>(
  api: ApiClient,
  operation: Operation,
  {
    variables = {},
    parse,
    silent = api.isQuiet || !operation.isLoud,
    auth = true,
    accessToken,
    playerId,
    waitedMs,
    signal,
  }: GraphQlRequest<T>,
): Promise<T> {
  const { name, document } = operation
  const extensions = waitedMs === undefined ? {} : { extensions: { waitedMs } }
  let allowed: Permissions | undefined = { region: true, credentials: true, email: true }
  for (;;) {
    const { request, response } = await api.postGraphqlEnvelope(
      { operationName: name, query: document, variables, ...extensions },
      { silent, skipBearerAuth: !auth, accessToken, playerId, signal },
    )
    const refusal = refusalIn(response.body)
    if (!refusal) return readAnswer(api, operation, response.body, parse)
    allowed = accessToken === undefined ? await mend(api, refusal, allowed, auth, request) : undefined
    if (!allowed) throw refusalError(refusal, request)
  }
}

/** Reads what came over another way than a request; a refusal is thrown as it is. */
export function readGraphQlAnswer<T>(
  api: ApiClient,
  operation: Operation,
  { variables = {}, parse }: Pick<GraphQlRequest<T>, 'variables' | 'parse'>,
  body: unknown,
): T {
  const refusal = refusalIn(body)
  if (!refusal) return readAnswer(api, operation, body, parse)
  const asked = { operationName: operation.name, query: operation.document, variables }
  throw refusalError(refusal, { path: '/graphql', headers: {}, body: asked })
}

function readAnswer<T>(
  api: ApiClient,
  { name, outdates = [] }: Operation,
  body: unknown,
  parse: (value: unknown) => T,
): T {
  const fields = jsonMapOrEmpty(jsonMapOrEmpty(body).data)
  if (!Object.hasOwn(fields, name)) throw new FormatError(`GraphQL response has no ${name} field`)
  const answer = parse(fields[name])
  api.answers.emit({ operation: name, data: fields[name], outdates })
  return answer
}

function refusalIn(body: unknown): Refusal | undefined {
  const { errors } = jsonMapOrEmpty(body)
  if (!Array.isArray(errors) || errors.length === 0) return undefined
  const { message, extensions: given } = jsonMapOrEmpty(errors[0])
  const extensions = jsonMapOrEmpty(given)
  return {
    message: optionalTextForm(message) ?? 'GraphQL request failed',
    code: optionalTextForm(extensions.code),
    httpStatus: optionalNumber(extensions.httpStatus, 'httpStatus') ?? 400,
    extensions,
  }
}

/** Does what the refusal asks for; answers with what is still allowed when the request should go out again. */
async function mend(
  api: ApiClient,
  { code, httpStatus, extensions }: Refusal,
  allowed: Permissions,
  auth: boolean,
  request: ApiRequest,
): Promise<Permissions | undefined> {
  const withNewCredentials = { region: true, credentials: false, email: true }
  switch (code) {
    case 'REGION_REDIRECT': {
      const { regionId: id, apiOrigin, wsUrl } = extensions
      const endpoints = allowed.region ? parseRegionEndpoints({ id, apiOrigin, wsUrl }) : undefined
      return endpoints && (await api.region.apply(endpoints)) ? { ...allowed, region: false, email: true } : undefined
    }
    case 'GUEST_TOKEN_EXPIRED':
    case 'INVALID_GUEST_TOKEN':
      return allowed.credentials && (await api.ensureSession(true)) ? withNewCredentials : undefined
    case 'UNAUTHENTICATED':
      if (httpStatus !== 401 || !auth || !allowed.credentials) return undefined
      if (await api.refreshTokens()) return withNewCredentials
      // Nobody has said that the session is over: the player is signed in, and the line has failed.
      if (await api.tokens.readRefreshToken()) {
        throw new ApiRequestError('connectionError', 'The session could not be renewed', request)
      }
      return undefined
    case 'EMAIL_VERIFICATION_REQUIRED':
      return auth && allowed.email && (await api.emailVerification.awaitEmailVerification())
        ? { ...allowed, email: false }
        : undefined
    case 'ACCOUNT_TRANSFERRING':
      if (auth) api.accountTransferring.emit()
      return undefined
    case 'CLIENT_UPGRADE_REQUIRED':
    case 'PROTOCOL_UPGRADE_REQUIRED':
      api.apiClientUpgrade.emit(readUpgrade(extensions))
      return undefined
    default:
      if (auth && isSessionTerminationCode(code)) await api.invalidateSession(code, request.headers.Authorization)
      return undefined
  }
}

function readUpgrade(extensions: JsonMap) {
  const minBuildNumber = optionalInt(extensions.minBuildNumber, 'minBuildNumber')
  const downloadPageKey = optionalTextForm(extensions.downloadPageKey)
  const requiredProtocolVersion = optionalInt(extensions.requiredProtocolVersion, 'requiredProtocolVersion')
  return upgradeRequirement({
    ...(minBuildNumber !== undefined && { minBuildNumber }),
    ...(downloadPageKey !== undefined && { downloadPageKey }),
    ...(requiredProtocolVersion !== undefined && { requiredProtocolVersion }),
  })
}

function refusalError({ message, code, httpStatus, extensions }: Refusal, request: ApiRequest): ApiRequestError {
  const { minBuildNumber, downloadPageKey } = extensions
  const requiresCaptcha = extensions.requiresCaptcha === true
  const body = { message, code, requiresCaptcha, minBuildNumber, downloadPageKey, extensions }
  return new ApiRequestError('badResponse', message, request, { status: httpStatus, headers: {}, body })
}
