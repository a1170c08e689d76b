import { Info, RefreshCw, Scale } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { useEffect, useState } from 'react'
import type { AppLocalizations, PlainTextId } from '#core/l10n/table.ts'
import { clientIdentityProvider } from '#core/net/client-identity.ts'
import { AppIcon } from '#ui/kit/app-icon.tsx'
import { ListGroup, ListRow } from '#ui/kit/list.tsx'
import { snackBarsProvider } from '#ui/kit/overlay/snack-bars.ts'
import { Page } from '#ui/kit/page.tsx'
import { StonesTurning } from '#ui/kit/stones.tsx'
import { useNavigation } from '#ui/navigation.ts'
import { useService } from '#ui/services.ts'
import { useTexts } from '#ui/texts.ts'
import { type AppUpdates, appUpdatesProvider } from './app-updates.ts'

const channelLabels: Readonly<Record<string, string | PlainTextId>> = {
  GOOGLE_PLAY: 'Google Play',
  APP_STORE: 'App Store',
  MICROSOFT_STORE: 'Microsoft Store',
  WEBSITE: 'websiteDownload',
  INTERNAL: 'internalTestBuild',
  APP_MARKET: 'appMarketplace',
}

/** "1.2.50+65" as "1.2.50 (65)", with the way it came. */
function versionText(texts: AppLocalizations, version: string, channel = ''): string {
  const [name = '', build] = version.split('+')
  const label = channelLabels[channel]
  const text = build ? texts.withBracket(name, build) : name
  return label ? `${text} · ${label in texts ? texts[label as PlainTextId] : label}` : text
}

function updateState(texts: AppLocalizations, { phase, progress }: AppUpdates): string {
  if (phase === 'checking') return texts.checkingForUpdates
  if (phase === 'downloading' || phase === 'storeDownloading') return texts.downloadingX(Math.round(progress * 100))
  if (phase === 'readyToInstall' || phase === 'awaitingInstallPermission') return texts.installUpdate
  return phase === 'storeReadyToRestart' ? texts.restartToFinishUpdating : texts.checkForUpdates
}

const AboutPage = observer(function AboutPage() {
  const texts = useTexts()
  const navigation = useNavigation()
  const updates = useService(appUpdatesProvider)
  const identity = useService(clientIdentityProvider)
  const snackBars = useService(snackBarsProvider)
  const [version, setVersion] = useState('')
  useEffect(() => {
    void updates.loadInfo()
    void identity.load().then(({ clientVersion }) => setVersion(clientVersion))
  }, [updates, identity])

  const update = async () => {
    const { phase } = updates
    if (phase === 'storeReadyToRestart') return updates.restart()
    if (phase === 'readyToInstall' || phase === 'awaitingInstallPermission') await updates.install()
    else await updates.check(true)
    if (updates.phase === 'noUpdate' || updates.phase === 'unsupported') snackBars.show('youreUpToDate')
    if (updates.phase === 'failed') snackBars.show('updateFailedTryAgain')
  }
  return (
    <Page title={texts.about} back="/more" width="about" className="gap-6">
      <div className="flex flex-col items-center gap-2 py-6 text-center">
        <AppIcon size={88} />
        <h2 className="mt-2 font-display text-3xl font-semibold">{texts.kaloran}</h2>
        <p className="text-muted">{texts.yourCoachForLearningAndPlaying}</p>
      </div>
      <ListGroup>
        <ListRow
          data-key="about.legal"
          icon={<Scale />}
          title={texts.termsOfServicePrivacyPolicy}
          onClick={() => navigation.push('/legal')}
        />
        <ListRow
          data-key="about.current_version"
          icon={<Info />}
          title={texts.currentVersion}
          subtitle={versionText(texts, version, updates.info?.channel)}
        />
        <ListRow
          data-key="about.check_update"
          icon={<RefreshCw />}
          title={updateState(texts, updates)}
          disabled={updates.isBusy}
          end={updates.isBusy && <StonesTurning className="text-2xl" />}
          onClick={update}
        />
      </ListGroup>
    </Page>
  )
})

export default AboutPage
