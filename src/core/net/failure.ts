import { isJsonMap, type JsonMap, jsonMapOrEmpty, optionalTextForm } from '../json.ts'
import type { TransportFailureKind } from './transport.ts'

export type ApiRequestErrorKind = TransportFailureKind | 'badResponse'

export interface GraphQlEnvelope {
  readonly operationName: string
  readonly query: string
  readonly variables: JsonMap
  /** Only what was done a while ago has any. */
  readonly extensions?: { readonly waitedMs: number } | undefined
}

export interface ApiRequest {
  readonly path: string
  readonly headers: Readonly<Record<string, string>>
  readonly body: GraphQlEnvelope
}

export interface ApiResponse {
  readonly status: number
  readonly headers: Readonly<Record<string, string>>
  readonly body: unknown
}

/** A request that got no answer, or a refusal. */
export class ApiRequestError extends Error {
  override name = 'ApiRequestError'
  constructor(
    readonly kind: ApiRequestErrorKind,
    message: string,
    readonly request: ApiRequest,
    readonly response?: ApiResponse,
  ) {
    super(message)
  }

  /** By this the backend's log knows the request. */
  get requestId(): string | undefined {
    return this.request.headers['X-Request-Id']
  }
}

/** What the backend says with a refusal; empty for every other error. */
export function apiErrorBody(error: unknown): JsonMap {
  return jsonMapOrEmpty(error instanceof ApiRequestError ? error.response?.body : undefined)
}

/** The code of a refusal, or of the error that a feature has made of one. */
export function apiErrorCode(error: unknown): string | undefined {
  const { code } = error instanceof ApiRequestError ? apiErrorBody(error) : jsonMapOrEmpty(error)
  return optionalTextForm(code)
}

/** Refusals after which the same request may still be welcome: later, from elsewhere, or with a newer app. */
const notYet: readonly unknown[] = [401, 408, 423, 425, 426, 429, 'REGION_REDIRECT', 'EMAIL_VERIFICATION_REQUIRED']

/** The backend has read the request and will never do what it asks for: sending it again helps nobody. */
export function isRefusedForGood(error: unknown): boolean {
  const status = error instanceof ApiRequestError ? (error.response?.status ?? 0) : 0
  const code = apiErrorCode(error)
  return code !== undefined && status >= 400 && status < 500 && !notYet.includes(status) && !notYet.includes(code)
}

export function isNetworkErrorKind(kind: ApiRequestErrorKind): boolean {
  return kind === 'connectTimeout' || kind === 'sendTimeout' || kind === 'receiveTimeout' || kind === 'connectionError'
}

/** A failed request as the person is told of it. */
export interface ApiFailure {
  readonly kind: 'network' | 'server' | 'client'
  readonly operation: string
  readonly statusCode?: number
  readonly message?: string
}

export function classifyApiFailure({ kind, request, response }: ApiRequestError): ApiFailure | undefined {
  const operation = request.body.operationName || request.path
  if (isNetworkErrorKind(kind)) return { kind: 'network', operation }
  const statusCode = response?.status ?? 0
  if (statusCode >= 500) return { kind: 'server', operation, statusCode }
  if (statusCode < 400 || statusCode === 401) return undefined
  const message = isJsonMap(response?.body) ? response.body.message : undefined
  return { kind: 'client', operation, statusCode, ...(isPresentable(message) && { message }) }
}

/** A short line, not a page of markup. */
function isPresentable(message: unknown): message is string {
  return typeof message === 'string' && message.length >= 1 && message.length <= 200 && !/[\n<]/.test(message)
}

/** The backend no longer serves this build of the app. */
export interface UpgradeRequirement {
  readonly code: 'CLIENT_UPGRADE_REQUIRED' | 'PROTOCOL_UPGRADE_REQUIRED'
  readonly minBuildNumber?: number
  readonly downloadPageKey?: string
  readonly requiredProtocolVersion?: number
}

export function upgradeRequirement(asked: Omit<UpgradeRequirement, 'code'>): UpgradeRequirement {
  const onlyProtocol = asked.requiredProtocolVersion !== undefined && asked.minBuildNumber === undefined
  return { code: onlyProtocol ? 'PROTOCOL_UPGRADE_REQUIRED' : 'CLIENT_UPGRADE_REQUIRED', ...asked }
}
