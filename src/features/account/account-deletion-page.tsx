import { BookOpen, CircleAlert, Gem, Grid3x3, KeyRound, UsersRound } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { type ReactNode, type SubmitEvent, useEffect, useId, useState } from 'react'
import type { AppUiLocale } from '#core/l10n/locale.ts'
import type { AppLocalizations } from '#core/l10n/table.ts'
import { openOutsideProvider } from '#core/platform/outside.ts'
import { Button } from '#ui/kit/button.tsx'
import { AppCard } from '#ui/kit/card.tsx'
import { Checkbox } from '#ui/kit/checkbox.tsx'
import { useConfirm } from '#ui/kit/confirm.tsx'
import { ErrorState, LoadingState } from '#ui/kit/message.tsx'
import { Page } from '#ui/kit/page.tsx'
import { snackBarsProvider } from '#ui/kit/snack-bars.ts'
import { TextField } from '#ui/kit/text-field.tsx'
import { useNavigation } from '#ui/navigation.ts'
import { useService } from '#ui/services.ts'
import { useAppLocale, useOwnTexts, useTexts } from '#ui/texts.ts'
import {
  type AccountDeletionException,
  type AccountDeletionPreview,
  accountDeletionServiceProvider,
} from './account-deletion.ts'
import { AccountDeletionForm, type ProofKind } from './account-deletion-form.ts'
import { deletionTexts } from './account-deletion-texts.ts'
import { deletionBlockerMessage, type TransferBlocker } from './blocker.ts'
import { proofRefusalText } from './identity-proof.ts'
import { signInSourcesProvider } from './provider-sources.ts'
import { sessionControllerProvider } from './session.ts'

/** Tells what leaving means, or what stands in its way, and asks for the player's word. */
const AccountDeletionPage = observer(function AccountDeletionPage() {
  const texts = useTexts()
  const { viewer } = useService(sessionControllerProvider)
  const deletions = useService(accountDeletionServiceProvider)
  const sources = useService(signInSourcesProvider)
  const [form] = useState(() => new AccountDeletionForm(viewer?.id ?? '', deletions, sources))
  useEffect(() => form.start(), [form])
  const { preview } = form

  return (
    <Page title={texts.deleteAccountTitle} back="/settings/edit-profile">
      {preview === 'loading' ? (
        <LoadingState />
      ) : preview === 'failed' ? (
        <ErrorState text={texts.couldntLoadThisPageTryAgain} onRetry={form.loadPreview} />
      ) : (
        <>
          <Consequences retentionDays={preview.retentionDays} />
          {preview.storeSubscription && <Subscription store={preview.storeSubscription} />}
          {preview.allowed ? (
            <Consent form={form} />
          ) : (
            <Blockers blockers={preview.blockers} reload={form.loadPreview} />
          )}
        </>
      )}
    </Page>
  )
})

export default AccountDeletionPage

function Consequences({ retentionDays }: Pick<AccountDeletionPreview, 'retentionDays'>) {
  const texts = useTexts()
  const { membershipGoldAndItems } = useOwnTexts(deletionTexts)
  const lost: readonly (readonly [icon: ReactNode, text: string])[] = [
    [<BookOpen key="learning" />, texts.yourLessonsPuzzlesAndLearningProgress],
    [<Grid3x3 key="games" />, texts.yourGamesReviewsAndAnalysisOpponents],
    [<Gem key="items" />, membershipGoldAndItems],
    [<UsersRound key="people" />, texts.yourFollowsAndGroupsGroupsYou],
    [<KeyRound key="sign-in" />, texts.yourEmailAndSignInMethods],
  ]
  return (
    <>
      <p className="px-1 font-semibold text-red">{texts.yourAccountIsClosedAtOnce}</p>
      <h2 className="px-1 font-display text-lg font-semibold">{texts.whatGetsDeleted}</h2>
      <AppCard className="flex flex-col gap-3 p-4">
        <ul className="flex flex-col gap-3">
          {lost.map(([icon, text]) => (
            <li
              key={text}
              className="flex gap-3 [&>svg]:mt-0.75 [&>svg]:size-4.5 [&>svg]:flex-none [&>svg]:text-primary"
            >
              {icon}
              <span className="min-w-0">{text}</span>
            </li>
          ))}
        </ul>
        <p className="text-sm text-muted">{texts.yourDataIsKeptUnusableFor(retentionDays)}</p>
      </AppCard>
    </>
  )
}

/** Where each store lets people end what they pay for. */
const subscriptionPages = {
  APPLE: 'https://apps.apple.com/account/subscriptions',
  GOOGLE: 'https://play.google.com/store/account/subscriptions',
}

function Subscription({ store }: { store: string }) {
  const texts = useTexts()
  const { subscriptionGoesOn, cancelInAppStore, cancelInGooglePlay } = useOwnTexts(deletionTexts)
  const openOutside = useService(openOutsideProvider)
  const snackBars = useService(snackBarsProvider)
  const isApple = store === 'APPLE'
  const open = () => {
    if (!openOutside(subscriptionPages[isApple ? 'APPLE' : 'GOOGLE']))
      snackBars.show(texts.theActionFailedTryAgainLater)
  }
  return (
    <AppCard data-key="account_delete.subscription" className="flex gap-3 p-4">
      <CircleAlert aria-hidden className="size-6 flex-none text-red" />
      <div className="flex min-w-0 flex-1 flex-col items-start gap-1">
        <h2 className="font-semibold">{subscriptionGoesOn}</h2>
        <p>{isApple ? cancelInAppStore : cancelInGooglePlay}</p>
        <Button kind="quiet" size="small" className="-ml-4" onClick={open}>
          {isApple ? texts.openTheAppStore : texts.openGooglePlay}
        </Button>
      </div>
    </AppCard>
  )
}

function Blockers({ blockers, reload }: { blockers: readonly TransferBlocker[]; reload: () => void }) {
  const texts = useTexts()
  const locale = useAppLocale()
  return (
    <>
      <h2 className="px-1 pt-2 font-display text-lg font-semibold">{texts.youCantDeleteYourAccountYet}</h2>
      {blockers.map(({ code }) => (
        <AppCard key={code} className="flex gap-3 p-4">
          <CircleAlert aria-hidden className="size-6 flex-none text-red" />
          <p>{deletionBlockerMessage(code, texts, locale)}</p>
        </AppCard>
      ))}
      <Button kind="soft" className="self-center" onClick={reload}>
        {texts.retry}
      </Button>
    </>
  )
}

const Consent = observer(function Consent({ form }: { form: AccountDeletionForm }) {
  const texts = useTexts()
  const locale = useAppLocale()
  const own = useOwnTexts(deletionTexts)
  const navigation = useNavigation()
  const snackBars = useService(snackBarsProvider)
  const [ask, question] = useConfirm()
  const acceptId = useId()
  const { proofs, busy, refusal } = form
  const error = refusal && refusalText(refusal, texts, locale)

  const deleteWith = async (kind: ProofKind) => {
    if (!form.canSubmit(kind)) return
    const isSure = await ask({
      title: texts.deleteAccount,
      message: texts.deleteYourAccountNowThisCant,
      confirm: own.delete,
      confirmKey: 'account_delete.dialog_confirm',
      danger: true,
    })
    if (!isSure || !(await form.deleteAccount(kind))) return
    snackBars.show(texts.yourAccountHasBeenDeleted)
    navigation.go('/')
  }
  const submit = (event: SubmitEvent) => {
    event.preventDefault()
    void deleteWith('PASSWORD')
  }

  return (
    <form noValidate onSubmit={submit} className="flex flex-col gap-4">
      <AppCard>
        <label htmlFor={acceptId} className="list-row gap-1 px-2">
          <Checkbox
            id={acceptId}
            data-key="account_delete.accept"
            checked={form.isAccepted}
            disabled={busy !== undefined}
            onCheckedChange={form.setAccepted}
          />
          <span className="font-semibold">{texts.iUnderstandThisCantBeUndone}</span>
        </label>
      </AppCard>
      <h2 className="px-1 pt-2 font-display text-lg font-semibold">{texts.confirmItsYou}</h2>
      {proofs.length === 0 && (
        <p data-key="account_delete.no_reauth" className="px-1">
          {texts.weCantConfirmItsYouHere}
        </p>
      )}
      {proofs.includes('APPLE') && (
        <>
          <p data-key="account_delete.apple_required" className="px-1">
            {texts.thisAccountUsesSignInWith}
          </p>
          <Button
            wide
            className="min-h-13"
            data-key="account_delete.apple"
            busy={busy === 'APPLE'}
            disabled={!form.canSubmit('APPLE')}
            onClick={() => deleteWith('APPLE')}
          >
            {texts.confirmWithAppleAndDelete}
          </Button>
        </>
      )}
      {proofs.includes('PASSWORD') && (
        <>
          <TextField
            label={texts.password}
            type="password"
            autoComplete="current-password"
            enterKeyHint="go"
            className="transition-opacity has-[input:disabled]:opacity-45"
            data-key="account_delete.password"
            value={form.password}
            onValueChange={form.setPassword}
            disabled={!form.isAccepted || busy !== undefined}
            error={error}
          />
          <Button
            wide
            type="submit"
            kind="danger"
            data-key="account_delete.submit"
            busy={busy === 'PASSWORD'}
            disabled={!form.canSubmit('PASSWORD')}
          >
            {own.delete}
          </Button>
        </>
      )}
      {proofs.includes('GOOGLE') && (
        <Button
          wide
          kind="secondary"
          data-key="account_delete.google"
          busy={busy === 'GOOGLE'}
          disabled={!form.canSubmit('GOOGLE')}
          onClick={() => deleteWith('GOOGLE')}
        >
          {texts.confirmWithGoogleAndDelete}
        </Button>
      )}
      {error && !proofs.includes('PASSWORD') && (
        <p role="alert" className="px-1 text-red">
          {error}
        </p>
      )}
      {question}
    </form>
  )
})

function refusalText({ code, blockers }: AccountDeletionException, texts: AppLocalizations, locale: AppUiLocale) {
  if (code === 'ACCOUNT_DELETION_BLOCKED') return deletionBlockerMessage(blockers[0]?.code, texts, locale)
  return proofRefusalText(code, texts, locale) ?? texts.somethingWentWrongTryAgainLater
}
