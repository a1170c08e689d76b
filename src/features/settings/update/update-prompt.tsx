import { Capacitor } from '@capacitor/core'
import { observer } from 'mobx-react-lite'
import { type ReactNode, useEffect } from 'react'
import { appUiLocales } from '#core/l10n/locale.ts'
import type { AppLocalizations, PlainTextId } from '#core/l10n/table.ts'
import { websiteProvider } from '#features/account/website/website.ts'
import { AccentProgressBar } from '#ui/kit/accent.tsx'
import { Button } from '#ui/kit/button.tsx'
import { Dialog } from '#ui/kit/overlay/dialog.tsx'
import { useService } from '#ui/services.ts'
import { useAppLocale, useTexts } from '#ui/texts.ts'
import { type AppUpdates, appUpdatesProvider } from './app-updates.ts'
import type { StoreAction, StoreUpdate } from './store-flow.ts'

/** Asks for an update wherever the player is; stands once, beside the pages. */
export const UpdatePrompt = observer(function UpdatePrompt() {
  const texts = useTexts()
  const locale = useAppLocale()
  const updates = useService(appUpdatesProvider)
  const website = useService(websiteProvider)
  useEffect(() => {
    updates.setLocale(appUiLocales[locale].tag)
  }, [updates, locale])

  const upgrade = () => {
    // A browser gets the newest build with the page.
    if (!Capacitor.isNativePlatform()) return location.reload()
    void website.openWebPath('/download', locale)
  }
  const { prompt, isForced, putOff } = updates
  const question = { onClose: () => void putOff(), dismissible: !isForced }
  return (
    <>
      <Dialog
        {...question}
        data-key="app_update.direct"
        open={prompt === 'direct'}
        title={texts.versionXIsAvailable(updates.release?.versionName ?? '')}
        actions={<DirectActions updates={updates} />}
      >
        <DirectNotes updates={updates} />
      </Dialog>
      <Dialog
        {...question}
        data-key="app_update.store"
        open={prompt === 'store'}
        title={storeTitle(texts, updates)}
        actions={<StoreActions updates={updates} />}
      >
        <Notes isIntroduced={!isForced && updates.phase !== 'storeReadyToRestart'} updates={updates}>
          {storeMessage(texts, updates)}
        </Notes>
      </Dialog>
      <Dialog
        {...question}
        dismissible={false}
        data-key="app_update.upgrade_required"
        open={prompt === 'upgrade'}
        title={texts.updateRequired}
        actions={
          <Button data-key="app_update.upgrade" onClick={upgrade}>
            {Capacitor.isNativePlatform() ? texts.openDownloadPage : texts.update}
          </Button>
        }
      >
        {upgradeMessage(texts, updates)}
      </Dialog>
    </>
  )
})

function upgradeMessage(texts: AppLocalizations, { upgrade }: AppUpdates): string {
  const build = upgrade?.minBuildNumber
  return build === undefined
    ? texts.thisVersionNoLongerSupportsOnlinePlayUpdateToThe
    : texts.thisVersionNoLongerSupportsOnlinePlayUpdateToBuild(build)
}

/** What is new, and what went wrong. */
function Notes({
  isIntroduced,
  updates,
  children,
}: {
  isIntroduced: boolean
  updates: AppUpdates
  children: ReactNode
}) {
  const texts = useTexts()
  return (
    <div className="flex flex-col gap-2">
      {isIntroduced && <p className="font-semibold text-ink">{texts.whatsNew}</p>}
      <p className="whitespace-pre-line">{children}</p>
      {updates.error !== undefined && (
        <p role="alert" className="text-sm font-semibold text-red">
          {texts.updateFailedTryAgain}
        </p>
      )}
    </div>
  )
}

const DirectNotes = observer(function DirectNotes({ updates }: { updates: AppUpdates }) {
  const texts = useTexts()
  const { phase, progress, release } = updates
  return (
    <div className="flex flex-col gap-3">
      <Notes isIntroduced updates={updates}>
        {release?.releaseNotes || texts.bugFixesAndImprovements}
      </Notes>
      {phase === 'downloading' && (
        <>
          <AccentProgressBar value={progress} label={texts.downloadUpdate} />
          <p className="text-sm tabular-nums">{texts.downloadingX(Math.round(progress * 100))}</p>
        </>
      )}
      {phase === 'awaitingInstallPermission' && <p>{texts.allowThisAppToInstallUpdates}</p>}
    </div>
  )
})

function LaterButton({ updates }: { updates: AppUpdates }) {
  const texts = useTexts()
  return (
    <Button kind="secondary" data-key="app_update.later" onClick={updates.putOff}>
      {texts.later}
    </Button>
  )
}

const DirectActions = observer(function DirectActions({ updates }: { updates: AppUpdates }) {
  const texts = useTexts()
  const { phase, isForced, progress } = updates
  const isLoading = phase === 'downloading'
  const isReady = phase === 'readyToInstall' || phase === 'awaitingInstallPermission'
  return (
    <>
      {!isForced && !isLoading && <LaterButton updates={updates} />}
      <Button
        data-key="app_update.direct_action"
        disabled={isLoading}
        onClick={isReady ? updates.install : updates.download}
      >
        {isLoading
          ? texts.downloadingX(Math.round(progress * 100))
          : isReady
            ? texts.installUpdate
            : texts.downloadUpdate}
      </Button>
    </>
  )
})

/** Google Play may offer another release than the backend tells of. */
function isTold({ release, play, channel }: StoreUpdate): boolean {
  return release.isAvailable && (channel !== 'GOOGLE_PLAY' || play?.availableVersionCode === release.versionCode)
}

function storeTitle(texts: AppLocalizations, { store, isForced }: AppUpdates): string {
  if (isForced) return texts.updateRequired
  const version = store && isTold(store) && store.release.releaseNotes ? store.release.versionName : undefined
  return version ? texts.versionXIsAvailable(version) : texts.anUpdateIsAvailable
}

function storeMessage(texts: AppLocalizations, updates: AppUpdates): string {
  const { store, phase, isForced, upgrade } = updates
  if (phase === 'storeReadyToRestart') return texts.theUpdateIsDownloadedRestartThe
  if (!isForced) return (store && isTold(store) && store.release.releaseNotes) || texts.bugFixesAndImprovements
  if (!store?.action) return texts.thisVersionIsNoLongerSupportedPlease
  return upgrade ? upgradeMessage(texts, updates) : texts.thisVersionIsNoLongerSupportedUpdate
}

const actionLabels: Readonly<Record<StoreAction, PlainTextId>> = {
  playImmediate: 'openGooglePlay',
  playStorePage: 'openGooglePlay',
  playFlexible: 'update',
  appStorePage: 'openTheAppStore',
  testFlight: 'openTestFlight',
  microsoftStorePage: 'openTheMicrosoftStore',
}

const StoreActions = observer(function StoreActions({ updates }: { updates: AppUpdates }) {
  const texts = useTexts()
  const { store, phase, isForced } = updates
  const isLoaded = phase === 'storeReadyToRestart'
  return (
    <>
      {!isForced && <LaterButton updates={updates} />}
      {store?.action && (
        <Button data-key="app_update.store_action" onClick={isLoaded ? updates.restart : updates.openStore}>
          {isLoaded ? texts.restartToFinishUpdating : texts[actionLabels[store.action]]}
        </Button>
      )}
    </>
  )
})
