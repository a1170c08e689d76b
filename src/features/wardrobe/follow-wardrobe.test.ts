import { expect, test, vi } from 'vitest'
import { Container } from '#core/container.ts'
import { Events } from '#core/events.ts'
import { reconnectionProvider } from '#core/platform/reconnection.ts'
import { type SessionController, sessionControllerProvider } from '#features/account/session.ts'
import { coachOutfitsProvider } from '#ui/kit/coach/outfits.ts'
import { followWardrobe } from './follow-wardrobe.ts'
import { type OutfitShop, outfitShopProvider } from './outfit-shop.ts'

test('clothes that did not come for want of a network are asked for when it is back, and then no more', async () => {
  const reconnection = new Events<void>()
  const savedOutfit = vi.fn().mockRejectedValueOnce(new Error('No route')).mockResolvedValue({ version: 1, items: [] })
  const { get } = new Container()
    .set(reconnectionProvider, reconnection)
    .set(sessionControllerProvider, { viewer: { id: 'mei' } } as SessionController)
    .set(outfitShopProvider, { savedOutfit } as unknown as OutfitShop)
  followWardrobe(get)
  const outfits = get(coachOutfitsProvider)
  const dress = () => outfits.chosenOutfit('spark')
  outfits.changes.listen(dress)
  await dress()
  reconnection.emit()
  reconnection.emit()
  expect(savedOutfit).toHaveBeenCalledTimes(2)
})
