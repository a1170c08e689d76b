import { reaction } from 'mobx'
import { type Get, provider } from '#core/container.ts'
import { appUiLocales } from '#core/l10n/locale.ts'
import { apiClientProvider } from '#core/net/api-client.ts'
import { currentBusinessDay } from '#core/net/business-day.ts'
import { backButtonProvider } from '#core/platform/back-button.ts'
import { pendingRegionTransferProvider } from '#features/account/region/pending-transfer.ts'
import { sessionControllerProvider } from '#features/account/session.ts'
import type { Viewer } from '#features/account/viewer.ts'
import { boardAppearanceProvider } from '#features/settings/board-appearance.ts'
import { immersiveModeProvider } from '#features/settings/immersive-mode.ts'
import { languagePreferenceProvider } from '#features/settings/language-preference.ts'
import { themeStyleProvider } from '#features/settings/theme-style.ts'
import { loadOverlays } from '#ui/kit/overlay/late-view.tsx'
import { queryClientProvider } from '#ui/query-client.ts'
import { errorReporterProvider } from './errors/error-reporter.ts'
import { firstPageProvider } from './first-page.ts'
import { appLanguageProvider } from './language.ts'
import { loadPatiently } from './load-patiently.ts'
import { fetchPage } from './routes/page-view.tsx'
import { routerProvider } from './routes/router.ts'
import { tabPaths } from './routes/table.ts'

/** What goes on for as long as the app is open, whatever page stands. */
export class AppLife {
  private settingsSynced: Promise<unknown> = Promise.resolve()

  constructor(private readonly get: Get) {}

  /** Begins once the first view stands; returns what ends it. */
  start() {
    const { get } = this
    const session = get(sessionControllerProvider)
    const router = get(routerProvider)
    const stops = [
      get(appLanguageProvider).start(),
      reaction(
        () => appUiLocales[get(appLanguageProvider).locale].tag,
        (tag, before) => {
          get(apiClientProvider).language = tag
          // What the backend said before, it said in the old language.
          if (before) void get(queryClientProvider).invalidateQueries()
        },
        { fireImmediately: true },
      ),
      get(pendingRegionTransferProvider).start(),
      session.start(),
      router.start(),
      get(backButtonProvider).listen(this.goBack),
      get(immersiveModeProvider).start(),
      reaction(() => router.pages.top.address, get(errorReporterProvider).setCurrentRoute, { fireImmediately: true }),
      reaction(
        () => {
          const { prefersImmersive = false, immersiveInLandscape = false } = router.topScreen ?? {}
          return { wantsImmersive: prefersImmersive, immersiveInLandscape }
        },
        get(immersiveModeProvider).setTopPage,
        { fireImmediately: true },
      ),
      reaction(
        () => session.viewer,
        (viewer, before) => this.followViewer(viewer, before),
      ),
    ]
    if (!session.isReady) void session.restoreSession(() => this.settingsSynced)
    let isOver = false
    const startRest = async () => {
      await get(firstPageProvider).stands
      const { startBackground } = await loadPatiently(() => import('./background.ts'))
      if (isOver) return
      stops.push(...startBackground(get))
      // What the first taps open comes before dialogs and menus.
      const tabs = tabPaths.flatMap((path) => router.open(path, undefined)?.load ?? [])
      await Promise.allSettled(tabs.map(fetchPage))
      await loadOverlays()
    }
    void startRest()
    return () => {
      isOver = true
      for (const stop of stops) stop()
    }
  }

  /** What lies on top goes first: a dialog, a page, then any tab but the first. */
  private readonly goBack = () => {
    const { pages, canGoHome } = this.get(routerProvider)
    if (pages.askBefore()) return
    if (pages.top.depth > 0) pages.back()
    else if (pages.top.path === tabPaths[0] || !canGoHome) this.get(backButtonProvider).leaveApp()
    else pages.go(tabPaths[0])
  }

  /** Takes over what the account knows of the player's settings. */
  private async syncAfterSignIn(viewer: Viewer) {
    const { get } = this
    await Promise.all([
      get(themeStyleProvider).loadThemeStyle(),
      get(languagePreferenceProvider).syncAppLanguageFromViewer(viewer.preferredLanguage),
      get(boardAppearanceProvider).loadBoardAppearance(),
    ])
  }

  private followViewer(viewer: Viewer | undefined, before: Viewer | undefined) {
    if (viewer?.id !== before?.id) {
      this.get(queryClientProvider).clear()
      this.get(currentBusinessDay).discard()
    }
    if (viewer && !before) this.settingsSynced = this.syncAfterSignIn(viewer)
    else if (viewer && viewer.preferredLanguage !== before?.preferredLanguage) {
      void this.get(languagePreferenceProvider).syncAppLanguageFromViewer(viewer.preferredLanguage)
    }
  }
}

export const appLifeProvider = provider((get) => new AppLife(get))
