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

/** Whoever guesses begins with these. */
const commonPasswords = new Set(
  `password password1 password12 password123 passw0rd p@ssw0rd 12345678 123456789 1234567890 0123456789 87654321
   987654321 11223344 12344321 123123123 11111111 1q2w3e4r 1q2w3e4r5t 1qaz2wsx qwertyui qwertyuiop qwerty12 qwerty123
   qwer1234 q1w2e3r4 asdfghjk asdfghjkl asdf1234 zxcvbnm1 abcd1234 abc12345 abcdefgh a1234567 a12345678 aa123456 iloveyou
   iloveyou1 sunshine princess football baseball superman trustno1 letmein1 welcome1 computer internet whatever 5201314520
   woaini1314 woaini520 a123456789 qq123456 changeme dragon12 monkey12`.split(/\s+/),
)
const fewestDifferent = 4

export type PasswordFault = 'PASSWORD_TOO_SHORT' | 'PASSWORD_TOO_LONG' | 'PASSWORD_TOO_EASY'

/** What is wrong with a new password of the account with this address. */
export function passwordFault(password: string, email = ''): PasswordFault | undefined {
  if (password.length < shortestPassword) return 'PASSWORD_TOO_SHORT'
  if (new TextEncoder().encode(password).length > mostPasswordBytes) return 'PASSWORD_TOO_LONG'
  const plain = password.trim().toLowerCase()
  const address = email.trim().toLowerCase()
  const isEasy =
    new Set(plain).size < fewestDifferent ||
    commonPasswords.has(plain) ||
    /^kaloran\d*$/.test(plain) ||
    [address, address.split('@')[0]].includes(plain)
  return isEasy ? 'PASSWORD_TOO_EASY' : undefined
}

export const longestDisplayName = 24

/** A joiner and a colour sign hold an emoji together; anywhere else they are invisible. */
const emojiParts = /(?<=\p{ExtPict}\p{EMod}?)\uFE0F|(?<=\p{ExtPict}(?:\p{EMod}|\uFE0F)?)\u200D(?=\p{ExtPict})/gu
/** What isn't seen, turns the writing around, or breaks the line. */
const unseen = /[\p{Cc}\p{Cf}\p{Cs}\p{Co}\p{Zl}\p{Zp}\p{Default_Ignorable_Code_Point}\u2800]/u
const seen = /[\p{L}\p{N}\p{P}\p{S}]/u
/** More marks on one letter than any language writes leave the line. */
const towering = /\p{M}{3}/u
/** Their letters look alike: one word written in two of them passes for another one. */
const alphabets = [/\p{Script=Latin}/u, /\p{Script=Cyrillic}/u, /\p{Script=Greek}/u]

export const mixesAlphabets = (name: string) =>
  name.split(/[^\p{L}\p{M}]+/u).some((word) => alphabets.filter((letters) => letters.test(word)).length > 1)

/** Whether a name is seen as it is, by everybody. */
export function isDisplayName(text: string): boolean {
  const name = text.trim().normalize('NFC')
  const plain = name.replace(emojiParts, '')
  if (mixesAlphabets(name)) return false
  return [...name].length <= longestDisplayName && seen.test(plain) && !unseen.test(plain) && !towering.test(plain)
}
