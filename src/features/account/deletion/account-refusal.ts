import { jsonMapOrEmpty } from '#core/json.ts'
import type { Sayable } from '#core/l10n/say.ts'
import { explain, isOffline, type Refusals } from '#core/net/explain.ts'
import { ApiRequestError, apiErrorBody, apiErrorCode } from '#core/net/failure.ts'
import { accountTexts } from '../texts.ts'
import { parseBlockers, type SayBlocker, type TransferBlocker } from './blocker.ts'

/** The backend would not do what a player wants with the account. */
export class AccountRefusal extends Error {
  override name = 'AccountRefusal'
  constructor(
    readonly code: string,
    readonly blockers: readonly TransferBlocker[] = [],
  ) {
    super(code)
  }

  override toString(): string {
    return `${this.name}(${this.code})`
  }
}

/** The refusal in a failed request; where no answer came, and for other errors, the error stays what it is. */
export function toRefusal(error: unknown, Refusal: typeof AccountRefusal): unknown {
  if (!(error instanceof ApiRequestError) || isOffline(error)) return error
  const { blockers } = jsonMapOrEmpty(apiErrorBody(error).extensions)
  return new Refusal(apiErrorCode(error) ?? 'UNKNOWN', parseBlockers(blockers))
}

const refusals: Refusals = {
  CURRENT_PASSWORD_INVALID: 'thatPasswordIsNotCorrectTry',
  REAUTH_FAILED: accountTexts.identityNotConfirmed,
  APPLE_REAUTH_REQUIRED: 'thisAccountUsesSignInWith',
  RATE_LIMITED: 'tooManyFailedAttemptsTryAgain',
}

/** Why the backend did not do it, in words for the player. */
export function sayRefusal(error: unknown, sayBlocker: SayBlocker): Sayable {
  const blocked = sayBlocker(error instanceof AccountRefusal ? error.blockers[0]?.code : undefined)
  return explain(error, { ...refusals, ACCOUNT_DELETION_BLOCKED: blocked, REGION_TRANSFER_BLOCKED: blocked })
}
