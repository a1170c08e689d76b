import type { PlainTextId } from '#core/l10n/table.ts'
import { isEmailAddress } from './email-address.ts'

/** What is wrong with a field, as the text that says so. */
export type Fault = PlainTextId | undefined

const shortestPassword = 8
/** More than this the server's hash does not take. */
const mostPasswordBytes = 72
const longestDisplayName = 24

export function emailFault(email: string): Fault {
  return isEmailAddress(email.trim()) ? undefined : 'enterAValidEmailAddress'
}

export function newPasswordFault(password: string): Fault {
  if (password.length < shortestPassword) return 'passwordMustBeAtLeast8'
  if (new TextEncoder().encode(password).length > mostPasswordBytes) return 'passwordMustNotExceed72Utf'
  return undefined
}

export function displayNameFault(name: string): Fault {
  const length = [...name.trim()].length
  return length >= 1 && length <= longestDisplayName ? undefined : 'enterADisplayNameWith1'
}

export function mailedCodeFault(code: string): Fault {
  return /^\d{6}$/.test(code.trim()) ? undefined : 'enterAValidSixDigitCode'
}
