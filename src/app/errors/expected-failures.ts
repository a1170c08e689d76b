import { ApiRequestError, apiErrorCode, isNetworkErrorKind } from '#core/net/failure.ts'

/** Refusals that belong to ordinary use. */
const expectedCodes = [
  'UNAUTHENTICATED',
  'INVALID_CREDENTIALS',
  'RATE_LIMITED',
  'INVALID_MOVE',
  'ROOM_FULL',
  'VALIDATION_',
]

/** What the browsers' `fetch` says when the network is away. */
const lostConnection = /Failed to fetch|Load failed|NetworkError/

/** Browsers tell through the same event that a view was measured again in the next frame. */
const browserNotice = /^ResizeObserver loop/

/** The error as its filters see it: a refusal's code counts as part of its text. */
export function errorText(error: unknown): string {
  const code = apiErrorCode(error)
  return code ? `${error} (${code})` : String(error)
}

/** Whether the backend had a fault of its own; such reports are always wanted, but not by the hundred. */
export function isInternalError(error: unknown): boolean {
  return errorText(error).includes('INTERNAL_ERROR')
}

/** Whether a failure is part of ordinary use and no fault of the app. */
export function shouldSkipAutomaticReport(error: unknown): boolean {
  if (isInternalError(error)) return false
  const text = errorText(error)
  if (expectedCodes.some((code) => text.includes(code))) return true
  if (error instanceof ApiRequestError) return isLost(error) || /connection|SocketException|timed out|cancel/.test(text)
  return error instanceof TypeError ? lostConnection.test(text) : browserNotice.test(text)
}

function isLost({ kind }: ApiRequestError): boolean {
  return isNetworkErrorKind(kind) || kind === 'cancelled' || kind === 'badCertificate'
}
