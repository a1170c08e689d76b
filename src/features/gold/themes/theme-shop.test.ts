import { expect, test, vi } from 'vitest'
import { noAnswer } from '#core/net/test-backend.ts'
import { goldTexts } from '../texts.ts'
import { ThemePurchase } from './theme-shop.ts'

const offer = { offerId: 'board.theme.galaxy', revision: 1, price: 300 }

function open({ price = 300, balance = 400 } = {}) {
  const shop = {
    quote: vi.fn(async () => ({ quoteId: 'Q', price, balance })),
    purchase: vi.fn(async (_quoteId: string, _requestId: string): Promise<string | undefined> => undefined),
  }
  const refresh = vi.fn()
  return { purchase: new ThemePurchase(offer, shop, refresh), shop, refresh }
}

test('a purchase without an answer is repeated as the same one', async () => {
  const { purchase, shop, refresh } = open()
  shop.purchase.mockRejectedValueOnce(noAnswer)
  expect(await purchase.buy()).toBe(false)
  expect([purchase.message, purchase.isOver, refresh.mock.calls.length]).toEqual([goldTexts.purchaseFailed, false, 1])
  expect(await purchase.buy()).toBe(true)
  expect(shop.quote).toHaveBeenCalledTimes(1)
  expect(shop.purchase.mock.calls[1]).toEqual(shop.purchase.mock.calls[0])
})

test.each([
  ['the price has changed', { price: 350 }, undefined, goldTexts.purchaseFailed],
  ['a coin is missing', { balance: 299 }, undefined, 'youDoNotHaveEnoughGold'],
  ['the coins are gone meanwhile', {}, 'INSUFFICIENT_GOLD', 'youDoNotHaveEnoughGold'],
  ['the shop says no', {}, 'QUOTE_EXPIRED', goldTexts.purchaseFailed],
])('it is over when %s', async (_, quote, refusal, message) => {
  const { purchase, shop, refresh } = open(quote)
  shop.purchase.mockResolvedValue(refusal)
  expect(await purchase.buy()).toBe(false)
  expect([purchase.message, purchase.isOver]).toEqual([message, true])
  expect(await purchase.buy()).toBe(false)
  expect([shop.quote.mock.calls.length, refresh.mock.calls.length]).toEqual([1, 1])
})
