import { action, observable } from 'mobx'
import type { AuthoritativeGameState } from '#core/engine/estimate/game-state.ts'
import { digestAt, readAndReplaySgf } from '#core/go/game-replay.ts'
import { PositionEstimatePage } from '#features/estimate/position-estimate-page.tsx'
import { Button } from '#ui/kit/button.tsx'
import { Stage } from './stage.tsx'

const records = import.meta.glob<string>('../core/go/fixtures/records/*.sgf', {
  query: '?raw',
  import: 'default',
  eager: true,
})

const asked = new URLSearchParams(location.search)

const game = readAndReplaySgf(records[`../core/go/fixtures/records/game-${asked.get('game') ?? '001'}.sgf`]!)

function stateAfter(moveNumber: number): AuthoritativeGameState {
  const { moves } = game.positions[moveNumber]!
  return { ...game.record, moves, positionHash: digestAt(game, moveNumber), revision: 'development' }
}

const reached = observable.box(Number(asked.get('move') ?? '120'))
const currentState = () => stateAfter(reached.get())
const playOn = action(() => reached.set(reached.get() + 1))

/** The engine at work on a real game: "?engine&game=007&move=150", with "&live" one that can go on meanwhile. */
export default function EnginePage() {
  return (
    <Stage>
      <PositionEstimatePage state={currentState()} currentState={currentState} />
      {asked.has('live') && (
        <div className="absolute right-4 bottom-4">
          <Button size="small" onClick={playOn}>
            Play on
          </Button>
        </div>
      )}
    </Stage>
  )
}
