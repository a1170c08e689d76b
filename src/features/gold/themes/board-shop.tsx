import { useQueryClient } from '@tanstack/react-query'
import { observer } from 'mobx-react-lite'
import { type ReactNode, useState } from 'react'
import { outdate } from '#ui/answer.ts'
import type { BoardShop } from '#ui/board/board-appearance-panel.tsx'
import { useController } from '#ui/controller.ts'
import { useSay } from '#ui/texts.ts'
import { BoardThemePurchaseDialog } from './purchase-dialog.tsx'
import { changedByPurchase, type ThemeOnSale, ThemePurchase, themeShopProvider } from './theme-shop.ts'
import { ownedItemsOf, useThemesOnSale } from './themes-on-sale.ts'

/** What an item looks like: a board brings its own stones. */
export const looks: Readonly<Record<string, { readonly theme?: string; readonly stoneStyle?: string }>> = {
  'board.theme.galaxy': { theme: 'galaxy', stoneStyle: 'amber' },
  'board.theme.inkJade': { theme: 'inkJade', stoneStyle: 'jade' },
  'board.theme.cartoon': { theme: 'cartoon' },
  'stone.style.jade': { stoneStyle: 'jade' },
  'stone.style.amber': { stoneStyle: 'amber' },
}

interface Wish {
  /** Another opening is another purchase. */
  readonly id: number
  readonly theme: ThemeOnSale
  readonly name: string
  readonly answer: (isBought: boolean) => void
}

/** Asks whether a theme shall be bought; the answer tells whether it is the player's now. */
export function useThemePurchase(): readonly [
  buy: (theme: ThemeOnSale, name: string) => Promise<boolean>,
  dialog: ReactNode,
] {
  const [wish, setWish] = useState<Wish>()
  const [isOpen, setOpen] = useState(false)
  const buy = (theme: ThemeOnSale, name: string) =>
    new Promise<boolean>((answer) => {
      setWish((last) => ({ id: (last?.id ?? 0) + 1, theme, name, answer }))
      setOpen(true)
    })
  const close = (isBought: boolean) => {
    setOpen(false)
    wish?.answer(isBought)
  }
  return [buy, wish?.theme.offer && <Purchase {...wish} offer={wish.theme.offer} open={isOpen} onClose={close} />]
}

interface PurchaseProps extends Omit<Wish, 'answer'> {
  readonly offer: NonNullable<ThemeOnSale['offer']>
  readonly open: boolean
  readonly onClose: (isBought: boolean) => void
}

const Purchase = observer(function Purchase({ id, theme, name, offer, open, onClose }: PurchaseProps) {
  const say = useSay()
  const client = useQueryClient()
  const refresh = () => void outdate(client, ...changedByPurchase)
  const purchase = useController((get) => new ThemePurchase(offer, get(themeShopProvider), refresh), id)
  const { buying, isOver, message } = purchase
  const { data: themes = [] } = useThemesOnSale()
  const { theme: board, stoneStyle } = looks[theme.itemId] ?? {}
  // A board leaves the stones alone as long as its own ones have to be bought.
  const bringsStones = !board || ownedItemsOf(themes).has(`stone.style.${stoneStyle}`)
  return (
    <BoardThemePurchaseDialog
      open={open}
      name={name}
      price={offer.price}
      theme={board}
      stoneStyle={bringsStones ? stoneStyle : undefined}
      busy={buying.isRunning}
      done={isOver}
      message={message && say(message)}
      onBuy={async () => (await purchase.buy()) && onClose(true)}
      onClose={() => onClose(false)}
    />
  )
})

/** For views that observe: the shop as the settings of a board know it, with the dialog that it opens. */
export function useBoardShop(): readonly [shop: BoardShop, dialog: ReactNode] {
  const { data: themes } = useThemesOnSale()
  const [buy, dialog] = useThemePurchase()
  const shop: BoardShop = {
    ownedItems: themes ? ownedItemsOf(themes) : null,
    prices: new Map((themes ?? []).flatMap(({ itemId, offer }) => (offer ? [[itemId, offer.price]] : []))),
    async buy(itemId, name) {
      const theme = themes?.find((each) => each.itemId === itemId)
      return theme !== undefined && buy(theme, name)
    },
  }
  return [shop, dialog]
}
