import { QueryClientProvider } from '@tanstack/react-query'
import { observer } from 'mobx-react-lite'
import { useEffect, useSyncExternalStore } from 'react'
import type { Container } from '#core/container.ts'
import { sessionScopeKey } from '#core/net/credentials/session-scope.ts'
import { sessionControllerProvider } from '#features/account/session.ts'
import { boardAppearanceProvider } from '#features/settings/board-appearance.ts'
import { themeStyleProvider } from '#features/settings/theme-style.ts'
import { SessionScope } from '#ui/answer.ts'
import { BoardAppearanceScope } from '#ui/board/appearance.ts'
import { useColorScheme } from '#ui/kit/color-scheme.ts'
import { LaunchOverlay } from '#ui/kit/launch/launch-overlay.tsx'
import { SnackBarHost } from '#ui/kit/overlay/snack-bar-host.tsx'
import { NavigationScope } from '#ui/navigation.ts'
import { queryClientProvider } from '#ui/query-client.ts'
import { Services } from '#ui/services.ts'
import { LanguageScope } from '#ui/texts.ts'
import { BareErrorScreen } from './errors/app-error-screen.tsx'
import { AppErrorBoundary, QuietBoundary } from './errors/error-boundary.tsx'
import { appLanguageProvider } from './language.ts'
import { LateViews } from './late-views.tsx'
import { appLifeProvider } from './life.ts'
import { routerProvider } from './routes/router.ts'
import { PageStack } from './shell/page-stack.tsx'
import { TestBanner } from './shell/test-banner.tsx'
import { SplashPage } from './splash.tsx'

const darkDevice = matchMedia('(prefers-color-scheme: dark)')

function followDevice(changed: () => void) {
  darkDevice.addEventListener('change', changed)
  return () => darkDevice.removeEventListener('change', changed)
}

/** Gives every view what the whole app shares: services, language, look and the way from page to page. */
export const AppRoot = observer(function AppRoot({ container }: { container: Container }) {
  const { pages } = container.get(routerProvider)
  const { isReady, viewer } = container.get(sessionControllerProvider)
  const { style } = container.get(themeStyleProvider)
  const { shown: appearance } = container.get(boardAppearanceProvider)
  const language = container.get(appLanguageProvider).current
  const isDarkDevice = useSyncExternalStore(followDevice, () => darkDevice.matches)
  useEffect(() => container.get(appLifeProvider).start(), [container])

  useColorScheme(style === 'system' ? (isDarkDevice ? 'dark' : 'blue') : style, appearance.board3d)

  if (!language) return <BareErrorScreen />
  return (
    <Services value={container}>
      <QueryClientProvider client={container.get(queryClientProvider)}>
        <SessionScope value={sessionScopeKey(viewer?.id)}>
          <LanguageScope value={language}>
            <BoardAppearanceScope value={appearance}>
              <NavigationScope value={pages}>
                <LaunchOverlay ready={isReady}>
                  <AppErrorBoundary>{isReady ? <PageStack /> : <SplashPage />}</AppErrorBoundary>
                  <TestBanner />
                  <QuietBoundary>
                    <LateViews />
                  </QuietBoundary>
                  <QuietBoundary>
                    <SnackBarHost />
                  </QuietBoundary>
                </LaunchOverlay>
              </NavigationScope>
            </BoardAppearanceScope>
          </LanguageScope>
        </SessionScope>
      </QueryClientProvider>
    </Services>
  )
})
