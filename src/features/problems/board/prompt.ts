import { type AppUiLocale, appUiLocales } from '#core/l10n/locale.ts'
import type { Problem } from '#core/problems/problem.ts'

/** The text in the player's language, else in another writing of it. */
function pickLocalizedText(texts: ReadonlyMap<string, string>, locale: AppUiLocale): string | undefined {
  const { tag } = appUiLocales[locale]
  const language = tag.split('-')[0]
  const related = [...texts].filter(([key]) => key.split(/[-_]/)[0] === language).map(([, text]) => text)
  return [texts.get(tag), ...related].map((text) => text?.trim()).find(Boolean)
}

/** What the problem asks for, in words. */
export function problemPrompt({ localizedPrompts, description }: Problem, locale: AppUiLocale): string {
  return localizedPrompts.size > 0 ? (pickLocalizedText(localizedPrompts, locale) ?? '') : description
}
