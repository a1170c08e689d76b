import './room.css'
import { observer } from 'mobx-react-lite'
import { type CSSProperties, type ReactNode, useMemo, useRef } from 'react'
import type { BoardPoint } from '#core/go/stone.ts'
import { type MatchBoardLayout, onlineGamePreferencesProvider } from '#features/settings/online-game-preferences.ts'
import { useBoardAppearance } from '#ui/board/appearance.ts'
import type { BoardMark } from '#ui/board/painting/mark.ts'
import { PlayableBoard } from '#ui/board/playable-board.tsx'
import { useBox } from '#ui/board/shape/use-box.ts'
import { clockPressure } from '#ui/kit/game/clock.tsx'
import { useRest } from '#ui/kit/taps.ts'
import { useScreenLayout } from '#ui/layout.ts'
import { useService } from '#ui/services.ts'
import { useTick } from '#ui/tick.ts'
import type { RoomController } from '../controller/room.ts'
import { shownTime } from '../session/clock.ts'
import { moveEffects } from './move-effects.ts'

const noStones: readonly BoardPoint[] = []

interface RoomBoardProps {
  room: RoomController
  boardSize: number | undefined
  /** One line above the board, higher only in large text. */
  status: ReactNode
  /** Over the board's upper edge. */
  overlay: ReactNode
}

/** The board of a game: to play on, to mark dead stones on, to look back on. */
export const RoomBoard = observer(function RoomBoard({ room, boardSize, status, overlay }: RoomBoardProps) {
  const { boardLayout, moveOffsetLoupe } = useService(onlineGamePreferencesProvider)
  const { session, lastStone, moveNumberMode, unsentStone, reviewCursor, myColor } = room
  const { showCoordinates, board3d } = useBoardAppearance()
  const { isTablet } = useScreenLayout()
  const size = session?.boardSize ?? boardSize
  // Tilted, the far lines of a large board lie too close together for a finger on a phone.
  const isTilted = size !== undefined && board3d && (isTablet || size <= 13)
  // Looking back nothing has just happened.
  const effects =
    session && reviewCursor === undefined
      ? moveEffects('online', session.moves, ({ color }) => myColor !== undefined && color !== myColor)
      : []
  // Nor are stones dead that are still to be played.
  const deadStones = reviewCursor === undefined ? room.deadStones : noStones
  const marks = useMemo(() => deadStones.map((point): BoardMark => ({ ...point, type: 'cross' })), [deadStones])
  if (!size) {
    return (
      <RoomBoardFrame room={room} layout={boardLayout} status={status} isTilted={false}>
        <div className="aspect-square" />
      </RoomBoardFrame>
    )
  }
  return (
    <RoomBoardFrame room={room} layout={boardLayout} status={status} isTilted={isTilted}>
      <PlayableBoard
        dataKey="online.game_board"
        boardSize={size}
        stones={room.shownStones}
        marks={marks}
        dimmedPoints={unsentStone ? [unsentStone] : deadStones}
        territory={room.territory}
        lastMove={moveNumberMode === 'lastRed' ? (lastStone ?? null) : null}
        {...(moveNumberMode !== 'lastRed' && { moveNumbers: room.moveNumbers })}
        layers={effects}
        layersKey={effects[0]?.id ?? ''}
        // The big stones of a small board need a wide rim, or those on the first line are cut.
        paddingFraction={showCoordinates || size < 13 ? 0.065 : 0.035}
        perspective={isTilted}
        placementAnimation={room.reviewCursor === undefined ? 'drop' : 'none'}
        removalAnimation={room.reviewCursor === undefined ? 'burst' : 'none'}
        toPlay={room.canPlaceNow ? (room.myColor ?? null) : null}
        refusalAt={room.refusalAt}
        placement={room.placement}
        loupe={moveOffsetLoupe}
        overlay={overlay}
        {...(room.canMarkDeadStones && { onPointTap: room.toggleDeadStone })}
      />
    </RoomBoardFrame>
  )
})

const RoomBoardFrame = observer(function RoomBoardFrame({
  room,
  layout,
  status,
  isTilted,
  children,
}: {
  room: RoomController
  layout: MatchBoardLayout
  status: ReactNode
  isTilted: boolean
  children: ReactNode
}) {
  const { isSideways } = useScreenLayout()
  const { session, myColor, isMyTurn } = room
  useTick(isMyTurn ? 500 : undefined)
  const left = isMyTurn && session && myColor ? shownTime(session, myColor)?.ms : undefined
  const frame = layout === 'auto' && isSideways ? 'framed' : layout
  const line = useRef<HTMLDivElement>(null)
  const { height: lineHeight } = useBox(line)
  const rest = useRest()
  // On most phones the board makes room for what the opponent asks: a tap on its way would choose another point.
  const isMoving = room.negotiation.shownRequest?.canRespond === true
  return (
    <div
      ref={isMoving ? rest : undefined}
      className="room-board"
      data-layout={frame}
      style={{ '--status': `${lineHeight}px` } as CSSProperties}
    >
      <div ref={line} className="max-w-full flex-none">
        {status}
      </div>
      <div className="room-board-frame" data-pressure={clockPressure(left)} data-tilted={isTilted || undefined}>
        {children}
      </div>
    </div>
  )
})
