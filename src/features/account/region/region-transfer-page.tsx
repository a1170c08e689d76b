import { ArrowRightLeft, CircleAlert, Clock, Hourglass, Trash2, UsersRound } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { type ReactNode, type SubmitEvent, useEffect, useId, useState } from 'react'
import { type AppUiLocale, appUiLocales } from '#core/l10n/locale.ts'
import type { AppLocalizations, PlainTextId } from '#core/l10n/table.ts'
import type { RegionEndpoints } from '#core/net/endpoints.ts'
import { Button } from '#ui/kit/button.tsx'
import { AppCard } from '#ui/kit/card.tsx'
import { Checkbox } from '#ui/kit/checkbox.tsx'
import { ErrorState, LoadingState } from '#ui/kit/message.tsx'
import { Page } from '#ui/kit/page.tsx'
import { TextField } from '#ui/kit/text-field.tsx'
import { useNavigation } from '#ui/navigation.ts'
import { useService } from '#ui/services.ts'
import { useAppLocale, useOwnTexts, useTexts } from '#ui/texts.ts'
import { regionBlockerMessage, type TransferBlocker } from '../blocker.ts'
import { emailVerificationPromptProvider } from '../email-verification.ts'
import { proofRefusalText } from '../identity-proof.ts'
import { signInSourcesProvider } from '../provider-sources.ts'
import {
  type RegionTransferException,
  type RegionTransferPrecheck,
  regionTransferServiceProvider,
} from './region-transfer.ts'
import { RegionTransferForm } from './region-transfer-form.ts'
import { transferTexts } from './texts.ts'

/** Tells what moving the account means, or what stands in its way, and asks for the player's word. */
const RegionTransferPage = observer(function RegionTransferPage({ target }: { target: RegionEndpoints }) {
  const texts = useTexts()
  const transfers = useService(regionTransferServiceProvider)
  const { GOOGLE } = useService(signInSourcesProvider)
  const [form] = useState(() => new RegionTransferForm(target, transfers, GOOGLE))
  useEffect(() => void form.open(), [form])
  const { precheck } = form

  return (
    <Page title={texts.moveToX(target.id)} back="/settings/region">
      {precheck === 'loading' ? (
        <LoadingState />
      ) : precheck === 'failed' ? (
        <ErrorState text={texts.couldntLoadTryAgain} onRetry={form.loadPrecheck} />
      ) : precheck.allowed ? (
        <Consent form={form} precheck={precheck} />
      ) : (
        <Blockers blockers={precheck.blockers} reload={form.loadPrecheck} />
      )}
    </Page>
  )
})

export default RegionTransferPage

const Consent = observer(function Consent(props: { form: RegionTransferForm; precheck: RegionTransferPrecheck }) {
  const { form, precheck } = props
  const texts = useTexts()
  const locale = useAppLocale()
  const acceptId = useId()
  const { everythingMovesWithYou } = useOwnTexts(transferTexts)
  const { followsCleared, blocksCleared, groupMembershipsCleared, cooldownHours, sourceRetentionHours } = precheck
  const consequences: readonly (readonly [icon: ReactNode, text: string])[] = [
    [<ArrowRightLeft key="moves" />, everythingMovesWithYou],
    [
      <UsersRound key="stays" />,
      texts.followsBlocksAndGroupsStayBehind(followsCleared, blocksCleared, groupMembershipsCleared),
    ],
    [<Hourglass key="takes" />, texts.theMoveUsuallyTakesAFew],
    [<Clock key="again" />, texts.afterMovingYouCantMoveAgain(cooldownHours)],
    [<Trash2 key="deleted" />, texts.dataInThePreviousRegionIs(sourceRetentionHours)],
  ]
  const submit = (event: SubmitEvent) => {
    event.preventDefault()
    void form.submitPassword()
  }

  return (
    <form onSubmit={submit} className="flex flex-col gap-4">
      <h2 className="px-1 font-display text-lg font-semibold">{texts.beforeYouMove}</h2>
      <AppCard>
        <ul className="flex flex-col gap-3 p-4">
          {consequences.map(([icon, text]) => (
            <li
              key={text}
              className="flex gap-3 [&>svg]:mt-0.75 [&>svg]:size-4.5 [&>svg]:flex-none [&>svg]:text-primary"
            >
              {icon}
              <span className="min-w-0">{text}</span>
            </li>
          ))}
        </ul>
        <label htmlFor={acceptId} className="list-row gap-1 border-t border-line px-2">
          <Checkbox
            id={acceptId}
            data-key="region_transfer.accept"
            checked={form.isAccepted}
            disabled={form.busy !== undefined}
            onCheckedChange={form.setAccepted}
          />
          <span className="font-semibold">{texts.iUnderstandTheAbove}</span>
        </label>
      </AppCard>
      <h2 className="px-1 pt-2 font-display text-lg font-semibold">{texts.confirmItsYou}</h2>
      <TextField
        label={texts.password}
        type="password"
        autoComplete="current-password"
        enterKeyHint="go"
        className="transition-opacity has-[input:disabled]:opacity-45"
        data-key="region_transfer.password"
        value={form.password}
        onValueChange={form.setPassword}
        disabled={!form.canSubmit}
        error={form.refusal && refusalText(form.refusal, texts, locale)}
      />
      <Button
        wide
        type="submit"
        kind="danger"
        data-key="region_transfer.submit"
        busy={form.busy === 'password'}
        disabled={!form.canSubmitPassword}
      >
        {texts.startMoving}
      </Button>
      {form.isGoogleAvailable && (
        <Button
          wide
          kind="secondary"
          busy={form.busy === 'google'}
          disabled={!form.canSubmit}
          onClick={form.submitGoogle}
        >
          {texts.confirmWithGoogleAndMove}
        </Button>
      )}
    </form>
  )
})

function refusalText({ code, blockers }: RegionTransferException, texts: AppLocalizations, locale: AppUiLocale) {
  if (code === 'REGION_TRANSFER_BLOCKED') return regionBlockerMessage(blockers[0]?.code, texts, locale)
  return proofRefusalText(code, texts, locale) ?? texts.somethingWentWrongTryAgainLater
}

/** Where the player can do something about a blocker. */
const remedies: Readonly<Record<string, { readonly label: PlainTextId; readonly path: string }>> = {
  GROUP_OWNER: { label: 'goToMyGroups', path: '/groups' },
  ACTIVE_GAME: { label: 'goToGames', path: '/play' },
  REMOTE_ROOM: { label: 'goToGames', path: '/play' },
  IN_MATCH_QUEUE: { label: 'goToGames', path: '/play' },
}

function Blockers({ blockers, reload }: { blockers: readonly TransferBlocker[]; reload: () => void }) {
  const texts = useTexts()
  const locale = useAppLocale()
  const navigation = useNavigation()
  const { promptEmailVerification } = useService(emailVerificationPromptProvider)
  const verifyEmail = async () => {
    if (await promptEmailVerification('settings')) reload()
  }
  return (
    <>
      <h2 className="px-1 font-display text-lg font-semibold">{texts.youCantMoveRightNow}</h2>
      {blockers.map(({ code, availableAt }) => {
        const remedy = remedies[code]
        return (
          <AppCard key={code} className="flex gap-3 p-4">
            <CircleAlert aria-hidden className="size-6 flex-none text-red" />
            <div className="flex min-w-0 flex-1 flex-col items-start gap-1">
              <p>{regionBlockerMessage(code, texts, locale)}</p>
              {availableAt && (
                <p className="text-sm text-muted">{texts.youCanMoveAgainAfterX(momentText(availableAt, locale))}</p>
              )}
              {code === 'ACCOUNT_NOT_RECOVERABLE' && (
                <Button
                  kind="quiet"
                  size="small"
                  className="-mb-2 -ml-4"
                  data-key="region.transfer.verifyEmail"
                  onClick={verifyEmail}
                >
                  {texts.verifyYourEmail}
                </Button>
              )}
              {remedy && (
                <Button kind="quiet" size="small" className="-mb-2 -ml-4" onClick={() => navigation.push(remedy.path)}>
                  {texts[remedy.label]}
                </Button>
              )}
            </div>
          </AppCard>
        )
      })}
      <Button kind="soft" className="self-center" onClick={reload}>
        {texts.retry}
      </Button>
    </>
  )
}

function momentText(moment: Date, locale: AppUiLocale): string {
  const { tag } = appUiLocales[locale]
  const date = moment.toLocaleDateString(tag, { dateStyle: 'medium' })
  return `${date} ${moment.toLocaleTimeString(tag, { timeStyle: 'short' })}`
}
