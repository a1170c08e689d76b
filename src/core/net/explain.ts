import type { Sayable } from '../l10n/say.ts'
import { ApiRequestError, apiErrorCode, isNetworkErrorKind } from './failure.ts'

/** What to say for each refusal that a player can do something about, by its code. */
export type Refusals = Readonly<Record<string, Sayable>>

/** No answer came: the connection is to blame, not the request. */
export function isOffline(error: unknown): boolean {
  return error instanceof ApiRequestError && isNetworkErrorKind(error.kind)
}

/** Why a request failed, as the player is told: the connection, a known refusal, else `otherwise`. */
export function explain(
  error: unknown,
  refusals: Refusals = {},
  otherwise: Sayable = 'somethingWentWrongTryAgainLater',
): Sayable {
  if (isOffline(error)) return 'cantConnectCheckYourConnectionAnd'
  const code = apiErrorCode(error) ?? ''
  return Object.hasOwn(refusals, code) ? refusals[code]! : otherwise
}
