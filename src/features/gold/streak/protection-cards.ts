import { useQueryClient } from '@tanstack/react-query'
import { reaction } from 'mobx'
import { useEffect } from 'react'
import { gql } from '#core/net/document.ts'
import { apiErrorCode } from '#core/net/failure.ts'
import { outbox } from '#features/account/outbox.ts'
import { outdate } from '#ui/answer.ts'
import { snackBarsProvider } from '#ui/kit/overlay/snack-bars.ts'
import { useService } from '#ui/services.ts'
import { goldTexts } from '../texts.ts'

const changed = ['gold', 'gold-history', 'learning-days', 'home'] as const

const purchaseStreakFreeze = gql`mutation purchaseStreakFreeze($id: ID!, $price: Long) {
  purchaseStreakFreeze(clientRequestId: $id, expectedPrice: $price) { balanceAfter }
}`.changes(...changed)

interface Order {
  /** What the player has agreed to. */
  readonly price: number
}

/** Cards on their way. Each is paid once, though its answer may be lost and the purchase sent again. */
const protectionOrdersProvider = outbox<Order, true>('protection-cards', {
  operation: purchaseStreakFreeze,
  variables: ({ price }, id) => ({ id, price }),
  parse: () => true,
})

/** For views that observe: buys cards, one at a time, and says why one was not sold. */
export function useProtectionCards() {
  const orders = useService(protectionOrdersProvider)
  const snackBars = useService(snackBarsProvider)
  const client = useQueryClient()
  useEffect(
    () =>
      orders.settled.listen(({ refusal }) => {
        if (refusal === undefined) return
        // The price, the balance or the cards are not what the page shows.
        void outdate(client, ...changed)
        const code = apiErrorCode(refusal)
        // There is nothing that could have failed.
        if (code === 'STREAK_FREEZE_PURCHASE_NOT_FOUND') return
        const isDearer = code === 'STREAK_FREEZE_PRICE_CHANGED'
        snackBars.show(isDearer ? 'thePriceChangedReviewTheNew' : goldTexts.purchaseFailed)
      }),
    [orders, snackBars, client],
  )
  useEffect(
    () =>
      reaction(
        () => !orders.isSending && orders.waiting.length > 0,
        // The answer may be lost, and the card bought.
        (isUnanswered) => void (isUnanswered && outdate(client, ...changed)),
      ),
    [orders, client],
  )
  return {
    isSending: orders.isSending,
    /** The server has not answered yet. */
    isWaiting: orders.waiting.length > 0,
    buy(price: number) {
      if (orders.waiting.length === 0) void orders.add({ price })
    },
    resume: () => void orders.retry(),
  }
}
