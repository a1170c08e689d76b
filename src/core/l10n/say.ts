import type { AppUiLocale } from './locale.ts'
import type { AppLocalizations, OwnText, PlainTextId } from './table.ts'

/**
 * What a controller says, before a view puts it into the player's language: a text of the catalogue by its id, a
 * feature's own text, or a phrase with values in it.
 */
export type Sayable = PlainTextId | OwnText | ((texts: AppLocalizations, locale: AppUiLocale) => string)

/** One after another: a full stop of Chinese or Japanese needs no blank behind it. */
export const joinSentences = (...sentences: readonly string[]) => sentences.join(' ').replace(/([。！？]) /g, '$1')

export function sayIn(texts: AppLocalizations, locale: AppUiLocale, what: Sayable): string {
  if (typeof what === 'string') return texts[what]
  return typeof what === 'function' ? what(texts, locale) : what[locale]
}
