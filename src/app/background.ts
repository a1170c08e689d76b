import type { Get } from '#core/container.ts'
import { offlineWeightsPrefetcherProvider } from '#core/engine/weights/prefetcher.ts'
import { appUiLocales } from '#core/l10n/locale.ts'
import { legalConsentGateProvider } from '#features/account/legal/legal-consent-gate.ts'
import { followProgress } from '#features/problems/progress/follow-progress.ts'
import { appLanguageProvider } from './language.ts'

/** What is always on, loaded once the first view stands: new services start here unless that view needs them. */
export function startBackground(get: Get): (() => void)[] {
  return [
    followProgress(get),
    get(offlineWeightsPrefetcherProvider).start(),
    get(legalConsentGateProvider).start(() => appUiLocales[get(appLanguageProvider).locale].tag),
  ]
}
