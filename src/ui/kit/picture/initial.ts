const characters = new Intl.Segmenter(undefined, { granularity: 'grapheme' })

/** The first character of a name as a person sees it: a whole emoji, an accented letter. Empty for an empty name. */
export function initialOf(name: string): string {
  return characters.segment(name.trim())[Symbol.iterator]().next().value?.segment ?? ''
}
