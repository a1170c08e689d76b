import { observer } from 'mobx-react-lite'
import type { ReactNode } from 'react'
import { formatPointLabel } from '#core/go/notation.ts'
import { Button } from '../kit/button.tsx'
import { useOwnTexts, useTexts } from '../texts.ts'
import type { MovePlacement, MovePlacementMode } from './move-placement.ts'
import { boardTexts } from './texts.ts'
import type { SwipeOutcome } from './touch/placement-gesture.ts'

interface PlacementConfirmationBarProps {
  readonly placement: MovePlacement
  readonly boardSize: number
  /** What tests find its buttons by. */
  readonly keys?: { readonly cancel: string; readonly play: string }
  /** The game's actions, whose place it takes while a point is chosen. */
  readonly children?: ReactNode
}

const gameKeys = { cancel: 'match.confirm_bar.cancel', play: 'match.confirm_bar.play' }

/** Says which point is chosen and what plays it. */
export const PlacementConfirmationBar = observer(function PlacementConfirmationBar(
  props: PlacementConfirmationBarProps,
) {
  const { placement, boardSize, keys = gameKeys, children } = props
  const { pending: point, outcome, dragging } = placement
  const mode = placement.mode ?? 'confirm'
  const texts = useTexts()
  const own = useOwnTexts(boardTexts)
  if (!point) return children
  const swipeHints: Record<SwipeOutcome, string> = {
    confirm: texts.releaseToPlay,
    cancel: texts.releaseToCancel,
    none: dragging ? texts.keepSwiping : texts.swipeDownToPlayUpTo,
  }
  const hints: Record<MovePlacementMode, string> = {
    confirm: placement.playsSecondTap ? texts.tapTheSamePointAgainToConfirm : texts.selectAPointThenUseThe,
    swipe: swipeHints[outcome],
    doubleTap: texts.tapTheSamePointAgainToPlay,
  }
  return (
    <div className="flex w-full items-center gap-2">
      <strong className="font-semibold tabular-nums">{formatPointLabel(boardSize, point.column, point.row)}</strong>
      <span role="status" className="line-clamp-2 min-w-0 flex-1 text-muted text-xs">
        {hints[mode]}
      </span>
      <Button kind="secondary" size="small" className="px-3!" data-key={keys.cancel} onClick={placement.cancelPending}>
        {texts.cancel}
      </Button>
      {mode !== 'doubleTap' && (
        <Button
          size="small"
          data-key={keys.play}
          // Swiping is no way to play for those who cannot see the board.
          className={mode === 'swipe' ? 'sr-only focus:not-sr-only' : 'px-3!'}
          onClick={placement.confirmPending}
        >
          {own.play}
        </Button>
      )}
    </div>
  )
})
