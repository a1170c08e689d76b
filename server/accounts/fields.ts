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

/** Whoever guesses begins with these. */
const commonPasswords = new Set(
  `password password1 password12 password123 passw0rd p@ssw0rd 12345678 123456789 1234567890 0123456789 87654321
   987654321 11223344 12344321 123123123 11111111 1q2w3e4r 1q2w3e4r5t 1qaz2wsx qwertyui qwertyuiop qwerty12 qwerty123
   qwer1234 q1w2e3r4 asdfghjk asdfghjkl asdf1234 zxcvbnm1 abcd1234 abc12345 abcdefgh a1234567 a12345678 aa123456 iloveyou
   iloveyou1 sunshine princess football baseball superman trustno1 letmein1 welcome1 computer internet whatever 5201314520
   woaini1314 woaini520 a123456789 qq123456 changeme dragon12 monkey12`.split(/\s+/),
)
const fewestDifferent = 4

/** Whether strangers would soon find this password of the account with that address. */
export function isEasyPassword(password: string, email = ''): boolean {
  const plain = password.trim().toLowerCase()
  const address = email.trim().toLowerCase()
  return (
    new Set(plain).size < fewestDifferent ||
    commonPasswords.has(plain) ||
    /^kaloran\d*$/.test(plain) ||
    [address, address.split('@')[0]].includes(plain)
  )
}

export function readNewPassword(password: string, email?: string | null): string {
  const fault = passwordFault(password) ?? (isEasyPassword(password, email ?? '') ? 'PASSWORD_TOO_EASY' : undefined)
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
