import { provider } from '#core/container.ts'
import { type CoachAppearance, coachAppearances } from './appearance.ts'
import type { PreparedCoachOutfit } from './paint-figure.ts'
import {
  loadWardrobeCatalog,
  type OutfitLoadout,
  type WardrobeCatalog,
  wardrobeAssetPath,
  wornItemIds,
} from './wardrobe.ts'

export async function loadWardrobeImage(name: string): Promise<HTMLImageElement> {
  const image = new Image()
  image.src = wardrobeAssetPath(name)
  await image.decode()
  return image
}

/** Loads all that a coach needs to stand, speak and wave in these clothes. */
export async function prepareCoachOutfit(
  appearance: CoachAppearance,
  catalog: WardrobeCatalog,
  loadout: OutfitLoadout,
): Promise<PreparedCoachOutfit> {
  const items = wornItemIds(loadout).map((id) => {
    const item = catalog.itemsById.get(id)
    if (!item) throw new Error(`Nobody can wear ${id}`)
    return item
  })
  const names = [
    `body_${appearance.id}`,
    `body_wave_${appearance.id}`,
    ...items.flatMap(({ asset, waveAsset, backAsset }) => [asset, waveAsset, backAsset]),
  ].filter((name) => name !== undefined)
  const loaded = names.map(async (name) => [name, await loadWardrobeImage(name)] as const)
  return { appearance, catalog, loadout, images: new Map(await Promise.all(loaded)) }
}

/** What the coaches wear where they are seen. Pictures are loaded once for the whole app. */
export class CoachOutfits {
  private readonly prepared = new Map<string, Promise<PreparedCoachOutfit | undefined>>()
  private catalog: Promise<WardrobeCatalog> | undefined

  /** Undefined for somebody who cannot be dressed, or while the clothes do not come. */
  displayOutfit(coach: string): Promise<PreparedCoachOutfit | undefined> {
    const known = this.prepared.get(coach)
    if (known) return known
    const preparing = this.dressByDefault(coach).catch(() => {
      this.prepared.delete(coach)
      this.catalog = undefined
      return undefined
    })
    this.prepared.set(coach, preparing)
    return preparing
  }

  private async dressByDefault(coach: string) {
    const appearance = coachAppearances.get(coach)
    if (!appearance) return undefined
    this.catalog ??= loadWardrobeCatalog()
    return prepareCoachOutfit(appearance, await this.catalog, appearance.defaultLoadout)
  }
}

export const coachOutfitsProvider = provider(() => new CoachOutfits())
