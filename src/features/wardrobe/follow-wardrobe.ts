import { reaction } from 'mobx'
import type { Get } from '#core/container.ts'
import { reconnectionProvider } from '#core/platform/reconnection.ts'
import { sessionControllerProvider } from '#features/account/session.ts'
import { coachAppearances } from '#ui/kit/coach/appearance.ts'
import { type ChosenClothes, coachOutfitsProvider } from '#ui/kit/coach/outfits.ts'
import { loadWardrobeCatalog } from '#ui/kit/coach/wardrobe.ts'
import { isSameLoadout } from './dressing.ts'
import { fitWardrobe } from './fitting.ts'
import { outfitShopProvider } from './outfit-shop.ts'

/** Has the coaches wear what the player has chosen, wherever they are seen. */
export function followWardrobe(get: Get): () => void {
  const session = get(sessionControllerProvider)
  const shop = get(outfitShopProvider)
  const outfits = get(coachOutfitsProvider)

  const findChosen = async (coach: string): Promise<ChosenClothes | undefined> => {
    // Most coaches wear their own clothes: one short question tells.
    if (!session.viewer || (await shop.savedOutfit(coach)).items.length === 0) return undefined
    const appearance = coachAppearances.get(coach)!
    const [own, wardrobe, isOpen] = await Promise.all([loadWardrobeCatalog(), shop.wardrobe(coach), shop.isOpen()])
    if (!isOpen) return undefined
    const { catalog, loadout } = fitWardrobe(appearance, own, wardrobe, 'en')
    return isSameLoadout(loadout, appearance.defaultLoadout) ? undefined : { catalog, loadout }
  }
  outfits.askFor(findChosen)
  const stops = [
    reaction(
      () => session.viewer?.id,
      () => outfits.forget(),
    ),
    // Only what did not come is asked for again.
    get(reconnectionProvider).listen(() => outfits.changes.emit()),
  ]
  return () => {
    for (const stop of stops) stop()
  }
}
