import type { RecordMove } from '#core/go/game-record.ts'
import { type RuntimePosition, runtimePositionKey } from '#core/position-features/runtime-position.ts'
import { makeRuntimeSpeechContext, type RuntimeSpeechContext } from './speech-context.ts'

const move = (color: 'black' | 'white', column: number, row: number): RecordMove => ({ color, point: { column, row } })

/** White has just put a black stone on the edge in atari. */
export const testPosition: RuntimePosition = {
  size: 9,
  rules: 'japanese',
  komi: 6.5,
  firstStones: [],
  firstPlayer: 'black',
  moves: [move('black', 4, 1), move('white', 3, 1), move('black', 8, 8), move('white', 5, 1), move('black', 0, 8)],
  candidate: move('white', 4, 0),
}

/** A coach who plays white is asked about it. */
export const testContext = (
  changed: Partial<RuntimeSpeechContext> = {},
  position = testPosition,
): RuntimeSpeechContext =>
  makeRuntimeSpeechContext({
    accountKey: 'account',
    sessionKey: 'session',
    recordKey: 'record',
    recordRevision: 3,
    branchKey: 'main.0',
    moveNumber: position.moves.length,
    generation: 1,
    requestKey: 'request',
    positionKey: runtimePositionKey(position),
    scene: 'aiGame',
    event: 'aiMove',
    phase: 'playing',
    intent: 'explain',
    exposure: 'played',
    locale: 'en',
    coachId: 'atlas',
    perspective: 'black',
    ...changed,
  })
