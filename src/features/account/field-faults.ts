import {
  isDisplayName,
  isEmailAddress,
  mixesAlphabets,
  type PasswordFault,
  passwordFault,
} from '#core/account-fields.ts'
import type { Sayable } from '#core/l10n/say.ts'
import { accountTexts } from './texts.ts'

/** What is wrong with a field, as the text that says so. */
export type Fault = Sayable | undefined

const passwordTexts: Readonly<Record<PasswordFault, Sayable>> = {
  PASSWORD_TOO_SHORT: 'passwordMustBeAtLeast8',
  PASSWORD_TOO_LONG: 'passwordMustNotExceed72Utf',
}

export function emailFault(email: string): Fault {
  return isEmailAddress(email.trim()) ? undefined : 'enterAValidEmailAddress'
}

export function newPasswordFault(password: string): Fault {
  const fault = passwordFault(password)
  return fault && passwordTexts[fault]
}

export function displayNameFault(name: string): Fault {
  if (mixesAlphabets(name)) return accountTexts.nameMixesAlphabets
  return isDisplayName(name) ? undefined : 'enterADisplayNameWith1'
}

export function mailedCodeFault(code: string): Fault {
  return /^\d{6}$/.test(readMailedCode(code)) ? undefined : 'enterAValidSixDigitCode'
}

/** The digits of a text, in any writing. A field keeps them as typed: changed under a keyboard that composes, they come twice. */
export const digitsIn = (text: string) => text.replace(/\P{Nd}/gu, '')

/** A code as it was mailed: Japanese and Chinese keyboards type wide digits, others those of their own writing. */
export const readMailedCode = (typed: string) => typed.trim().replace(/\p{Nd}/gu, plainDigit)

/** The digits of a writing follow on each other. */
function plainDigit(digit: string): string {
  const place = digit.codePointAt(0)!
  let zero = place
  while (/\p{Nd}/u.test(String.fromCodePoint(zero - 1))) zero--
  return `${(place - zero) % 10}`
}
