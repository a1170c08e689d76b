import { Download, Store } from 'lucide-react'
import { useEffect, useState } from 'react'
import { jsonMapOrEmpty, optionalInt, readList, trimmedText } from '#core/json.ts'
import { type AppUiLocale, appLocalizationsForLocale, appUiLocales, parseAppUiLocale } from '#core/l10n/locale.ts'
import { apiClientProvider } from '#core/net/api-client.ts'
import { gql } from '#core/net/document.ts'
import { runGraphQlRequest } from '#core/net/request.ts'
import { useAnswer } from '#ui/answer.ts'
import { Answered } from '#ui/kit/answered.tsx'
import { AppIcon } from '#ui/kit/app-icon.tsx'
import { Button } from '#ui/kit/button.tsx'
import { ListGroup, RowBody } from '#ui/kit/list.tsx'
import { EmptyState } from '#ui/kit/message.tsx'
import { LoadingPage, Page } from '#ui/kit/page.tsx'
import { useNavigation } from '#ui/navigation.ts'
import { useService } from '#ui/services.ts'
import { type Language, LanguageScope, useOwnTexts, useTexts } from '#ui/texts.ts'
import { byteSizeText } from '../ai-resources.ts'
import { settingsTexts } from '../texts.ts'

const newestReleases = gql`query newestReleases {
  newestReleases { channel versionName downloadUrl byteSize storeUrl appStoreId }
}`

/** Where to get the app, in the order in which the page names them. */
const places: Readonly<Record<string, string>> = {
  WEBSITE: 'Android',
  GOOGLE_PLAY: 'Google Play',
  APP_STORE: 'App Store',
  MICROSOFT_STORE: 'Microsoft Store',
}

interface Offer {
  readonly channel: string
  readonly version: string
  /** Some can only be found by their name in the store. */
  readonly address: string | undefined
  readonly bytes: number | undefined
}

function readOffers(value: unknown): Offer[] {
  const offers = readList(value, 'newestReleases').map((entry): Offer => {
    const release = jsonMapOrEmpty(entry)
    const appStoreId = trimmedText(release.appStoreId)
    const address =
      trimmedText(release.downloadUrl) ??
      trimmedText(release.storeUrl) ??
      (appStoreId && `https://apps.apple.com/app/id${appStoreId}`)
    return {
      channel: trimmedText(release.channel) ?? '',
      version: trimmedText(release.versionName) ?? '',
      address,
      bytes: optionalInt(release.byteSize),
    }
  })
  return Object.keys(places).flatMap((place) => offers.filter(({ channel }) => channel === place))
}

/** Part of the website: speaks the language of its address, whatever the browser's is. */
export default function DownloadPage({ language }: { language: string }) {
  const [spoken, setSpoken] = useState<Language>()
  useEffect(() => {
    const locale = localeOf(language)
    appLocalizationsForLocale(locale).then((texts) => setSpoken({ locale, texts }), reportError)
  }, [language])
  if (!spoken) return <LoadingPage />
  return (
    <LanguageScope value={spoken}>
      <div lang={appUiLocales[spoken.locale].tag} className="h-full">
        <Downloads />
      </div>
    </LanguageScope>
  )
}

function localeOf(language: string): AppUiLocale {
  try {
    return parseAppUiLocale(language)
  } catch {
    return 'en'
  }
}

function Downloads() {
  const texts = useTexts()
  const own = useOwnTexts(settingsTexts)
  const navigation = useNavigation()
  const api = useService(apiClientProvider)
  const answer = useAnswer(['releases'], () =>
    runGraphQlRequest(api, newestReleases, { parse: readOffers, auth: false }),
  )
  const playHere = (kind: 'primary' | 'secondary') => (
    <Button kind={kind} data-key="download.play_here" onClick={() => navigation.go('/')}>
      {own.playInBrowser}
    </Button>
  )
  return (
    <Page title="" back={false} data-key="download.page" className="gap-6">
      <header className="flex flex-col items-center gap-2 pt-2 text-center">
        <AppIcon size={88} />
        <h1 className="mt-2 font-display text-3xl font-semibold">{texts.kaloran}</h1>
        <p className="text-muted">{texts.yourCoachForLearningAndPlaying}</p>
      </header>
      <Answered
        answer={answer}
        empty={<EmptyState title={own.noDownload} text={own.noDownloadYet} action={playHere('primary')} />}
      >
        {(offers) => (
          <>
            <ListGroup title={own.getTheApp}>
              {offers.map((offer) => (
                <OfferRow key={offer.channel} {...offer} />
              ))}
            </ListGroup>
            <div className="text-center">{playHere('secondary')}</div>
          </>
        )}
      </Answered>
    </Page>
  )
}

function OfferRow({ channel, version, address, bytes }: Offer) {
  const own = useOwnTexts(settingsTexts)
  const about = [own.versionX.replace('{version}', version), ...(bytes ? [byteSizeText(bytes)] : [])]
  const row = (
    <RowBody
      icon={channel === 'WEBSITE' ? <Download /> : <Store />}
      title={places[channel]}
      subtitle={about.join(' · ')}
      onward={address !== undefined}
    />
  )
  if (!address) return <div className="list-row">{row}</div>
  return (
    <a data-key={`download.${channel}`} href={address} className="list-row">
      {row}
    </a>
  )
}
