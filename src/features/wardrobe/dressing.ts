import {
  normaliseAccessory,
  type OutfitLoadout,
  type WardrobeCatalog,
  type WardrobeItem,
  type WardrobeSlot,
  wardrobeSlots,
} from '#ui/kit/coach/wardrobe.ts'

/** What is seen in a slot: under a dress there is no top and no bottom. */
export function wornIn(loadout: OutfitLoadout, slot: WardrobeSlot): string | undefined {
  return loadout.dress && (slot === 'top' || slot === 'bottom') ? undefined : loadout[slot]
}

/** Puts a piece on. A dress takes the place of top and bottom, which come back when one of them is chosen. */
export function putOn(loadout: OutfitLoadout, { id, slot }: WardrobeItem): OutfitLoadout {
  const { baseTop, baseBottom, top = baseTop, bottom = baseBottom } = loadout
  switch (slot) {
    case 'dress':
      return { ...loadout, dress: id, top: undefined, bottom: undefined }
    case 'top':
      return { ...loadout, dress: undefined, top: id, baseTop: id, bottom }
    case 'bottom':
      return { ...loadout, dress: undefined, bottom: id, baseBottom: id, top }
    default:
      return { ...loadout, [slot]: id }
  }
}

const brooches = ['outfit.enamel-pin', 'outfit.ribbon-brooch']

export type Refusal = 'chooseLowNeck' | 'chooseKnitOrJacket' | 'itemUnavailable'

export interface Dressing {
  readonly loadout: OutfitLoadout
  readonly ownedItemIds: ReadonlySet<string>
  /** Pieces that the backend does not know: to look at only. */
  readonly samples: ReadonlySet<string>
}

/** What a tap on a piece does. */
export type Fitting =
  | { readonly does: 'wear'; readonly loadout: OutfitLoadout }
  | { readonly does: 'buy'; readonly loadout: OutfitLoadout }
  | { readonly does: 'refuse'; readonly why: Refusal }

export function tryOnItem({ loadout, ownedItemIds, samples }: Dressing, item: WardrobeItem): Fitting {
  const isAccessory = item.slot === 'accessory'
  const isWorn = wornIn(loadout, item.slot) === item.id
  const next = normaliseAccessory(isAccessory && isWorn ? { ...loadout, accessory: undefined } : putOn(loadout, item))
  if (isAccessory && !isWorn && !next.accessory) {
    return { does: 'refuse', why: brooches.includes(item.id) ? 'chooseKnitOrJacket' : 'chooseLowNeck' }
  }
  // Also what costs nothing: the backend would not keep it on.
  if (samples.has(item.id)) return { does: 'refuse', why: 'itemUnavailable' }
  const isFree = item.priceGold < 1 || ownedItemIds.has(item.id)
  return { does: isFree ? 'wear' : 'buy', loadout: next }
}

const fields = ['hair', 'shoes', 'baseTop', 'baseBottom', 'top', 'bottom', 'dress', 'accessory'] as const

export const isSameLoadout = (one: OutfitLoadout, other: OutfitLoadout) =>
  fields.every((field) => one[field] === other[field])

/** The pieces on offer in a slot for one coach. */
export const itemsFor = (catalog: WardrobeCatalog, coach: string, slot: WardrobeSlot) =>
  catalog.items.filter((item) => item.coachId === coach && item.slot === slot)

/** The kinds of clothes that a coach has. */
export const slotsFor = (catalog: WardrobeCatalog, coach: string) =>
  wardrobeSlots.filter((slot) => itemsFor(catalog, coach, slot).length > 0)

/** The kind of clothes to show: the chosen one, at first dresses or whatever else the shop has, and never an empty one. */
export function slotToShow(
  catalog: WardrobeCatalog,
  coach: string,
  inShop: readonly Pick<WardrobeItem, 'slot'>[],
  chosen?: WardrobeSlot,
): WardrobeSlot {
  const slots = slotsFor(catalog, coach)
  const first = inShop.some(({ slot }) => slot === 'dress') ? 'dress' : inShop[0]?.slot
  const wanted = chosen ?? first ?? 'dress'
  return slots.includes(wanted) ? wanted : (slots[0] ?? wanted)
}
