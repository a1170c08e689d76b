import './placement-confirmation-bar.css'
import { observer } from 'mobx-react-lite'
import { type ReactNode, useState } from 'react'
import { formatPointLabel } from '#core/go/notation.ts'
import { Button } from '../kit/button.tsx'
import { useOwnTexts, useTexts } from '../texts.ts'
import type { MovePlacement, MovePlacementMode } from './move-placement.ts'
import { boardTexts } from './texts.ts'
import type { SwipeOutcome } from './touch/placement-gesture.ts'

interface PlacementConfirmationBarProps {
  readonly placement: MovePlacement
  readonly boardSize: number
  /** Nothing can be played now: the actions are there, whatever is chosen. */
  readonly isResting?: boolean
  /** What tests find its buttons by. */
  readonly keys?: { readonly cancel: string; readonly play: string }
  /** The game's actions: while a point is chosen they give their place to it. */
  readonly children?: ReactNode
}

const gameKeys = { cancel: 'match.confirm_bar.cancel', play: 'match.confirm_bar.play' }

/** Says which point is chosen and what plays it. It comes and goes while the board keeps its place. */
export const PlacementConfirmationBar = observer(function PlacementConfirmationBar(
  props: PlacementConfirmationBarProps,
) {
  const { placement, boardSize, isResting = false, keys = gameKeys, children } = props
  const { outcome, dragging } = placement
  const pending = isResting ? null : placement.pending
  const chosen = pending && formatPointLabel(boardSize, pending.column, pending.row)
  // What has just been played or given up is still read while it fades, also when the next board has no such point.
  const [point, setPoint] = useState(chosen)
  if (chosen && chosen !== point) setPoint(chosen)
  const mode = placement.mode ?? 'confirm'
  const texts = useTexts()
  const own = useOwnTexts(boardTexts)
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
    <div className="placement-bars">
      <div inert={pending !== null}>{children}</div>
      {point && (
        <div inert={pending === null} className="flex-row gap-2 px-2">
          <strong className="font-semibold tabular-nums">{point}</strong>
          <span role="status" className="line-clamp-2 min-w-0 flex-1 text-muted text-xs in-[aside]:line-clamp-3">
            {hints[mode]}
          </span>
          <Button
            kind="secondary"
            size="small"
            className="px-3!"
            data-key={keys.cancel}
            onClick={placement.cancelPending}
          >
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
      )}
    </div>
  )
})
