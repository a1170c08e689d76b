import { type Answer, useAnswer } from '#ui/answer.ts'
import { useService } from '#ui/services.ts'
import { useGoldFeatures } from '../use-gold.ts'
import { type ThemeOnSale, themeShopProvider } from './theme-shop.ts'

const nothing: Answer<readonly ThemeOnSale[]> = {
  data: undefined,
  state: 'ready',
  error: undefined,
  refresh: async () => true,
}

/** For views that observe: the boards and stones on sale. */
export function useThemesOnSale(isWanted = true): Answer<readonly ThemeOnSale[]> {
  const shop = useService(themeShopProvider)
  const { boardThemeShop } = useGoldFeatures()
  const themes = useAnswer(['board-themes'], () => shop.themes(), { enabled: boardThemeShop && isWanted })
  return boardThemeShop ? themes : nothing
}

export const ownedItemsOf = (themes: readonly ThemeOnSale[]): ReadonlySet<string> =>
  new Set(themes.flatMap(({ itemId, isOwned }) => (isOwned ? itemId : [])))
