import type { Get } from '#core/container.ts'
import { offlineWeightsPrefetcherProvider } from '#core/engine/weights/prefetcher.ts'
import { appUiLocales } from '#core/l10n/locale.ts'
import { apiClientProvider } from '#core/net/api-client.ts'
import { lifecycleProvider } from '#core/platform/lifecycle.ts'
import { reconnectionProvider } from '#core/platform/reconnection.ts'
import { legalConsentGateProvider } from '#features/account/legal/legal-consent-gate.ts'
import { outboxesProvider } from '#features/account/outbox.ts'
import { sessionControllerProvider } from '#features/account/session.ts'
import { type Celebrations, goldRewardsProvider } from '#features/gold/gold-rewards.ts'
import { followProgress } from '#features/problems/progress/follow-progress.ts'
import { medalsProvider } from '#features/ranks/medals/medals.ts'
import { languagePreferenceProvider } from '#features/settings/language-preference.ts'
import { pushRegistrationProvider } from '#features/settings/push-registration.ts'
import { appUpdatesProvider } from '#features/settings/update/app-updates.ts'
import { followWardrobe } from '#features/wardrobe/follow-wardrobe.ts'
import { retryFailed } from '#ui/answer.ts'
import { queryClientProvider } from '#ui/query-client.ts'
import { followHome } from './home/follow-home.ts'
import { appLanguageProvider } from './language.ts'
import { reportLanguage } from './language-report.ts'
import { arrivalsProvider } from './links/arrivals.ts'
import { keepAppFiles } from './offline/keep-files.ts'
import { followOtherWindows } from './other-windows.ts'
import { preparePractice } from './prepare-practice.ts'
import { type Router, routerProvider } from './routes/router.ts'
import { followWithSystemBars } from './system-bars.ts'

/** Milestones wait until the player has come back from a game, an exam or anything against the clock. */
const celebrationsIn = (router: Router): Celebrations => ({
  get isFree() {
    const { signedIn, profileDone, rankDone } = router.access
    const isCelebrating = router.pages.top.path === '/streak/milestone'
    return signedIn && profileDone && rankDone && !isCelebrating && !router.topScreen?.isGame
  },
  show: (milestone) => router.pages.push('/streak/milestone', milestone),
})

/** Games against the engine that a guest of an earlier version has left are named before somebody else comes. */
async function settleGuests(get: Get): Promise<void> {
  const { trainingStoresProvider } = await import('#features/local-play/training/data/training-store.ts')
  await get(trainingStoresProvider).settleGuests()
}

/** What is always on, loaded once the first page stands: new services start here unless that page needs them. */
export function startBackground(get: Get): (() => void)[] {
  keepAppFiles()
  void settleGuests(get).catch(() => {})
  return [
    followProgress(get),
    followHome(get),
    reportLanguage(get),
    get(arrivalsProvider).start(),
    get(outboxesProvider).start(),
    followWardrobe(get),
    get(medalsProvider).start(),
    get(goldRewardsProvider).start(celebrationsIn(get(routerProvider))),
    get(pushRegistrationProvider).start(),
    get(appUpdatesProvider).start(),
    get(offlineWeightsPrefetcherProvider).start(),
    preparePractice(get),
    get(legalConsentGateProvider).start(() => appUiLocales[get(appLanguageProvider).locale].tag),
    get(reconnectionProvider).listen(() => void retryFailed(get(queryClientProvider), get(apiClientProvider))),
    followOtherWindows(get(sessionControllerProvider), get(lifecycleProvider)),
    followWithSystemBars(get),
    get(reconnectionProvider).listen(
      () =>
        void get(languagePreferenceProvider)
          .tellUntold()
          .catch(() => {}),
    ),
  ]
}
