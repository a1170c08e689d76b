import { observer } from 'mobx-react-lite'
import { useState } from 'react'
import { parseIsoDate } from '#core/json.ts'
import { currentBusinessDay } from '#core/net/business-day.ts'
import { together } from '#ui/answer.ts'
import { useService } from '#ui/services.ts'
import { useGoldBalance, useGoldFeatures, useLearningDays } from '../use-gold.ts'
import type { Month } from './month.ts'
import { useProtectionCards } from './protection-cards.ts'
import { BuyProtectionDialog, StreakView } from './streak-view.tsx'

/** How long the player has kept at it, and the cards that cover a missed day. */
const StreakPage = observer(function StreakPage() {
  const day = useService(currentBusinessDay)
  const { streakFreeze } = useGoldFeatures()
  const balance = useGoldBalance()
  const days = useLearningDays()
  const cards = useProtectionCards()
  const [month, setMonth] = useState<Month>()
  const [isAsking, setAsking] = useState(false)

  const { data } = days
  const today = parseIsoDate(day.value?.date)
  const price = data?.streakFreeze?.price ?? 0
  const refresh = () => {
    day.discard()
    return together(balance, days).refresh()
  }
  return (
    <>
      <StreakView
        days={{
          ...days,
          state: !today && day.hasFailed ? 'failed' : days.state,
          data: data && today && { ...data, today, streakFreeze: streakFreeze ? data.streakFreeze : undefined },
          refresh,
        }}
        month={month}
        balance={balance}
        purchasing={cards.isSending}
        pendingPurchase={cards.isWaiting}
        onMonth={setMonth}
        onBuy={() => setAsking(true)}
        onResume={cards.resume}
      />
      <BuyProtectionDialog
        open={isAsking}
        price={price}
        onConfirm={() => {
          setAsking(false)
          cards.buy(price)
        }}
        onClose={() => setAsking(false)}
      />
    </>
  )
})

export default StreakPage
