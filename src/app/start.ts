import type { Container } from '#core/container.ts'
import { isKnownFault } from '#core/known-fault.ts'
import { apiClientProvider } from '#core/net/api-client.ts'
import { clientIdentityProvider } from '#core/net/client-identity.ts'
import { currentRegionEndpoints } from '#core/net/endpoints.ts'
import { regionServiceProvider } from '#core/net/regions.ts'
import { followKeyboard } from '#core/platform/keyboard.ts'
import { deviceScreenProvider } from '#core/platform/screen.ts'
import { newVoicePlayerProvider } from '#core/platform/sounds.ts'
import { pendingRegionTransferProvider } from '#features/account/region/pending-transfer.ts'
import { boardAppearanceProvider } from '#features/settings/board-appearance.ts'
import { diagnosticsProvider } from '#features/settings/diagnostics.ts'
import { languagePreferenceProvider } from '#features/settings/language-preference.ts'
import { onlineGamePreferencesProvider } from '#features/settings/online-game-preferences.ts'
import { themeStyleProvider } from '#features/settings/theme-style.ts'
import { followKeys } from '#ui/kit/keys.ts'
import { followTaps } from '#ui/kit/taps.ts'
import { isTabletSize } from '#ui/layout.ts'
import { errorReporterProvider } from './errors/error-reporter.ts'
import { appLanguageProvider } from './language.ts'

/** Brings the app up to its first view. Errors are caught from the first line on; nothing here keeps the view away. */
export async function startApp(container: Container, showFirstView: () => void) {
  const { get } = container
  const reporter = get(errorReporterProvider)
  container.set(diagnosticsProvider, reporter)
  window.addEventListener('error', ({ error, message }) =>
    reporter.reportError(error ?? message, isKnownFault(error) ? 'REACT' : 'UNCAUGHT_ZONE'),
  )
  window.addEventListener('unhandledrejection', ({ reason }) => reporter.reportError(reason, 'UNCAUGHT_ZONE'))
  const reporterReady = reporter.start()
  followKeyboard()
  followTaps(window)
  followKeys(window)
  // The tap that opens a page where somebody speaks has to wake the sound.
  get(newVoicePlayerProvider)
  // Phones stay upright; the few pages that turn say so while they stand.
  if (!isTabletSize(window.innerWidth, window.innerHeight)) get(deviceScreenProvider).lockOrientation('portrait')

  await Promise.allSettled([
    get(clientIdentityProvider).load(),
    get(currentRegionEndpoints).restore(),
    get(pendingRegionTransferProvider).restorePendingTransfer(),
    get(themeStyleProvider).loadThemeStyle(),
    get(boardAppearanceProvider).loadBoardAppearance(),
    get(onlineGamePreferencesProvider).load(),
    get(languagePreferenceProvider).load().then(get(appLanguageProvider).load),
  ])
  void discoverRegion({ get })
  showFirstView()

  await reporterReady
  requestAnimationFrame(() => void reporter.flushClientErrors())
}

async function discoverRegion({ get }: Pick<Container, 'get'>) {
  // Read before anybody is led to sign in first.
  const { pathname, search } = window.location
  const invitedTo = pathname === '/play/invite' ? new URLSearchParams(search).get('r') : null
  const accessToken = await get(apiClientProvider).tokens.readAccessToken()
  await get(regionServiceProvider).discoverRegion(Boolean(accessToken), invitedTo ?? undefined)
}
