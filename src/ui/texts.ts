import { createContext, use } from 'react'
import type { AppUiLocale } from '#core/l10n/locale.ts'
import { type Sayable, sayIn } from '#core/l10n/say.ts'
import type { AppLocalizations, OwnText } from '#core/l10n/table.ts'

export interface Language {
  readonly locale: AppUiLocale
  readonly texts: AppLocalizations
}

/** Puts the language in use around the views. */
export const LanguageScope = createContext<Language | null>(null)

function useLanguage(): Language {
  const language = use(LanguageScope)
  if (!language) throw new Error('No language around this view')
  return language
}

/** Every text of the app in the language in use. */
export function useTexts(): AppLocalizations {
  return useLanguage().texts
}

/** The interface language, for the server and for what is written in one language only. */
export function useAppLocale(): AppUiLocale {
  return useLanguage().locale
}

/** Puts what a controller says into the language in use. */
export function useSay(): (what: Sayable) => string {
  const { texts, locale } = useLanguage()
  return (what) => sayIn(texts, locale, what)
}

/** The texts of a feature's own table in the language in use. */
export function useOwnTexts<Id extends string>(table: Readonly<Record<Id, OwnText>>): Readonly<Record<Id, string>> {
  const { locale } = useLanguage()
  const texts = Object.entries<OwnText>(table).map(([id, text]) => [id, text[locale]])
  return Object.fromEntries(texts) as Record<Id, string>
}

/**
 * The `lang` of a sentence that may be English in a Japanese or Korean app, as lessons and coaches speak: with the page's
 * own language, screen readers would read it in the wrong voice.
 */
export const languageOf = (text: string): 'en' | undefined =>
  /[a-z]{2}/i.test(text) && !/[\p{Script=Han}\p{Script=Kana}\p{Script=Hira}\p{Script=Hang}]/u.test(text)
    ? 'en'
    : undefined
