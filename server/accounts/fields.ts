import { isDisplayName, isEmailAddress, longestDisplayName, passwordFault } from '#core/account-fields.ts'
import { Refusal } from '../refusal.ts'

export function readEmail(text: string): string {
  const email = text.trim()
  if (!isEmailAddress(email)) throw new Refusal('EMAIL_INVALID', 'Invalid email address')
  return email
}

const passwordTexts = {
  PASSWORD_TOO_SHORT: 'Password must contain at least 8 characters',
  PASSWORD_TOO_LONG: 'Password must not exceed 72 UTF-8 bytes',
  PASSWORD_TOO_EASY: 'This password is easy to guess. Choose another one.',
}

export function readNewPassword(password: string, email?: string | null): string {
  const fault = passwordFault(password, email ?? undefined)
  if (fault) throw new Refusal(fault, passwordTexts[fault])
  return password
}

/** The name as it is kept; undefined when it is blank. */
export function readDisplayName(text: string | null | undefined): string | undefined {
  const name = text?.trim().normalize('NFC')
  if (!name) return undefined
  if (isDisplayName(name)) return name
  throw new Refusal('DISPLAY_NAME_INVALID', `Display name must contain 1 to ${longestDisplayName} visible characters`)
}
