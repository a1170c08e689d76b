import { isJsonMap, trimmedText } from '#core/json.ts'
import { isOffline } from '#core/net/explain.ts'
import { ApiRequestError } from '#core/net/failure.ts'

/** Why the backend would not sign somebody in or register them. */
export class AuthApiException extends Error {
  override name = 'AuthApiException'
  constructor(
    message: string,
    readonly code?: string,
    readonly requiresCaptcha = false,
    readonly httpStatus?: number,
  ) {
    super(message)
  }
}

/** The refusal in a failed request; where no answer came, and for other errors, the error stays what it is. */
export function toAuthApiException(error: unknown): unknown {
  if (!(error instanceof ApiRequestError) || isOffline(error)) return error
  const ownMessage = error.message || 'Login failed'
  const { status, body } = error.response ?? {}
  if (!isJsonMap(body)) return new AuthApiException(ownMessage, undefined, false, status)
  return new AuthApiException(
    trimmedText(body.message) ?? ownMessage,
    trimmedText(body.code),
    body.requiresCaptcha === true,
    status,
  )
}
