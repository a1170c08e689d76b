import { Flame } from 'lucide-react'
import type { Answer } from '#ui/answer.ts'
import { Answered } from '#ui/kit/answered.tsx'
import { Button } from '#ui/kit/button.tsx'
import { AppCard } from '#ui/kit/card.tsx'
import { Coins } from '#ui/kit/coin.tsx'
import { ConfirmDialog } from '#ui/kit/overlay/confirm.tsx'
import { Page } from '#ui/kit/page.tsx'
import { useOwnTexts, useTexts } from '#ui/texts.ts'
import type { LearningDays, StreakFreeze } from '../gold-service.ts'
import { goldTexts } from '../texts.ts'
import { LearningCalendar, ProtectionCard } from './learning-calendar.tsx'
import type { Month } from './month.ts'
import './streak.css'

export interface StreakViewProps {
  readonly days: Answer<LearningDays & { readonly today: Date }>
  readonly month: Month | undefined
  readonly balance: Answer<number>
  readonly purchasing: boolean
  /** A purchase waits for its answer. */
  readonly pendingPurchase: boolean
  readonly onMonth: (month: Month) => void
  readonly onBuy: () => void
  readonly onResume: () => void
}

/** How long the player has kept at it, and what covers a day that goes missing. */
export function StreakView(props: StreakViewProps) {
  const { days, month, pendingPurchase, purchasing } = props
  const texts = useTexts()
  const own = useOwnTexts(goldTexts)
  return (
    <Page title={texts.learningStreak} data-key="streak.page" onRefresh={days.refresh} className="streak-page">
      <Answered answer={days}>
        {({ today, streakDays, recentActivity, streakFreeze }) => (
          <>
            <div className="flex flex-col gap-3">
              <StreakLine days={streakDays} />
              <LearningCalendar
                today={today}
                month={month}
                activeDays={recentActivity}
                protectedDays={streakFreeze?.protectedDays ?? new Set()}
                onMonth={props.onMonth}
              />
            </div>
            {streakFreeze && <Protection {...props} freeze={streakFreeze} />}
          </>
        )}
      </Answered>
      {pendingPurchase && (
        <div className="flex flex-col items-center gap-2">
          <p className="text-sm text-muted">{own.purchaseWaits}</p>
          <Button kind="secondary" busy={purchasing} data-key="streak.retry_purchase" onClick={props.onResume}>
            {texts.retry}
          </Button>
        </div>
      )}
    </Page>
  )
}

function StreakLine({ days }: { days: number }) {
  const texts = useTexts()
  const own = useOwnTexts(goldTexts)
  return (
    <div className="text-center">
      <h2 className="font-display text-3xl font-semibold text-balance">
        {days > 0 && <Flame aria-hidden className="me-2 inline size-8 fill-amber-soft align-[-0.1em] text-amber" />}
        {texts.xDaysOfLearning(days)}
      </h2>
      {days === 0 && <p className="text-muted">{own.noStreakYet}</p>}
    </div>
  )
}

function Protection(props: StreakViewProps & { readonly freeze: StreakFreeze }) {
  const { freeze, balance, purchasing, pendingPurchase, onBuy } = props
  const { held, maxHeld, price, isProtected } = freeze
  const texts = useTexts()
  const own = useOwnTexts(goldTexts)
  return (
    <AppCard data-key="streak.protection" className="flex flex-col gap-3 p-3">
      <div className="flex items-start gap-3">
        <ProtectionCard className="size-13 flex-none" />
        <div className="min-w-0 flex-1">
          <h3 className="font-display text-lg font-semibold">{texts.streakProtectionCard}</h3>
          <p className="text-sm text-muted">{texts.whenYouResumeLearningCardsAutomatically}</p>
        </div>
      </div>
      <dl className="streak-facts">
        <div>
          <dt>
            {texts.cardsHeld}
            {isProtected && <span className="block text-sm font-semibold text-green">{texts.protected}</span>}
          </dt>
          <dd>{`${held} / ${maxHeld}`}</dd>
        </div>
        <div>
          <dt>{texts.coinBalance}</dt>
          <dd>
            {balance.state === 'failed' ? (
              <Button kind="quiet" size="small" className="-me-4" onClick={balance.refresh}>
                {texts.retry}
              </Button>
            ) : (
              (balance.data ?? '—')
            )}
          </dd>
        </div>
      </dl>
      {!pendingPurchase && (
        <Button
          wide
          kind="soft"
          busy={purchasing}
          disabled={balance.data === undefined || held >= maxHeld || balance.data < price}
          data-key="streak.buy"
          onClick={onBuy}
        >
          {`${own.buyProtection} · ${price} ${texts.coins}`}
        </Button>
      )}
    </AppCard>
  )
}

export interface BuyProtectionDialogProps {
  readonly open: boolean
  readonly price: number
  readonly onConfirm: () => void
  readonly onClose: () => void
}

export function BuyProtectionDialog({ price, ...dialog }: BuyProtectionDialogProps) {
  const texts = useTexts()
  const own = useOwnTexts(goldTexts)
  return (
    <ConfirmDialog
      title={texts.buyOneProtectionCard}
      message={
        <span className="flex items-center gap-4">
          <ProtectionCard className="size-20" />
          <Coins count={price} className="text-xl" />
        </span>
      }
      confirm={own.buyProtection}
      data-key="streak.buy_dialog"
      {...dialog}
    />
  )
}
