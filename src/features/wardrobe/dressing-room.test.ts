import { readFileSync } from 'node:fs'
import { expect, test, vi } from 'vitest'
import type { Sayable } from '#core/l10n/say.ts'
import type { prepareCoachOutfit } from '#ui/kit/coach/outfits.ts'
import { parseWardrobeCatalog } from '#ui/kit/coach/wardrobe.ts'
import { DressingRoom } from './dressing-room.ts'
import type { EquippedItem, Garment, SavedOutfit } from './outfit-shop.ts'
import { wardrobeTexts } from './texts.ts'

const catalog = parseWardrobeCatalog(
  JSON.parse(readFileSync(new URL('../../../public/assets/coach/wardrobe/wardrobe.json', import.meta.url), 'utf8')),
)

const garment = (itemId: string, slot: Garment['slot'], price: number, picture = itemId): Garment => ({
  itemId,
  name: { en: itemId, zhCn: itemId, zhTw: itemId, ja: itemId, ko: itemId },
  slot,
  picture,
  offer: { offerId: itemId, revision: 1, price },
})

const garments = [
  garment('mia_top_low_neck', 'top', 80),
  garment('mia_bot_trousers_sand', 'bottom', 0),
  garment('outfit.pearl-necklace', 'accessory', 140, 'pearl-necklace'),
  garment('outfit.academy-mentor', 'top', 180, 'mia_top_navy_jacket'),
]

/** A backend with a wallet, which sells once and keeps what it is told. */
function shop({ coins = 200 } = {}) {
  const state = { coins, owned: new Set<string>(), saved: { version: 3, items: [] } as SavedOutfit, isDeaf: false }
  const quotes = new Map<string, Garment>()
  const services = {
    shop: {
      wardrobe: vi.fn(async () => ({ garments, owned: new Set(state.owned), saved: state.saved })),
      async quote({ offerId, price }: NonNullable<Garment['offer']>) {
        quotes.set(`quote ${offerId}`, garments.find(({ itemId }) => itemId === offerId)!)
        return { quoteId: `quote ${offerId}`, price, balance: state.coins }
      },
      save: vi.fn(async (_coach: string, version: number, items: readonly EquippedItem[]) => {
        if (version !== state.saved.version) throw new Error('Dressed elsewhere')
        state.saved = { version: version + 1, items }
        return state.saved
      }),
    },
    orders: {
      add: vi.fn(async (input: { readonly quoteId: string }) => {
        if (state.isDeaf) return undefined
        const { itemId, offer } = quotes.get(input.quoteId)!
        if (state.coins < offer!.price) return { key: '', input, answer: 'INSUFFICIENT_GOLD' }
        state.coins -= offer!.price
        state.owned.add(itemId)
        return { key: '', input }
      }),
    },
    balance: async () => state.coins,
    locale: 'en' as const,
    tell: vi.fn((_?: Sayable) => {}),
    saved: vi.fn(),
    prepare: (async (appearance, all, loadout) => ({
      appearance,
      catalog: all,
      loadout,
      images: new Map(),
    })) satisfies typeof prepareCoachOutfit,
    loadCatalog: async () => catalog,
  }
  return { state, services }
}

async function enter(options?: Parameters<typeof shop>[0]) {
  const { state, services } = shop(options)
  const room = new DressingRoom(['mia', 'ethan'], services)
  await room.load()
  const item = (id: string) => room.room!.catalog.itemsById.get(id)!
  /** Taps a piece and answers the question of the price. */
  const tap = async (id: string, yes = true) => {
    const tapped = room.tap(item(id))
    await vi.waitFor(() => {
      if (room.changing.isRunning && !room.question) throw new Error('Not asked yet')
    })
    room.answerQuestion(yes)
    await tapped
  }
  return { room, state, services, tap, item }
}

test('a piece is bought, paid once and worn; the one who says no keeps coins and clothes', async () => {
  const { room, state, services, tap } = await enter()
  await tap('mia_top_low_neck', false)
  expect([state.coins, room.room!.edited.top, services.tell.mock.calls]).toEqual([200, 'mia_top_sweater', [[]]])
  await tap('mia_top_low_neck')
  expect([state.coins, room.balance, room.outfit!.loadout.top]).toEqual([120, 120, 'mia_top_low_neck'])
  expect(state.saved).toEqual({ version: 4, items: [{ slot: 'top', itemId: 'mia_top_low_neck', variantId: 'mia' }] })
  expect(services.saved).toHaveBeenCalledWith('mia')
  await tap('mia_top_low_neck')
  expect(services.orders.add).toHaveBeenCalledTimes(1)
})

test('a purchase without an answer, or without enough coins, changes no clothes', async () => {
  const { room, state, services, tap } = await enter({ coins: 100 })
  state.isDeaf = true
  await tap('mia_top_low_neck')
  expect(services.tell).toHaveBeenLastCalledWith('cantConnectCheckYourConnectionAnd')
  state.isDeaf = false
  await tap('outfit.academy-mentor')
  expect(services.tell).toHaveBeenLastCalledWith('youDoNotHaveEnoughGold')
  expect([room.room!.edited.top, room.changing.isRunning, state.coins]).toEqual(['mia_top_sweater', false, 100])
})

test('after another device has dressed the coach, the next try saves what is tried on', async () => {
  const { room, state, services, tap } = await enter()
  await tap('mia_bot_trousers_sand')
  expect(state.saved.version).toBe(3)
  state.saved = { version: 7, items: [{ slot: 'top', itemId: 'outfit.academy-mentor', variantId: 'mia' }] }
  await room.save()
  expect(services.tell).toHaveBeenCalledWith(wardrobeTexts.outfitFailed)
  expect(room.room!.edited.bottom).toBe('mia_bot_trousers_sand')
  await room.save()
  expect(state.saved).toMatchObject({ version: 8, items: [{ itemId: 'mia_bot_trousers_sand' }] })
})

test('an answer that was lost while saving is found out, and nothing is saved twice', async () => {
  const { room, services, tap } = await enter()
  await tap('mia_bot_trousers_sand')
  const save = services.shop.save.getMockImplementation()!
  services.shop.save.mockImplementationOnce(async (...given) => {
    await save(...given)
    throw new Error('No answer')
  })
  await room.save()
  await room.save()
  expect([services.shop.save.mock.calls.length, room.room!.loadout.bottom]).toEqual([1, 'mia_bot_trousers_sand'])
})

test('each piece hangs there once: by the name and price of the shop, or to look at only', async () => {
  const { room, services, tap, item } = await enter()
  const { samples, catalog: all } = room.room!
  expect(all.itemsById.has('mia_top_navy_jacket')).toBe(false)
  expect(item('outfit.academy-mentor')).toMatchObject({ priceGold: 180, asset: 'mia_top_navy_jacket' })
  expect(item('outfit.pearl-necklace')).toMatchObject({ dstRect: { x: 267, y: 178, width: 36, height: 38 } })
  expect([samples.has('mia_top_cardigan_ivory'), samples.has('mia_top_sweater')]).toEqual([true, false])
  await tap('mia_top_cardigan_ivory')
  await tap('outfit.pearl-necklace')
  expect(services.tell.mock.calls).toEqual([[wardrobeTexts.itemUnavailable], [wardrobeTexts.chooseLowNeck]])
})
