/** A decimal as players read it: always with a point, so a komi of 7 reads "7.0". */
export function decimal(value: number): string {
  const text = String(value)
  return Number.isInteger(value) && !text.includes('e') ? `${text}.0` : text
}

/** The text for `key`; an enumeration member written "Kind.member" also finds "member". */
export function choose(key: string, texts: { readonly other: string; readonly [key: string]: string }): string {
  const own = (name: string) => (Object.hasOwn(texts, name) ? texts[name] : undefined)
  return own(key) ?? (key.includes('.') ? own(key.slice(key.lastIndexOf('.') + 1)) : undefined) ?? texts.other
}

/** A name within an English sentence: "an attachment", "a one-point jump". */
export const withArticle = (name: string): string =>
  `${/^(?!one)[aeiou]/i.test(name) ? 'an' : 'a'} ${name.replace(/\b[A-Z]/g, (letter) => letter.toLowerCase())}`

/** "1 move", "2 moves". */
export const counted = (count: number, one: string, more = `${one}s`): string => `${count} ${count === 1 ? one : more}`
