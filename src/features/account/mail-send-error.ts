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

const tooMany: Readonly<Record<AuthMailKind, PlainTextId>> = {
  emailVerification: 'tooManyCodesSentTryAgain',
  registrationCode: 'youveReachedTodaysLimitTryAgain',
}

const refusals: Readonly<Record<string, PlainTextId>> = {
  ...addressRefusals,
  REGISTRATION_CODE_RATE_LIMITED: 'pleaseWaitAMomentBeforeSending',
  REGISTRATION_EMAIL_UNAVAILABLE: 'weCantSendEmailRightNow',
}

/** Why no code was sent. */
export function mailSendErrorMessage(error: unknown, kind: AuthMailKind): PlainTextId {
  if (!(error instanceof AuthApiException)) return 'couldNotSendTheCodePlease'
  if (error.httpStatus === undefined) return 'cantConnectCheckYourConnectionAnd'
  if (error.code === 'RATE_LIMITED') return tooMany[kind]
  return refusals[error.code ?? ''] ?? 'couldNotSendTheCodePlease'
}
