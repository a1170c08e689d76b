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
  return /^\d{6}$/.test(code.trim()) ? undefined : 'enterAValidSixDigitCode'
}
