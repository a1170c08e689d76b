import './account-transferring.css'
import { CircleAlert, Globe } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { useEffect, useLayoutEffect } from 'react'
import { type Sayable, sayIn } from '#core/l10n/say.ts'
import type { PlainTextId } from '#core/l10n/table.ts'
import { Button } from '#ui/kit/button.tsx'
import { PageBackground } from '#ui/kit/page.tsx'
import { StonesTurning } from '#ui/kit/stones.tsx'
import { useHoldBack, useNavigation } from '#ui/navigation.ts'
import { useService } from '#ui/services.ts'
import { useSay, useTexts } from '#ui/texts.ts'
import { regionBlockerMessage } from '../deletion/blocker.ts'
import type { RegionTransferPhase } from './region-transfer.ts'
import { type RegionTransferProgress, regionTransferProgressProvider } from './transfer-progress.ts'

const phaseTexts: Readonly<Partial<Record<RegionTransferPhase, PlainTextId>>> = {
  moving: 'copyingYourDataToTheNew',
  finishing: 'almostDoneSigningYouInAt',
  done: 'almostDoneSigningYouInAt',
}

/** All there is to see of the app while the account is on its way to another region. */
const AccountTransferringPage = observer(function AccountTransferringPage() {
  const texts = useTexts()
  const say = useSay()
  const progress = useService(regionTransferProgressProvider)
  // Before the first paint: until then the page does not know whether there is anything to follow.
  useLayoutEffect(() => progress.start(), [progress])
  const navigation = useNavigation()
  // Nobody may be anywhere else now.
  useHoldBack(true, () => {})
  useEffect(() => navigation.standOnItself?.(), [navigation])
  const { isFollowing, failureCode, status } = progress

  return (
    <PageBackground className="grid h-full place-items-center overflow-y-auto">
      <main className="flex w-full max-w-105 flex-col items-center gap-3 p-6 text-center">
        {failureCode ? (
          <CircleAlert aria-hidden className="size-12 text-red" />
        ) : (
          <Globe aria-hidden className="size-12 text-primary" />
        )}
        <h1 className="font-display text-xl font-semibold">
          {failureCode ? texts.theMoveDidntHappen : texts.movingYourAccount}
        </h1>
        <p role="status" className="whitespace-pre-line text-muted">
          {say(sayProgress(progress))}
        </p>
        {isFollowing ? (
          <>
            <div role="progressbar" aria-label={texts.movingYourAccount} className="stones-travelling mt-3">
              <span>
                <StonesTurning />
              </span>
            </div>
            {status?.estimatedSecondsRemaining !== undefined && (
              <p className="text-sm text-muted tabular-nums">
                {texts.aboutXSecondsLeft(status.estimatedSecondsRemaining)}
              </p>
            )}
          </>
        ) : (
          <Button
            className="mt-3"
            data-key="account_transferring.sign_in"
            busy={progress.isLeaving}
            onClick={progress.signInAgain}
          >
            {texts.signInAgain}
          </Button>
        )}
      </main>
    </PageBackground>
  )
})

export default AccountTransferringPage

function sayProgress({ isFollowing, failureCode, status }: RegionTransferProgress): Sayable {
  if (failureCode) {
    const why = regionBlockerMessage(failureCode)
    return (texts, locale) => `${sayIn(texts, locale, why)}\n${texts.nothingChangedYourAccountIsStill}`
  }
  if (!isFollowing) return 'yourAccountIsBeingMovedTo'
  return (status && phaseTexts[status.phase]) ?? 'acceptedStartingInAMoment'
}
