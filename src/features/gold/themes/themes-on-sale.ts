import { useAnswer } from '#ui/answer.ts'
import { useService } from '#ui/services.ts'
import { useGoldFeatures } from '../use-gold.ts'
import { type ThemeOnSale, themeShopProvider } from './theme-shop.ts'

/** For views that observe: the boards and stones on sale. Undefined until they are known, or where nothing is sold. */
export function useThemesOnSale(isWanted = true): readonly ThemeOnSale[] | undefined {
  const shop = useService(themeShopProvider)
  const { boardThemeShop } = useGoldFeatures()
  const { data } = useAnswer(['board-themes'], () => shop.themes(), { enabled: boardThemeShop && isWanted })
  return boardThemeShop ? data : undefined
}

export const ownedItemsOf = (themes: readonly ThemeOnSale[]): ReadonlySet<string> =>
  new Set(themes.flatMap(({ itemId, isOwned }) => (isOwned ? itemId : [])))
