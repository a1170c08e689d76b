import type { AppUiLocale } from '#core/l10n/locale.ts'
import type { CoachAppearance } from '#ui/kit/coach/appearance.ts'
import {
  type FigureRect,
  normaliseAccessory,
  type OutfitLoadout,
  type WardrobeCatalog,
  type WardrobeItem,
  wardrobeCatalogOf,
  wornItemIds,
} from '#ui/kit/coach/wardrobe.ts'
import { putOn } from './dressing.ts'
import type { EquippedItem, Garment, SavedOutfit, Wardrobe } from './outfit-shop.ts'
import { ownClothes } from './own-clothes.ts'

type Edges = readonly [left: number, top: number, right: number, bottom: number]

const places = ['cap', 'frames', 'fedora', 'necklace', 'pendant', 'brooch', 'scarf', 'starPendant'] as const
type Place = (typeof places)[number]

/** Where a coach wears what fits them all, in the order of `places`. */
const anchors: Readonly<Record<string, readonly Edges[]>> = {
  mia: [
    [234, 50, 337, 105],
    [252, 119, 321, 139],
    [240, 53, 330, 102],
    [267, 178, 303, 216],
    [269, 173, 301, 219],
    [315, 201, 346, 232],
    [250, 170, 320, 202],
    [269, 173, 301, 216],
  ],
  spark: [
    [232, 48, 336, 104],
    [252, 115, 317, 135],
    [239, 52, 329, 100],
    [267, 178, 303, 216],
    [269, 173, 301, 219],
    [317, 200, 348, 231],
    [250, 170, 320, 202],
    [269, 173, 301, 216],
  ],
  ethan: [
    [235, 13, 335, 68],
    [251, 78, 319, 98],
    [237, 17, 333, 67],
    [263, 143, 307, 186],
    [265, 140, 305, 190],
    [315, 190, 346, 221],
    [250, 145, 320, 177],
    [265, 140, 305, 188],
  ],
  atlas: [
    [236, 8, 334, 64],
    [253, 76, 317, 96],
    [242, 13, 327, 57],
    [263, 143, 307, 186],
    [265, 140, 305, 190],
    [314, 192, 345, 223],
    [250, 145, 320, 177],
    [265, 140, 305, 188],
  ],
}

const accessoryPlaces: Readonly<Record<string, Place>> = {
  'outfit.black-frames': 'frames',
  'outfit.blue-frames': 'frames',
  'outfit.gold-oval-frames': 'frames',
  'outfit.chestnut-fedora': 'fedora',
  'outfit.black-ball-cap': 'cap',
  'outfit.ivory-scarf': 'scarf',
  'outfit.blue-pendant': 'pendant',
  'outfit.pearl-necklace': 'necklace',
  'outfit.star-pendant': 'starPendant',
  'outfit.enamel-pin': 'brooch',
  'outfit.ribbon-brooch': 'brooch',
}

/** These have another picture for the stage, seen from where the coach stands. */
const staged: readonly Place[] = ['frames', 'cap']
const onHead: readonly Place[] = ['frames', 'fedora', 'cap']

function accessoryRect(edges: readonly Edges[], place: Place): FigureRect {
  const [left, top, right, bottom] = edges[places.indexOf(place)]!
  return { x: left, y: top, width: right - left, height: bottom - top }
}

type Named = Pick<WardrobeItem, 'id' | 'name' | 'priceGold' | 'slot' | 'gender' | 'coachId'>

/** How the app draws a piece that the backend lists; nothing for one that it has no picture of. */
function drawGarment(garment: Garment, appearance: CoachAppearance, own: WardrobeCatalog, named: Named) {
  const { itemId, picture } = garment
  const { id: coach } = appearance
  const drawnBy = own.itemsById.get(picture)
  if (drawnBy?.coachId === coach) return { ...drawnBy, ...named }
  const place = accessoryPlaces[itemId]
  const edges = anchors[coach]
  if (!place || !edges) return undefined
  const preview = `assets/coach/outfits/${picture}.webp`
  return {
    ...named,
    asset: staged.includes(place) ? `assets/coach/outfits/stage/${picture}.webp` : preview,
    previewAsset: preview,
    onHead: onHead.includes(place),
    accessoryAngle: place === 'frames' && coach === 'spark' ? -0.13 : 0,
    dstRect: accessoryRect(edges, place),
    order: 80,
    swatch: '#364968',
  }
}

/** A coach's wardrobe as the dressing room shows it. */
export interface Fitting {
  /** What the app and the backend have, each piece once. */
  readonly catalog: WardrobeCatalog
  /** As it was last saved. */
  readonly loadout: OutfitLoadout
  readonly owned: ReadonlySet<string>
  /** Pieces that the backend does not list: to look at only. */
  readonly samples: ReadonlySet<string>
  readonly saved: SavedOutfit
  readonly garments: readonly Garment[]
}

export function fitWardrobe(
  appearance: CoachAppearance,
  own: WardrobeCatalog,
  { garments, owned, saved }: Wardrobe,
  locale: AppUiLocale,
): Fitting {
  const { id: coach, gender, defaultLoadout } = appearance
  const listed = garments.flatMap((garment): readonly WardrobeItem[] => {
    const { itemId, offer, slot } = garment
    if (!offer && !owned.has(itemId)) return []
    const named = { id: itemId, name: garment.name[locale], priceGold: offer?.price ?? 0, slot, gender, coachId: coach }
    const item = drawGarment(garment, appearance, own, named)
    return item ? [item] : []
  })
  const taken = new Set([...listed.map(({ id }) => id), ...garments.map(({ picture }) => picture)])
  const others = own.items.flatMap((item) =>
    taken.has(item.id) ? [] : { ...item, name: ownClothes[item.id]?.[locale] ?? item.name },
  )
  const usual = wornItemIds(defaultLoadout)
  const equipped = saved.items.flatMap(({ itemId, variantId }) => (variantId === coach ? itemId : []))
  return {
    catalog: wardrobeCatalogOf({ ...own, items: [...listed, ...others] }),
    loadout: normaliseAccessory(listed.filter(({ id }) => equipped.includes(id)).reduce(putOn, defaultLoadout)),
    owned,
    samples: new Set(others.flatMap(({ id, coachId }) => (coachId === coach && !usual.includes(id) ? id : []))),
    saved,
    garments,
  }
}

/** What the backend keeps of an outfit: the coach's own clothes need no mention, and what this app can't draw stays. */
export function equippedItems(coach: string, { catalog, saved, garments }: Fitting, loadout: OutfitLoadout) {
  const known = new Set(garments.map(({ itemId }) => itemId))
  const chosen = wornItemIds(normaliseAccessory(loadout)).flatMap((id): readonly EquippedItem[] => {
    const item = catalog.itemsById.get(id)
    return item && known.has(id) ? [{ slot: item.slot, itemId: id, variantId: coach }] : []
  })
  const slots = chosen.map(({ slot }) => slot)
  const stays = ({ slot, itemId }: EquippedItem) =>
    !catalog.itemsById.has(itemId) && !slots.includes(slot) && !(slot === 'dress' && slots.includes('top'))
  return [...saved.items.filter(stays), ...chosen]
}
