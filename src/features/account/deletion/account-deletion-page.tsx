import { BookOpen, Gem, Grid3x3, KeyRound, UsersRound } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { openOutsideProvider } from '#core/platform/outside.ts'
import { useController } from '#ui/controller.ts'
import { ErrorState, LoadingState } from '#ui/kit/message.tsx'
import { useConfirm } from '#ui/kit/overlay/confirm.tsx'
import { snackBarsProvider } from '#ui/kit/overlay/snack-bars.ts'
import { Page } from '#ui/kit/page.tsx'
import { useNavigation } from '#ui/navigation.ts'
import { useService } from '#ui/services.ts'
import { useOwnTexts, useTexts } from '#ui/texts.ts'
import { sessionControllerProvider } from '../session.ts'
import { signInSourcesProvider } from '../sign-in/provider-sources.ts'
import { accountTexts } from '../texts.ts'
import { AccountChangeForm, type ProofKind } from './account-change-form.ts'
import { Consent, Consequences, Obstacle, ObstacleLink, Obstacles } from './account-change-view.tsx'
import { accountDeletionServiceProvider } from './account-deletion.ts'
import { deletionBlockerMessage } from './blocker.ts'

/** Tells what leaving means, or what stands in its way, and asks for the player's word. */
const AccountDeletionPage = observer(function AccountDeletionPage() {
  const texts = useTexts()
  const own = useOwnTexts(accountTexts)
  const navigation = useNavigation()
  const { viewer } = useService(sessionControllerProvider)
  const snackBars = useService(snackBarsProvider)
  const form = useController(
    (get) =>
      new AccountChangeForm(
        get(accountDeletionServiceProvider).deletionOf(viewer?.id ?? ''),
        get(signInSourcesProvider),
      ),
  )
  const [ask, question] = useConfirm()
  const { preview } = form

  const deleteAccount = async (kind: ProofKind) => {
    if (!form.canSubmit(kind)) return
    const isSure = await ask({
      title: texts.deleteAccount,
      message: texts.deleteYourAccountNowThisCant,
      confirm: own.delete,
      confirmKey: 'account_delete.dialog_confirm',
      danger: true,
    })
    if (!isSure || !(await form.submit(kind))) return
    snackBars.show('yourAccountHasBeenDeleted')
    navigation.go('/')
  }

  return (
    <Page title={texts.deleteAccountTitle} back="/settings/edit-profile">
      {preview === 'loading' ? (
        <LoadingState />
      ) : preview === 'failed' ? (
        <ErrorState text={texts.couldntLoadThisPageTryAgain} onRetry={form.loadPreview} />
      ) : (
        <>
          <p className="font-semibold text-red">{texts.yourAccountIsClosedAtOnce}</p>
          <Consequences
            title={texts.whatGetsDeleted}
            consequences={[
              [BookOpen, texts.yourLessonsPuzzlesAndLearningProgress],
              [Grid3x3, texts.yourGamesReviewsAndAnalysisOpponents],
              [Gem, own.membershipGoldAndItems],
              [UsersRound, texts.yourFollowsAndGroupsGroupsYou],
              [KeyRound, texts.yourEmailAndSignInMethods],
            ]}
            note={texts.yourDataIsKeptUnusableFor(preview.retentionDays)}
          />
          {preview.ownedGroups > 0 && (
            <Obstacle data-key="account_delete.groups">
              <p>{own.ownedGroupsClose.replace('{count}', `${preview.ownedGroups}`)}</p>
              <ObstacleLink onClick={() => navigation.push('/groups')}>{texts.goToMyGroups}</ObstacleLink>
            </Obstacle>
          )}
          {preview.storeSubscription && <Subscription store={preview.storeSubscription} />}
          {preview.allowed ? (
            <Consent
              form={form}
              name="account_delete"
              accept={texts.iUnderstandThisCantBeUndone}
              actions={{
                APPLE: texts.confirmWithAppleAndDelete,
                PASSWORD: own.delete,
                GOOGLE: texts.confirmWithGoogleAndDelete,
              }}
              explain={deletionBlockerMessage}
              onSubmit={deleteAccount}
            />
          ) : (
            <Obstacles
              title={texts.youCantDeleteYourAccountYet}
              blockers={preview.blockers}
              explain={deletionBlockerMessage}
              onRetry={form.loadPreview}
            />
          )}
        </>
      )}
      {question}
    </Page>
  )
})

export default AccountDeletionPage

/** Where each store lets people end what they pay for. */
const subscriptionPages = {
  APPLE: 'https://apps.apple.com/account/subscriptions',
  GOOGLE: 'https://play.google.com/store/account/subscriptions',
}

function Subscription({ store }: { store: string }) {
  const texts = useTexts()
  const { subscriptionGoesOn, cancelInAppStore, cancelInGooglePlay } = useOwnTexts(accountTexts)
  const openOutside = useService(openOutsideProvider)
  const snackBars = useService(snackBarsProvider)
  const isApple = store === 'APPLE'
  const open = () => {
    if (!openOutside(subscriptionPages[isApple ? 'APPLE' : 'GOOGLE'])) snackBars.show('theActionFailedTryAgainLater')
  }
  return (
    <Obstacle data-key="account_delete.subscription">
      <h2 className="font-semibold">{subscriptionGoesOn}</h2>
      <p>{isApple ? cancelInAppStore : cancelInGooglePlay}</p>
      <ObstacleLink onClick={open}>{isApple ? texts.openTheAppStore : texts.openGooglePlay}</ObstacleLink>
    </Obstacle>
  )
}
