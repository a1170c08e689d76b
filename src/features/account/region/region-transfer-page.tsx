import { ArrowRightLeft, Clock, Hourglass, Trash2, UsersRound } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { type AppUiLocale, appUiLocales } from '#core/l10n/locale.ts'
import type { PlainTextId } from '#core/l10n/table.ts'
import type { RegionEndpoints } from '#core/net/endpoints.ts'
import { useController } from '#ui/controller.ts'
import { ErrorState, LoadingState } from '#ui/kit/message.tsx'
import { Page } from '#ui/kit/page.tsx'
import { useNavigation } from '#ui/navigation.ts'
import { useService } from '#ui/services.ts'
import { useAppLocale, useOwnTexts, useTexts } from '#ui/texts.ts'
import { AccountChangeForm } from '../deletion/account-change-form.ts'
import { Consent, Consequences, ObstacleLink, Obstacles } from '../deletion/account-change-view.tsx'
import { regionBlockerMessage, type TransferBlocker } from '../deletion/blocker.ts'
import { emailVerificationPromptProvider } from '../email/email-verification.ts'
import { signInSourcesProvider } from '../sign-in/provider-sources.ts'
import { accountTexts } from '../texts.ts'
import { regionName } from './region-name.ts'
import { regionTransferServiceProvider } from './region-transfer.ts'

/** Tells what moving the account means, or what stands in its way, and asks for the player's word. */
const RegionTransferPage = observer(function RegionTransferPage({ target }: { target: RegionEndpoints }) {
  const texts = useTexts()
  const { everythingMovesWithYou } = useOwnTexts(accountTexts)
  const form = useController((get) => {
    const { GOOGLE } = get(signInSourcesProvider)
    return new AccountChangeForm(get(regionTransferServiceProvider).transferTo(target), { GOOGLE })
  })
  const { preview } = form

  return (
    <Page title={texts.moveToX(regionName(target.id, texts))} back="/settings/region">
      {preview === 'loading' ? (
        <LoadingState />
      ) : preview === 'failed' ? (
        <ErrorState text={texts.couldntLoadTryAgain} onRetry={form.loadPreview} />
      ) : preview.allowed ? (
        <>
          <Consequences
            title={texts.beforeYouMove}
            consequences={[
              [ArrowRightLeft, everythingMovesWithYou],
              [
                UsersRound,
                texts.followsBlocksAndGroupsStayBehind(
                  preview.followsCleared,
                  preview.blocksCleared,
                  preview.groupMembershipsCleared,
                ),
              ],
              [Hourglass, texts.theMoveUsuallyTakesAFew],
              [Clock, texts.afterMovingYouCantMoveAgain(preview.cooldownHours)],
              [Trash2, texts.dataInThePreviousRegionIs(preview.sourceRetentionHours)],
            ]}
          />
          <Consent
            form={form}
            name="region_transfer"
            accept={texts.iUnderstandTheAbove}
            actions={{ PASSWORD: texts.startMoving, GOOGLE: texts.confirmWithGoogleAndMove }}
            explain={regionBlockerMessage}
            // Once the backend has agreed, the app leaves for the page that waits for the move.
            onSubmit={form.submit}
          />
        </>
      ) : (
        <Obstacles
          title={texts.youCantMoveRightNow}
          blockers={preview.blockers}
          explain={regionBlockerMessage}
          more={(blocker) => <Remedy blocker={blocker} reload={form.loadPreview} />}
          onRetry={form.loadPreview}
        />
      )}
    </Page>
  )
})

export default RegionTransferPage

/** Where the player can do something about a blocker. */
const places: Readonly<Record<string, { readonly label: PlainTextId; readonly path: string }>> = {
  GROUP_OWNER: { label: 'goToMyGroups', path: '/groups' },
  ACTIVE_GAME: { label: 'goToGames', path: '/play' },
  REMOTE_ROOM: { label: 'goToGames', path: '/play' },
  IN_MATCH_QUEUE: { label: 'goToGames', path: '/play' },
}

function Remedy({ blocker: { code, availableAt }, reload }: { blocker: TransferBlocker; reload: () => void }) {
  const texts = useTexts()
  const locale = useAppLocale()
  const navigation = useNavigation()
  const { promptEmailVerification } = useService(emailVerificationPromptProvider)
  const verifyEmail = async () => {
    if (await promptEmailVerification('settings')) reload()
  }
  const place = places[code]
  return (
    <>
      {availableAt && (
        <p className="text-sm text-muted">{texts.youCanMoveAgainAfterX(momentText(availableAt, locale))}</p>
      )}
      {code === 'ACCOUNT_NOT_RECOVERABLE' && (
        <ObstacleLink data-key="region.transfer.verifyEmail" onClick={verifyEmail}>
          {texts.verifyYourEmail}
        </ObstacleLink>
      )}
      {place && <ObstacleLink onClick={() => navigation.push(place.path)}>{texts[place.label]}</ObstacleLink>}
    </>
  )
}

function momentText(moment: Date, locale: AppUiLocale): string {
  const { tag } = appUiLocales[locale]
  const date = moment.toLocaleDateString(tag, { dateStyle: 'medium' })
  return `${date} ${moment.toLocaleTimeString(tag, { timeStyle: 'short' })}`
}
