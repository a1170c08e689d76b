import { BoardThemePreview } from '#ui/board/board-theme-preview.tsx'
import { Coins } from '#ui/kit/coin.tsx'
import { ConfirmDialog } from '#ui/kit/overlay/confirm.tsx'
import { useOwnTexts } from '#ui/texts.ts'
import { goldTexts } from '../texts.ts'
import '../gold.css'

export interface BoardThemePurchaseDialogProps {
  readonly open: boolean
  readonly name: string
  readonly price: number
  readonly theme?: string | undefined
  readonly stoneStyle?: string | undefined
  readonly busy: boolean
  /** Ended with a message: nothing can be bought any more. */
  readonly done: boolean
  readonly message?: string | undefined
  readonly onBuy: () => void
  readonly onClose: () => void
}

/** A board as it will be, and what it costs. */
export function BoardThemePurchaseDialog(props: BoardThemePurchaseDialogProps) {
  const { open, name, price, theme, stoneStyle, busy, done, message, onBuy, onClose } = props
  const own = useOwnTexts(goldTexts)
  return (
    <ConfirmDialog
      open={open}
      onClose={onClose}
      title={name}
      data-key="gold.theme_purchase"
      confirm={own.buy}
      confirmKey="gold.theme_purchase.buy"
      busy={busy}
      isConfirmable={!done}
      onConfirm={onBuy}
      message={
        <div className="flex flex-col items-center gap-4 pt-1 text-center">
          {(theme || stoneStyle) && (
            <div className="dialog-picture">
              <BoardThemePreview {...(theme && { theme })} {...(stoneStyle && { stoneStyle })} side={208} />
            </div>
          )}
          {message ? (
            <p role="alert" className="text-ink">
              {message}
            </p>
          ) : (
            <Coins count={price} className="text-xl" />
          )}
        </div>
      }
    />
  )
}
