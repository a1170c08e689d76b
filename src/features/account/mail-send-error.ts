import type { PlainTextId } from '#core/l10n/table.ts'
import { AuthApiException } from './auth-api-exception.ts'

/** What the code in the mail is for. */
export type AuthMailKind = 'emailVerification' | 'registrationCode'

/** The server has sent this address a code less than a minute ago. */
export function isCodeRateLimited(error: unknown): boolean {
  return error instanceof AuthApiException && error.code === 'REGISTRATION_CODE_RATE_LIMITED'
}

/** What is wrong with the address itself. */
export const addressRefusals: Readonly<Record<string, PlainTextId>> = {
  EMAIL_DOMAIN_NOT_SUPPORTED: 'thisEmailServiceIsntSupportedUse',
  EMAIL_UNDELIVERABLE: 'thisAddressCantReceiveEmailCheck',
  EMAIL_INVALID: 'enterAValidEmailAddress',
}

const refusals: Readonly<Record<AuthMailKind, Readonly<Record<string, PlainTextId>>>> = {
  emailVerification: { RATE_LIMITED: 'tooManyCodesSentTryAgain' },
  registrationCode: { RATE_LIMITED: 'youveReachedTodaysLimitTryAgain' },
}

/** Why no code was sent. */
export function mailSendErrorMessage(error: unknown, kind: AuthMailKind): PlainTextId {
  if (!(error instanceof AuthApiException)) return 'couldNotSendTheCodePlease'
  if (error.httpStatus === undefined) return 'cantConnectCheckYourConnectionAnd'
  const messages: Readonly<Record<string, PlainTextId>> = {
    REGISTRATION_CODE_RATE_LIMITED: 'pleaseWaitAMomentBeforeSending',
    REGISTRATION_EMAIL_UNAVAILABLE: 'weCantSendEmailRightNow',
    ...addressRefusals,
    ...refusals[kind],
  }
  return messages[error.code ?? ''] ?? 'couldNotSendTheCodePlease'
}
