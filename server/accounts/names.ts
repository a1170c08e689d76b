import { Refusal } from '../refusal.ts'

const mostCharacters = 24

/** The name as it is kept; undefined when it is blank. */
export function readDisplayName(text: string | null | undefined): string | undefined {
  const name = text?.trim().normalize('NFC') ?? ''
  if ([...name].length > mostCharacters || /\p{Cc}/u.test(name)) {
    throw new Refusal('DISPLAY_NAME_INVALID', `A name has 1 to ${mostCharacters} characters`)
  }
  return name || undefined
}
