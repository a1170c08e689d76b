import { useState } from 'react'
import { type AuthoritativeGameState, checkGameState } from '#core/engine/estimate/game-state.ts'
import { readAndReplaySgf, snapshotAt } from '#core/go/game-replay.ts'
import { PositionEstimatePage } from '#ui/kit/estimate/position-estimate-page.tsx'
import { Stage } from './stage.tsx'

const records = import.meta.glob<string>('../core/go/fixtures/records/*.sgf', {
  query: '?raw',
  import: 'default',
  eager: true,
})

const asked = new URLSearchParams(location.search)

function askedPosition(): AuthoritativeGameState {
  const game = readAndReplaySgf(records[`../core/go/fixtures/records/game-${asked.get('game') ?? '001'}.sgf`]!)
  const { record } = game
  const position = snapshotAt(game, Number(asked.get('move') ?? '120'))
  return checkGameState({
    ...record,
    gameId: record.sourceDigest,
    sourceKind: 'recordReview',
    moveNo: position.moveNumber,
    positionHash: position.digest,
    revision: 'development',
    boardSize: record.size,
    initialStones: record.setupStones,
    moves: record.moves.slice(0, position.moveNumber),
    capturedBlack: position.capturesByWhite,
    capturedWhite: position.capturesByBlack,
    toPlay: position.toPlay,
    finished: false,
  })
}

/** The engine at work on a real game: "?engine&game=007&move=150". */
export default function EnginePage() {
  const [state] = useState(askedPosition)
  return (
    <Stage>
      <PositionEstimatePage state={state} />
    </Stage>
  )
}
