import './account-transferring.css'
import { CircleAlert, Globe } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { useEffect, useState } from 'react'
import type { PlainTextId } from '#core/l10n/table.ts'
import { currentRegionEndpoints } from '#core/net/endpoints.ts'
import { Button } from '#ui/kit/button.tsx'
import { PageBackground } from '#ui/kit/page.tsx'
import { StonesTurning } from '#ui/kit/stones.tsx'
import { useService } from '#ui/services.ts'
import { useAppLocale, useTexts } from '#ui/texts.ts'
import { regionBlockerMessage } from '../blocker.ts'
import { sessionControllerProvider } from '../session.ts'
import { pendingRegionTransferProvider } from './pending-transfer.ts'
import { type RegionTransferPhase, regionTransferServiceProvider } from './region-transfer.ts'
import { RegionTransferProgress } from './transfer-progress.ts'

const phaseTexts: Readonly<Partial<Record<RegionTransferPhase, PlainTextId>>> = {
  moving: 'copyingYourDataToTheNew',
  finishing: 'almostDoneSigningYouInAt',
  done: 'almostDoneSigningYouInAt',
}

/** All there is to see of the app while the account is on its way to another region. */
const AccountTransferringPage = observer(function AccountTransferringPage() {
  const texts = useTexts()
  const locale = useAppLocale()
  const pending = useService(pendingRegionTransferProvider)
  const transfers = useService(regionTransferServiceProvider)
  const session = useService(sessionControllerProvider)
  const region = useService(currentRegionEndpoints)
  const [progress] = useState(() => new RegionTransferProgress(pending, transfers, session, region))
  useEffect(() => progress.start(), [progress])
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
        <p role="status" className="text-balance whitespace-pre-line text-muted">
          {failureCode
            ? `${regionBlockerMessage(failureCode, texts, locale)}\n${texts.nothingChangedYourAccountIsStill}`
            : isFollowing
              ? texts[(status && phaseTexts[status.phase]) ?? 'acceptedStartingInAMoment']
              : texts.yourAccountIsBeingMovedTo}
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
