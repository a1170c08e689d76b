import { Flag, Lightbulb, Undo2 } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { useState } from 'react'
import { BoardPosition } from '#core/go/board-position.ts'
import type { Move } from '#core/go/stone.ts'
import { hapticsProvider } from '#core/platform/haptics.ts'
import { BoardScreenLayout, SquarePlace } from '#ui/board/board-screen-layout.tsx'
import { MovePlacement } from '#ui/board/move-placement.ts'
import { PlacementConfirmationBar } from '#ui/board/placement-confirmation-bar.tsx'
import { PlayableBoard } from '#ui/board/playable-board.tsx'
import { AppBar } from '#ui/kit/app-bar.tsx'
import { IconButton } from '#ui/kit/button.tsx'
import { ActionBar } from '#ui/kit/card.tsx'
import { PlayerCard } from '#ui/kit/game/player-card.tsx'
import { PageBackground } from '#ui/kit/page.tsx'
import { useService } from '#ui/services.ts'
import { Stage } from './stage.tsx'

const size = 9

/** A whole page around a board, as games have it: two people at one device. */
export default function BoardScreenPage() {
  return (
    <Stage>
      <Game />
    </Stage>
  )
}

const Game = observer(function Game() {
  const haptics = useService(hapticsProvider)
  const [moves, setMoves] = useState<readonly Move[]>([])
  const position = new BoardPosition(size)
  for (const { column, row, color } of moves) position.tryPlayStone(column, row, color)
  const toPlay = moves.length % 2 ? 'white' : 'black'
  const [placement] = useState(
    () =>
      new MovePlacement(
        (column, row) =>
          setMoves((before) => [...before, { column, row, color: before.length % 2 ? 'white' : 'black' }]),
        haptics,
        'confirm',
      ),
  )
  return (
    <PageBackground className="h-full">
      <BoardScreenLayout
        bar={<AppBar title="A game" />}
        top={
          <div className="grid grid-cols-2 gap-3 px-3 py-2">
            <PlayerCard black name="Honoka" line="3 dan" isTurn={toPlay === 'black'} remainingMs={300_000} />
            <PlayerCard
              black={false}
              alignEnd
              name="Takeo"
              line="2 dan"
              isTurn={toPlay === 'white'}
              remainingMs={8000}
            />
          </div>
        }
        board={
          <SquarePlace>
            <PlayableBoard
              dataKey="dev.board"
              boardSize={size}
              stones={position.listPlacedStones()}
              lastMove={moves.at(-1) ?? null}
              toPlay={toPlay}
              placement={placement}
              placementAnimation="drop"
            />
          </SquarePlace>
        }
        bottom={
          <ActionBar docked>
            <PlacementConfirmationBar placement={placement} boardSize={size}>
              <div className="flex w-full justify-around">
                <IconButton label="Undo" disabled={!moves.length} onClick={() => setMoves(moves.slice(0, -1))}>
                  <Undo2 />
                </IconButton>
                <IconButton label="Hint">
                  <Lightbulb />
                </IconButton>
                <IconButton label="Resign">
                  <Flag />
                </IconButton>
              </div>
            </PlacementConfirmationBar>
          </ActionBar>
        }
      />
    </PageBackground>
  )
})
