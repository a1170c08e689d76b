import type { Sayable } from '#core/l10n/say.ts'
import { explain, type Refusals } from '#core/net/explain.ts'
import { apiErrorCode } from '#core/net/failure.ts'

/** The server has sent this address a code less than a minute ago. */
export function isCodeRateLimited(error: unknown): boolean {
  return apiErrorCode(error) === 'REGISTRATION_CODE_RATE_LIMITED'
}

const addressRefusals: Refusals = {
  EMAIL_DOMAIN_NOT_SUPPORTED: 'thisEmailServiceIsntSupportedUse',
  EMAIL_UNDELIVERABLE: 'thisAddressCantReceiveEmailCheck',
  EMAIL_INVALID: 'enterAValidEmailAddress',
}

/** What is wrong with the address itself, if that is why no mail could be sent. */
export function addressFault(error: unknown): Sayable | undefined {
  return addressRefusals[apiErrorCode(error) ?? '']
}

const refusals: Refusals = {
  ...addressRefusals,
  REGISTRATION_CODE_RATE_LIMITED: 'pleaseWaitAMomentBeforeSending',
  REGISTRATION_EMAIL_UNAVAILABLE: 'weCantSendEmailRightNow',
}

/** Codes for new accounts are counted by the day, those that confirm an address by the hour. */
const rateLimited = {
  registrationCode: 'youveReachedTodaysLimitTryAgain',
  emailVerification: 'tooManyCodesSentTryAgain',
} satisfies Record<string, Sayable>

export type AuthMailKind = keyof typeof rateLimited

/** Why no code was sent. */
export function mailSendErrorMessage(error: unknown, kind: AuthMailKind): Sayable {
  return explain(error, { ...refusals, RATE_LIMITED: rateLimited[kind] }, 'couldNotSendTheCodePlease')
}
