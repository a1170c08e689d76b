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

/** What is wrong with a new password, as far as its length tells; the server also knows which are easy to guess. */
export function passwordFault(password: string): PasswordFault | undefined {
  if (password.length < shortestPassword) return 'PASSWORD_TOO_SHORT'
  return new TextEncoder().encode(password).length > mostPasswordBytes ? 'PASSWORD_TOO_LONG' : undefined
}

export const longestDisplayName = 24

/** A joiner and a colour sign hold an emoji together; anywhere else they are invisible. */
const emojiParts = /(?<=\p{ExtPict}\p{EMod}?)\uFE0F|(?<=\p{ExtPict}(?:\p{EMod}|\uFE0F)?)\u200D(?=\p{ExtPict})/gu
/** The sign of Indian scripts that takes a letter's vowel away. A joiner beside it says how the letters grow together. */
const virama = String.raw`[\u094D\u09CD\u0A4D\u0ACD\u0B4D\u0BCD\u0C4D\u0CCD\u0D4D\u0DCA]`
/** What isn't seen itself and yet belongs to the spelling: joiners of Indian and Arabic letters, and which form a Chinese one has. */
const spelling = new RegExp(
  [
    String.raw`(?<=${virama})[\u200C\u200D]`,
    String.raw`(?<=\p{L})\u200D(?=${virama})`,
    String.raw`(?<=\p{Script=Arabic})\u200C(?=\p{Script=Arabic})`,
    String.raw`(?<=\p{Script=Han})[\uFE00-\uFE02\u{E0100}-\u{E01EF}]`,
  ].join('|'),
  'gu',
)
/** What isn't seen, turns the writing around, or breaks the line. */
const unseen = /[\p{Cc}\p{Cf}\p{Cs}\p{Co}\p{Zl}\p{Zp}\p{Default_Ignorable_Code_Point}\u2800]/u
const seen = /[\p{L}\p{N}\p{P}\p{S}]/u
/**
 * More marks on one letter than any language writes leave the line. Accents, and Thai and Arabic marks, stand on top of each
 * other, two at most; where each has a place of its own, as in Burmese, there are up to four.
 */
const towering = /\p{Mn}{5}|(?:(?=\p{M})[\p{Script=Inherited}\p{Script=Thai}\p{Script=Arabic}\p{Script=Cyrillic}]){3}/u
/** Their letters look alike: one word written in two of them passes for another one. */
const alphabets = [/\p{Script=Latin}/u, /\p{Script=Cyrillic}/u, /\p{Script=Greek}/u]

export const mixesAlphabets = (name: string) =>
  name.split(/[^\p{L}\p{M}]+/u).some((word) => alphabets.filter((letters) => letters.test(word)).length > 1)

/** Whether a name is seen as it is, by everybody. */
export function isDisplayName(text: string): boolean {
  const name = text.trim().normalize('NFC')
  const plain = name.replace(emojiParts, '').replace(spelling, '')
  if (mixesAlphabets(name)) return false
  return [...name].length <= longestDisplayName && seen.test(plain) && !unseen.test(plain) && !towering.test(plain)
}
