import { jsonMapOrEmpty } from '#core/json.ts'
import type { AppUiLocale } from '#core/l10n/locale.ts'
import type { AppLocalizations } from '#core/l10n/table.ts'
import { ApiRequestError, apiErrorBody, apiErrorCode } from '#core/net/failure.ts'
import { type ExplainBlocker, parseBlockers, type TransferBlocker } from './blocker.ts'
import { accountTexts } from './texts.ts'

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

/** The refusal in a failed request; other errors stay what they are. */
export function toRefusal(error: unknown, Refusal: typeof AccountRefusal): unknown {
  if (!(error instanceof ApiRequestError)) return error
  const { blockers } = jsonMapOrEmpty(apiErrorBody(error).extensions)
  return new Refusal(apiErrorCode(error) ?? 'UNKNOWN', parseBlockers(blockers))
}

export function refusalText(
  { code, blockers }: AccountRefusal,
  explainBlocker: ExplainBlocker,
  texts: AppLocalizations,
  locale: AppUiLocale,
): string {
  switch (code) {
    case 'CURRENT_PASSWORD_INVALID':
      return texts.thatPasswordIsNotCorrectTry
    case 'REAUTH_FAILED':
      return accountTexts.identityNotConfirmed[locale]
    case 'APPLE_REAUTH_REQUIRED':
      return texts.thisAccountUsesSignInWith
    case 'RATE_LIMITED':
      return texts.tooManyAttemptsTryAgainLater
    case 'ACCOUNT_DELETION_BLOCKED':
    case 'REGION_TRANSFER_BLOCKED':
      return explainBlocker(blockers[0]?.code, texts, locale)
    default:
      return texts.somethingWentWrongTryAgainLater
  }
}
