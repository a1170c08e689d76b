import { observer } from 'mobx-react-lite'
import { useEffect } from 'react'
import { sessionControllerProvider } from '#features/account/session.ts'
import { ownedItemsOf, useThemesOnSale } from '#features/gold/themes/themes-on-sale.ts'
import { boardAppearanceProvider } from '#features/settings/board-appearance.ts'
import { shopItems } from '#ui/board/appearance.ts'
import { useService } from '#ui/services.ts'

/** Tells the boards what this player has bought, and asks only where the device wears something that is sold. */
export const OwnedLooks = observer(function OwnedLooks() {
  const board = useService(boardAppearanceProvider)
  const { viewer } = useService(sessionControllerProvider)
  const { boardTexture, stoneStyle } = board.appearance
  const { data: themes } = useThemesOnSale(boardTexture in shopItems || stoneStyle in shopItems)
  const isGuest = viewer === undefined
  useEffect(() => board.setOwnedItems(isGuest ? new Set() : themes && ownedItemsOf(themes)), [board, isGuest, themes])
  return null
})
