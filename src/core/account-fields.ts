// What an account takes as e-mail address, password and name. The app says it before the server has to.

const emailForm =
  /^[A-Z0-9.!#$%&'*+/=?^_`{|}~-]+@[A-Z0-9](?:[A-Z0-9-]{0,61}[A-Z0-9])?(?:\.[A-Z0-9](?:[A-Z0-9-]{0,61}[A-Z0-9])?)+$/i
const longestEmail = 254

export function isEmailAddress(text: string): boolean {
  return text.length <= longestEmail && emailForm.test(text)
}

const shortestPassword = 8
/** More than this the server's hash does not take. */
const mostPasswordBytes = 72

export type PasswordFault = 'PASSWORD_TOO_SHORT' | 'PASSWORD_TOO_LONG'

export function passwordFault(password: string): PasswordFault | undefined {
  if (password.length < shortestPassword) return 'PASSWORD_TOO_SHORT'
  if (new TextEncoder().encode(password).length > mostPasswordBytes) return 'PASSWORD_TOO_LONG'
  return undefined
}

export const longestDisplayName = 24

export function isDisplayName(name: string): boolean {
  const { length } = [...name.trim()]
  return length >= 1 && length <= longestDisplayName && !/\p{Cc}/u.test(name.trim())
}
