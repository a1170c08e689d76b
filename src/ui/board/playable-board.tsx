import { observer } from 'mobx-react-lite'
import { useState } from 'react'
import type { GoMoveRejectionReason } from '#core/go/board-position.ts'
import type { StoneColor } from '#core/go/stone.ts'
import type { PlainTextId } from '#core/l10n/table.ts'
import { snackBarsProvider } from '../kit/overlay/snack-bars.ts'
import { useService } from '../services.ts'
import { BoardView, type BoardViewProps } from './board-view.tsx'
import type { MovePlacement } from './move-placement.ts'
import type { BoardTouch } from './props.ts'
import { PlacementLoupe } from './touch/placement-loupe.tsx'

type PlacedHere =
  | 'preview'
  | 'confirmMode'
  | 'onPreviewPress'
  | 'awaitsTaps'
  | 'onPointSlideTo'
  | 'onTouch'
  | 'onSwipeStart'
  | 'onSwipeUpdate'
  | 'onSwipeEnd'
  | 'onSwipeCancel'

export interface PlayableBoardProps extends Omit<BoardViewProps, PlacedHere> {
  /** The colour of the stone that a tap places; null while nobody may play here. */
  readonly toPlay: StoneColor | null
  /** Why a stone can't be placed there; of ko and missing liberties the player is told. Absent: every free point is open. */
  readonly refusalAt?: (column: number, row: number) => GoMoveRejectionReason | undefined
  /** A tap that `refusalAt` has refused. */
  readonly onRefused?: (column: number, row: number) => void
  /** A tap plays at once. */
  readonly onPlay?: (column: number, row: number) => void
  /** In place of `onPlay`: a tap chooses a point, and the player's way of placing says what plays it. */
  readonly placement?: MovePlacement
  /** Shows what the finger hides, and lets it slide on to the point that is meant. */
  readonly loupe?: boolean
  /** What taps do while nobody may play, as marking dead stones. */
  readonly onPointTap?: (column: number, row: number) => void
}

/** What somebody has to know who wants to play there. */
const refusals: Readonly<Partial<Record<GoMoveRejectionReason, PlainTextId>>> = {
  ko: 'cantRetakeRightAwayThatsA',
  suicide: 'cantPlayThereNoLiberties',
}

/** A board to play on, in games, problems, lessons and reviews. It looks as `BoardView` does and takes all its props. */
export const PlayableBoard = observer(function PlayableBoard(props: PlayableBoardProps) {
  const { toPlay, refusalAt, onRefused, onPlay, placement, loupe, ...board } = props
  const snackBars = useService(snackBarsProvider)
  const [touch, setTouch] = useState<BoardTouch | null>(null)
  // A finger that is on the board when the turn ends is still heard when it leaves.
  const follow = touch ? setTouch : undefined
  if (!toPlay) return <BoardView {...board} onTouch={follow} awaitsTaps />

  const isFree = (column: number, row: number) =>
    !board.stones.some((stone) => stone.column === column && stone.row === row)
  const canTapPoint = (column: number, row: number) => {
    if (!refusalAt) return isFree(column, row)
    const refusal = refusalAt(column, row)
    const text = refusal && refusals[refusal]
    if (text) snackBars.show(text)
    if (refusal) onRefused?.(column, row)
    return !refusal
  }
  const allowed = { ...board, canTapPoint }
  if (!placement) return <BoardView {...allowed} onPointTap={onPlay} />

  const { mode, takesSwipes } = placement
  const magnifies = loupe && mode && mode !== 'confirm' && !takesSwipes
  return (
    <BoardView
      {...allowed}
      onPointTap={placement.tap}
      onPreviewPress={placement.confirmPending}
      preview={placement.pending && { ...placement.pending, color: toPlay }}
      confirmMode={mode === 'confirm'}
      {...(takesSwipes && {
        onSwipeStart: placement.swipeStart,
        onSwipeUpdate: placement.swipeUpdate,
        onSwipeEnd: placement.swipeEnd,
        onSwipeCancel: placement.swipeCancel,
      })}
      onTouch={magnifies ? setTouch : follow}
      onPointSlideTo={magnifies ? placement.slideTo : undefined}
      overlay={
        <>
          {board.overlay}
          {magnifies && touch?.point && (
            <PlacementLoupe
              touch={touch.position}
              point={touch.point}
              boardSize={board.boardSize}
              stones={board.stones}
              color={toPlay}
            />
          )}
        </>
      }
    />
  )
})
