import { type ReactNode, use, useState } from 'react'
import { Container } from '#core/container.ts'
import { appLocalizationsForLocale, appUiLocales, parseAppUiLocale } from '#core/l10n/locale.ts'
import { type ColorScheme, useColorScheme } from '#ui/kit/color-scheme.ts'
import { NavigationScope, PlaceScope } from '#ui/navigation.ts'
import { PageElementScope } from '#ui/page-element.ts'
import { Services } from '#ui/services.ts'
import { LanguageScope } from '#ui/texts.ts'

const query = new URLSearchParams(location.search)
const locale = parseAppUiLocale(query.get('lang') ?? 'en')
const loading = appLocalizationsForLocale(locale)
document.documentElement.lang = appUiLocales[locale].tag

const log = (name: string) => (to?: string) => console.info(name, to)
const place = { path: location.pathname, query }
const navigation = { push: log('push'), go: log('go'), back: log('back') }

/**
 * What the app puts around its views, for development pages. The address chooses the look:
 * "/dev.html?kit&scheme=dark&tactile=off&lang=ja".
 */
export function Stage({ container, children }: { container?: Container; children: ReactNode }) {
  const texts = use(loading)
  useColorScheme((query.get('scheme') ?? 'blue') as ColorScheme, query.get('tactile') !== 'off')
  const [services] = useState(() => container ?? new Container())
  const [page, setPage] = useState<HTMLElement | null>(null)
  return (
    <Services value={services}>
      <LanguageScope value={{ locale, texts }}>
        <NavigationScope value={navigation}>
          <div ref={setPage} className="relative h-dvh">
            <PageElementScope value={page}>
              <PlaceScope value={place}>{children}</PlaceScope>
            </PageElementScope>
          </div>
        </NavigationScope>
      </LanguageScope>
    </Services>
  )
}
