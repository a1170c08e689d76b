const characters = new Intl.Segmenter(undefined, { granularity: 'grapheme' })

/** The first characters of a name as a person sees them: a whole emoji, an accented letter. Empty for an empty name. */
export function initialOf(name: string, count = 1): string {
  const initials = [...characters.segment(name.trim().slice(0, 64))].slice(0, count)
  return initials.map(({ segment }) => segment).join('')
}
