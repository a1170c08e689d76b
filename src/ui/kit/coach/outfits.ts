import { useEffect, useState } from 'react'
import { provider } from '#core/container.ts'
import { CurrentRun } from '#core/current-run.ts'
import { Events } from '#core/events.ts'
import { useService } from '#ui/services.ts'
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

/** Clothes that the player has chosen for a coach, and the pieces that they are among. */
export interface ChosenClothes {
  readonly catalog: WardrobeCatalog
  readonly loadout: OutfitLoadout
}

/** What the coaches wear where they are seen. Pictures are loaded once for the whole app. */
export class CoachOutfits {
  /** Some coaches, or all, are dressed otherwise from now on. */
  readonly changes = new Events<void>()

  private readonly chosen = new Map<string, Promise<PreparedCoachOutfit | undefined>>()
  private readonly prepared = new Map<string, Promise<PreparedCoachOutfit | undefined>>()
  private catalog: Promise<WardrobeCatalog> | undefined
  private findChosen: ((coach: string) => Promise<ChosenClothes | undefined>) | undefined

  /** Whoever knows what a player has chosen says so; nothing stands for a coach's own clothes. */
  askFor(findChosen: (coach: string) => Promise<ChosenClothes | undefined>) {
    this.findChosen = findChosen
    this.forget()
  }

  /** A coach has other clothes, or somebody else plays. */
  forget(coach?: string) {
    if (coach) this.chosen.delete(coach)
    else this.chosen.clear()
    this.changes.emit()
  }

  /** What the player has dressed a coach in. Undefined for their own clothes, or while the others do not come. */
  chosenOutfit(coach: string): Promise<PreparedCoachOutfit | undefined> {
    return this.once(this.chosen, coach, async (appearance) => {
      const clothes = await this.findChosen?.(coach)
      return clothes && prepareCoachOutfit(appearance, clothes.catalog, clothes.loadout)
    })
  }

  /** Undefined for somebody who cannot be dressed, or while the clothes do not come. */
  async displayOutfit(coach: string): Promise<PreparedCoachOutfit | undefined> {
    return (await this.chosenOutfit(coach)) ?? this.ownOutfit(coach)
  }

  private ownOutfit(coach: string) {
    return this.once(this.prepared, coach, async (appearance) => {
      this.catalog ??= loadWardrobeCatalog()
      this.catalog.catch(() => {
        this.catalog = undefined
      })
      return prepareCoachOutfit(appearance, await this.catalog, appearance.defaultLoadout)
    })
  }

  /** What did not come is asked for again the next time. */
  private once(
    known: Map<string, Promise<PreparedCoachOutfit | undefined>>,
    coach: string,
    dress: (appearance: CoachAppearance) => Promise<PreparedCoachOutfit | undefined>,
  ) {
    const appearance = coachAppearances.get(coach)
    const before = known.get(coach)
    if (before) return before
    const dressing = (appearance ? dress(appearance) : Promise.resolve(undefined)).catch(() => {
      if (known.get(coach) === dressing) known.delete(coach)
      return undefined
    })
    known.set(coach, dressing)
    return dressing
  }
}

export const coachOutfitsProvider = provider(() => new CoachOutfits())

/** A coach as the player has dressed them; with `own` also one in their own clothes. */
export function useCoachOutfit(coach: string, own: boolean): PreparedCoachOutfit | undefined {
  const outfits = useService(coachOutfitsProvider)
  const [outfit, setOutfit] = useState<PreparedCoachOutfit>()
  useEffect(() => {
    const loads = new CurrentRun()
    const load = async () => {
      const isCurrent = loads.begin()
      const prepared = await outfits[own ? 'displayOutfit' : 'chosenOutfit'](coach)
      if (isCurrent()) setOutfit(prepared)
    }
    void load()
    const stop = outfits.changes.listen(() => void load())
    return () => {
      loads.cancel()
      stop()
    }
  }, [outfits, coach, own])
  return outfit?.appearance.id === coach ? outfit : undefined
}
