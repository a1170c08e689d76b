import { type AppUiLocale, chooseLocale } from '#core/l10n/locale.ts'

/** The app's language for a tag, or for a list of them as browsers send it. */
export function localeOf(languages: string): AppUiLocale {
  const tags = languages.split(',').map((entry) => entry.split(';')[0]!.trim())
  return chooseLocale('system', tags.filter(isTag))
}

function isTag(text: string): boolean {
  try {
    return Intl.getCanonicalLocales(text).length === 1
  } catch {
    return false
  }
}
