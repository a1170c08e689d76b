/** Chinese and Japanese may end a line after any character. */
const gaps = /[\s\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}]+/u

/** A letter's width by its height, with some to spare. */
const letter = 0.72

/** A font size for a name in a `@container`, such that its longest word doesn't break, unless that took tiny letters. */
export function wholeWords(name: string): string {
  const longest = Math.max(...name.split(gaps).map((word) => word.length))
  return `clamp(0.75em, 100cqi / ${letter * longest}, 1em)`
}
