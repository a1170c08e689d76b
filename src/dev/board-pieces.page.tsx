import { observer } from 'mobx-react-lite'
import { useState } from 'react'
import type { Move } from '#core/go/stone.ts'
import { hapticsProvider } from '#core/platform/haptics.ts'
import { EmptyBoard } from '#features/problems/board/problem-preview.tsx'
import { BoardAppearanceScope, defaultBoardAppearance } from '#ui/board/appearance.ts'
import { BoardAppearancePanel } from '#ui/board/board-appearance-panel.tsx'
import { EvaluationBar } from '#ui/board/evaluation-bar.tsx'
import { MiniBoard } from '#ui/board/mini-board.tsx'
import { MovePlacement, type MovePlacementMode } from '#ui/board/move-placement.ts'
import { PlacementConfirmationBar } from '#ui/board/placement-confirmation-bar.tsx'
import { PlayableBoard } from '#ui/board/playable-board.tsx'
import { Button } from '#ui/kit/button.tsx'
import { useService } from '#ui/services.ts'
import { Stage } from './stage.tsx'

/** What games put around a board: a loupe, the bar of a chosen move, the settings, and the small boards of lists. */
export default function BoardPiecesPage() {
  return (
    <Stage>
      <Pieces />
    </Stage>
  )
}

const size = Number(new URLSearchParams(location.search).get('size') ?? 13)

const thumbnail = `..b.w....
.bbw.....
..w...b..
.........
....b....
..w...w..
.........
...b.b...
.........`.replaceAll('\n', '')

const Pieces = observer(function Pieces() {
  const haptics = useService(hapticsProvider)
  const [appearance, setAppearance] = useState(defaultBoardAppearance)
  const [stones, setStones] = useState<readonly Move[]>([{ column: 3, row: 3, color: 'white' }])
  const [layout, setLayout] = useState<'auto' | 'compact' | 'max'>('auto')
  const [numbers, setNumbers] = useState<'lastRed' | 'all' | 'lastNumber'>('lastRed')
  const [loupe, setLoupe] = useState(true)
  const [mode, setMode] = useState<MovePlacementMode>('swipe')
  const [placement] = useState(
    () =>
      new MovePlacement(
        (column, row) =>
          setStones((before) => [...before, { column, row, color: before.length % 2 ? 'black' : 'white' }]),
        haptics,
        mode,
      ),
  )

  return (
    <BoardAppearanceScope value={appearance}>
      <main className="mx-auto flex max-w-lg flex-col gap-3 p-2">
        <PlayableBoard
          dataKey="dev.board"
          boardSize={size}
          stones={stones}
          lastMove={stones.at(-1)}
          toPlay={stones.length % 2 ? 'black' : 'white'}
          placement={placement}
          loupe={loupe}
        />
        <PlacementConfirmationBar placement={placement} boardSize={size}>
          <Button kind="secondary" size="small" onClick={() => setStones((before) => before.slice(0, -1))}>
            Undo
          </Button>
        </PlacementConfirmationBar>
        <div className="flex h-24 gap-3">
          <span className="w-24">
            <EmptyBoard />
          </span>
          <MiniBoard boardSize={9} cells={thumbnail} className="h-full" />
          <MiniBoard boardSize={19} cells={'.b.w....w.'.repeat(37)} className="h-full" />
          <EvaluationBar ratio={0.3} upperColor="#f8f4ea" lowerColor="#1e1e23" className="w-1.5 rounded-full" />
          <EvaluationBar ratio={0.6} upperColor="#f8f4ea" lowerColor="#1e1e23" gloss className="w-6 rounded-md" />
        </div>
        <BoardAppearancePanel
          layout={layout}
          onLayoutChange={setLayout}
          moveNumberMode={numbers}
          onMoveNumberModeChange={setNumbers}
          placementMode={mode}
          onPlacementModeChange={(next) => {
            setMode(next)
            placement.setMode(next)
          }}
          offsetLoupe={loupe}
          onOffsetLoupeChange={setLoupe}
          onAppearanceChange={(change) => setAppearance({ ...appearance, ...change })}
          shop={{
            ownedItems: new Set(['board.theme.inkJade', 'stone.style.jade']),
            prices: new Map([['board.theme.galaxy', 600]]),
            buy: async () => true,
          }}
        />
      </main>
    </BoardAppearanceScope>
  )
})
