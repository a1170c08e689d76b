import { formatPointLabel } from '#core/go/notation.ts'
import type { BoardPoint } from '#core/go/stone.ts'
import { Button } from '../kit/button.tsx'
import { useTexts } from '../texts.ts'
import type { MovePlacementMode, SwipeOutcome } from './placement-gesture.ts'

interface PlacementConfirmationBarProps {
  readonly point: BoardPoint
  readonly boardSize: number
  readonly mode: MovePlacementMode
  readonly outcome: SwipeOutcome
  readonly dragging: boolean
  readonly onPlay: () => void
  readonly onCancel: () => void
}

/** Says which point is chosen and what plays it. It takes the place of a game's actions meanwhile. */
export function PlacementConfirmationBar(props: PlacementConfirmationBarProps) {
  const { point, boardSize, mode, outcome, dragging, onPlay, onCancel } = props
  const texts = useTexts()
  const swipeHints: Record<SwipeOutcome, string> = {
    confirm: texts.releaseToPlay,
    cancel: texts.releaseToCancel,
    none: dragging ? texts.keepSwiping : texts.swipeDownToPlayUpTo,
  }
  const hints: Record<MovePlacementMode, string> = {
    confirm: texts.selectAPointThenUseThe,
    swipe: swipeHints[outcome],
    doubleTap: texts.tapTheSamePointAgainToPlay,
  }
  return (
    <div className="flex w-full items-center gap-2">
      <strong className="font-semibold tabular-nums">{formatPointLabel(boardSize, point.column, point.row)}</strong>
      <span role="status" className="line-clamp-2 min-w-0 flex-1 text-muted text-sm">
        {hints[mode]}
      </span>
      <Button kind="secondary" size="small" data-key="match.confirm_bar.cancel" onClick={onCancel}>
        {texts.cancel}
      </Button>
      {mode !== 'doubleTap' && (
        <Button
          size="small"
          data-key="match.confirm_bar.play"
          // Swiping is no way to play for those who cannot see the board.
          className={mode === 'swipe' ? 'sr-only focus:not-sr-only' : undefined}
          onClick={onPlay}
        >
          {texts.play}
        </Button>
      )}
    </div>
  )
}
