import { type JsonMap, optionalText, readInt, readList, readMap, readNumber, readText } from '#core/json.ts'

/** Where a piece is worn, in the order in which a wardrobe shows them. */
export const wardrobeSlots = ['hair', 'dress', 'top', 'bottom', 'shoes', 'accessory'] as const

export type WardrobeSlot = (typeof wardrobeSlots)[number]

/** In figure space: 480 by 840 units, feet on 790. */
export interface FigureRect {
  readonly x: number
  readonly y: number
  readonly width: number
  readonly height: number
}

export interface WardrobeItem {
  readonly id: string
  readonly gender: string
  readonly name: string
  /** A picture's name or its whole path: see `wardrobeAssetPath`. */
  readonly asset: string
  readonly slot: WardrobeSlot
  /** Nobody is offered an item that belongs to no coach. */
  readonly coachId?: string | undefined
  readonly waveAsset?: string | undefined
  /** Drawn behind the body. */
  readonly backAsset?: string | undefined
  readonly sleeveStyle?: string | undefined
  readonly previewAsset?: string | undefined
  readonly onHead: boolean
  /** Turns what is worn on the head, in radians. */
  readonly accessoryAngle: number
  readonly priceGold: number
  /** Later ones lie on top. */
  readonly order: number
  readonly dstRect?: FigureRect | undefined
  readonly waveDstRect?: FigureRect | undefined
  readonly backRect?: FigureRect | undefined
  readonly swatch: string
  readonly sleeveColor?: string | undefined
  readonly sleeveCuff?: string | undefined
}

export interface WardrobeCatalog {
  readonly bodies: Readonly<Record<string, FigureRect>>
  readonly waveBodies: Readonly<Record<string, FigureRect>>
  readonly items: readonly WardrobeItem[]
  readonly itemsById: ReadonlyMap<string, WardrobeItem>
}

export function wardrobeCatalogOf(catalog: Omit<WardrobeCatalog, 'itemsById'>): WardrobeCatalog {
  return { ...catalog, itemsById: new Map(catalog.items.map((item) => [item.id, item])) }
}

export function wardrobeSlotByName(name: string): WardrobeSlot {
  const slot = wardrobeSlots.find((known) => known === name)
  if (!slot) throw new Error(`Nothing is worn as ${name}`)
  return slot
}

function parseWardrobeRect(value: unknown): FigureRect {
  const [x, y, width, height] = readList(value)
    .slice(0, 4)
    .map((number) => readNumber(number))
  if (height === undefined) throw new Error('A rectangle has four numbers')
  return { x: x!, y: y!, width: width!, height }
}

function parseWardrobeColor(value: unknown): string {
  const text = readText(value)
  if (!/^#[0-9a-f]{6}$/i.test(text)) throw new Error(`${text} is no colour`)
  return text
}

const orNothing = <T>(read: (value: unknown) => T) => {
  return (value: unknown): T | undefined => (value === undefined || value === null ? undefined : read(value))
}

const optionalRect = orNothing(parseWardrobeRect)
const optionalColor = orNothing(parseWardrobeColor)

function parseWardrobeItem(value: unknown): WardrobeItem {
  const item = readMap(value)
  return {
    id: readText(item.id, 'id'),
    slot: wardrobeSlotByName(readText(item.slot, 'slot')),
    gender: readText(item.gender, 'gender'),
    coachId: optionalText(item.coachId, 'coachId'),
    name: readText(item.name, 'name'),
    priceGold: readInt(item.priceGold, 'priceGold'),
    order: readInt(item.order, 'order'),
    asset: readText(item.asset, 'asset'),
    swatch: parseWardrobeColor(item.swatch),
    onHead: item.onHead === true,
    accessoryAngle: 0,
    dstRect: optionalRect(item.dstRect),
    waveAsset: optionalText(item.waveAsset, 'waveAsset'),
    waveDstRect: optionalRect(item.waveDstRect),
    backAsset: optionalText(item.backAsset, 'backAsset'),
    backRect: optionalRect(item.backRect),
    sleeveStyle: optionalText(item.sleeveStyle, 'sleeveStyle'),
    sleeveColor: optionalColor(item.sleeveColor),
    sleeveCuff: optionalColor(item.sleeveCuff),
  }
}

const readRects = (map: JsonMap) =>
  Object.fromEntries(Object.entries(map).map(([name, rect]) => [name, parseWardrobeRect(rect)]))

/** The clothes that come with the app. One fault spoils the whole list: a coach half dressed is none. */
export function parseWardrobeCatalog(value: unknown): WardrobeCatalog {
  const catalog = readMap(value)
  const bodies = readRects(readMap(catalog.bodies, 'bodies'))
  return wardrobeCatalogOf({
    bodies,
    waveBodies: orNothing((given) => readRects(readMap(given, 'waveBodies')))(catalog.waveBodies) ?? bodies,
    items: readList(catalog.items, 'items').map(parseWardrobeItem),
  })
}

export function wardrobeAssetPath(name: string): string {
  return name.startsWith('assets/') ? `/${name}` : `/assets/coach/wardrobe/${name}.webp`
}

export async function loadWardrobeCatalog(): Promise<WardrobeCatalog> {
  const response = await fetch('/assets/coach/wardrobe/wardrobe.json')
  return parseWardrobeCatalog(await response.json())
}

/** What a coach wears. The base pieces come back when a dress is taken off. */
export interface OutfitLoadout {
  readonly hair: string
  readonly shoes: string
  readonly baseTop: string
  readonly baseBottom: string
  readonly top?: string | undefined
  readonly bottom?: string | undefined
  readonly dress?: string | undefined
  readonly accessory?: string | undefined
}

/** The pieces that are seen; under a dress there is no top and no bottom. */
export function wornItemIds({ hair, shoes, accessory, dress, top, bottom }: OutfitLoadout): readonly string[] {
  return [hair, shoes, accessory, ...(dress ? [dress] : [top, bottom])].filter((id) => id !== undefined)
}

const lowNecks = ['mia_top_low_neck', 'spark_top_low_neck', 'ethan_top_low_neck', 'atlas_top_low_neck']

const lapels = [
  'outfit.academy-mentor',
  'mia_top_sweater',
  'mia_top_cardigan_ivory',
  'mia_top_ink_tailored',
  'spark_top_rose_jacket',
  'ethan_top_suit_navy',
  'atlas_top_ivory_blazer',
]

/** Necklaces need an open neck, brooches something to hold on to. */
const garmentsFor: Readonly<Record<string, readonly string[]>> = {
  'outfit.blue-pendant': lowNecks,
  'outfit.pearl-necklace': lowNecks,
  'outfit.star-pendant': lowNecks,
  'outfit.enamel-pin': lapels,
  'outfit.ribbon-brooch': lapels,
}

/** Takes off an accessory that does not go with what is worn. */
export function normaliseAccessory(loadout: OutfitLoadout): OutfitLoadout {
  const garments = garmentsFor[loadout.accessory ?? '']
  const isFit = !garments || garments.includes(loadout.dress ?? loadout.top ?? '')
  return isFit ? loadout : { ...loadout, accessory: undefined }
}
