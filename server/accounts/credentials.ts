import { Refusal } from '../refusal.ts'

const emailForm =
  /^[A-Z0-9.!#$%&'*+/=?^_`{|}~-]+@[A-Z0-9](?:[A-Z0-9-]{0,61}[A-Z0-9])?(?:\.[A-Z0-9](?:[A-Z0-9-]{0,61}[A-Z0-9])?)+$/i
const longestEmail = 254

export function readEmail(text: string): string {
  const email = text.trim()
  if (email.length > longestEmail || !emailForm.test(email)) throw new Refusal('EMAIL_INVALID', 'Invalid email address')
  return email
}

export function readNewPassword(password: string): string {
  if (password.length < 8) throw new Refusal('PASSWORD_TOO_SHORT', 'Password must contain at least 8 characters')
  if (Buffer.byteLength(password) > 72) {
    throw new Refusal('PASSWORD_TOO_LONG', 'Password must not exceed 72 UTF-8 bytes')
  }
  return password
}

const mostCharacters = 24

/** The name as it is kept; undefined when it is blank. */
export function readDisplayName(text: string | null | undefined): string | undefined {
  const name = text?.trim().normalize('NFC') ?? ''
  if ([...name].length > mostCharacters || /\p{Cc}/u.test(name)) {
    throw new Refusal('DISPLAY_NAME_INVALID', `Display name must contain 1 to ${mostCharacters} visible characters`)
  }
  return name || undefined
}
