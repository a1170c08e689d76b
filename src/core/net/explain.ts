import type { Sayable } from '../l10n/say.ts'
import { ApiRequestError, apiErrorCode } from './failure.ts'

/** What to say for each refusal that a player can do something about, by its code. */
export type Refusals = Readonly<Record<string, Sayable>>

/** Ends a task with something of its own to say. */
export class SayableError extends Error {
  override name = 'SayableError'
  constructor(
    readonly what: Sayable,
    options?: ErrorOptions,
  ) {
    super(typeof what === 'string' ? what : 'Told in its own words', options)
  }
}

/** No answer came: the connection is to blame, not the request. */
export function isOffline(error: unknown): boolean {
  return error instanceof ApiRequestError && error.response === undefined
}

/** For what is asked again soon: `await fetch().catch(orUnheard)` is undefined while there is no network. */
export function orUnheard(error: unknown): undefined {
  if (!isOffline(error)) throw error
}

/** Why something failed, as the player is told: the connection, a known refusal, else `otherwise`. */
export function explain(
  error: unknown,
  refusals: Refusals = {},
  otherwise: Sayable = 'somethingWentWrongTryAgainLater',
): Sayable {
  if (error instanceof SayableError) return error.what
  if (isOffline(error)) return 'cantConnectCheckYourConnectionAnd'
  const code = apiErrorCode(error) ?? ''
  return Object.hasOwn(refusals, code) ? refusals[code]! : otherwise
}
