import { provider } from '#core/container.ts'
import { type JsonMap, jsonMapsIn, readIntForm, readList, readMap, readText, textForm } from '#core/json.ts'
import type { OwnText } from '#core/l10n/table.ts'
import { type ApiClient, apiClientProvider } from '#core/net/api-client.ts'
import { gql, type Operation } from '#core/net/document.ts'
import { runGraphQlRequest } from '#core/net/request.ts'
import { outbox } from '#features/account/outbox.ts'
import {
  type GoldQuote,
  type Offer,
  readInventory,
  readNames,
  readOffer,
  readPurchase,
  readQuote,
} from '#features/gold/themes/theme-shop.ts'
import { type WardrobeSlot, wardrobeSlots } from '#ui/kit/coach/wardrobe.ts'

const coachOutfitShopEnabled = gql`query coachOutfitShopEnabled { coachOutfitShopEnabled }`
const coachOutfitCatalog = gql`query coachOutfitCatalog($coach: ID!) {
  coachOutfitCatalog(coachId: $coach, clientAssetRevision: 3) {
    itemId displayNameEn displayNameZh displayNameZhHant displayNameJa displayNameKo
    slots variants { variantId resourceKey } offers { offerId revision price }
  }
}`
const coachOutfitInventory = gql`query coachOutfitInventory { coachOutfitInventory { itemIds } }`
const coachOutfitLoadout = gql`query coachOutfitLoadout($coach: ID!) {
  coachOutfitLoadout(coachId: $coach) { version items { slot itemId variantId } }
}`
const quoteCoachOutfit = gql`mutation quoteCoachOutfit($offer: ID!, $version: Int!) {
  quoteCoachOutfit(offerId: $offer, offerRevision: $version, clientAssetRevision: 3) {
    quoteId price wallet { balance }
  }
}`
const purchaseCoachOutfit = gql`mutation purchaseCoachOutfit($quote: ID!, $request: ID!) {
  purchaseCoachOutfit(quoteId: $quote, clientRequestId: $request) { state failureCode }
}`.changes('gold', 'gold-history')
const saveCoachOutfitLoadout = gql`
  mutation saveCoachOutfitLoadout(
    $coach: ID!, $version: Long!, $request: ID!, $items: [CoachGoldEquippedItemInput!]!
  ) {
    saveCoachOutfitLoadout(
      coachId: $coach, expectedVersion: $version, clientRequestId: $request, items: $items, clientAssetRevision: 3
      restoreSeparates: false
    ) { version items { slot itemId variantId } }
  }`

/** A piece that the backend lists for a coach. */
export interface Garment {
  readonly itemId: string
  readonly name: OwnText
  readonly slot: WardrobeSlot
  /** Its picture, or the piece of the app that draws it. */
  readonly picture: string
  /** Absent: it can't be bought now. */
  readonly offer: Offer | undefined
}

export interface EquippedItem {
  readonly slot: string
  readonly itemId: string
  /** The coach. */
  readonly variantId: string
}

/** What a coach wears for the player, beside their own clothes. */
export interface SavedOutfit {
  /** Whoever saves names the version that they know. */
  readonly version: number
  readonly items: readonly EquippedItem[]
}

/** All that the backend knows of a coach's wardrobe. */
export interface Wardrobe {
  readonly garments: readonly Garment[]
  readonly owned: ReadonlySet<string>
  readonly saved: SavedOutfit
}

/** Names become addresses: nothing else may stand in one. */
const isPictureName = (name: string) => /^[\w-]+$/.test(name)

/** What this app does not know how to wear is left out. */
const readGarment =
  (coach: string) =>
  (entry: JsonMap): readonly Garment[] => {
    const variant = jsonMapsIn(entry.variants).find(({ variantId }) => variantId === coach)
    const picture = variant && textForm(variant.resourceKey)
    const slots = readList(entry.slots, 'slots')
    const slot = wardrobeSlots.find((known) => slots.length === 1 && slots[0] === known)
    if (!picture || !isPictureName(picture) || !slot) return []
    const [offer] = jsonMapsIn(entry.offers)
    return [
      {
        itemId: readText(entry.itemId, 'itemId'),
        name: readNames(entry),
        slot,
        picture,
        offer: offer && readOffer(offer),
      },
    ]
  }

function readOutfit(value: unknown): SavedOutfit {
  const { version, items } = readMap(value)
  return {
    version: readIntForm(version, 'version'),
    items: readList(items, 'items').map((item) => {
      const { slot, itemId, variantId } = readMap(item)
      return { slot: textForm(slot), itemId: textForm(itemId), variantId: textForm(variantId) }
    }),
  }
}

/** Clothes for the coaches, as the backend sells and keeps them. */
export class OutfitShop {
  constructor(private readonly api: ApiClient) {}

  isOpen(): Promise<boolean> {
    return this.run(coachOutfitShopEnabled, (value) => value === true)
  }

  async wardrobe(coach: string): Promise<Wardrobe> {
    const [garments, owned, saved] = await Promise.all([
      this.run(coachOutfitCatalog, (value) => jsonMapsIn(value).flatMap(readGarment(coach)), { coach }),
      this.run(coachOutfitInventory, readInventory),
      this.savedOutfit(coach),
    ])
    return { garments, owned, saved }
  }

  savedOutfit(coach: string): Promise<SavedOutfit> {
    return this.run(coachOutfitLoadout, readOutfit, { coach })
  }

  quote({ offerId, revision }: Offer): Promise<GoldQuote> {
    return this.run(quoteCoachOutfit, readQuote, { offer: offerId, version: revision })
  }

  save(coach: string, version: number, items: readonly EquippedItem[], request: string): Promise<SavedOutfit> {
    return this.run(saveCoachOutfitLoadout, readOutfit, { coach, version, items, request })
  }

  private run<T>(operation: Operation, parse: (value: unknown) => T, variables: JsonMap = {}): Promise<T> {
    return runGraphQlRequest(this.api, operation, { variables, parse })
  }
}

export const outfitShopProvider = provider((get) => new OutfitShop(get(apiClientProvider)))

interface Order {
  readonly quoteId: string
}

/** Clothes on their way: each is paid once, though its answer may be lost. The answer says why nothing was bought. */
export const outfitOrdersProvider = outbox<Order, string | undefined>('outfits', {
  operation: purchaseCoachOutfit,
  variables: ({ quoteId }, request) => ({ quote: quoteId, request }),
  parse: readPurchase,
})
