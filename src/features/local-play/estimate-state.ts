import type { AuthoritativeGameState } from '#core/engine/estimate/game-state.ts'
import type { LocalGame } from '#core/go/local-game.ts'
import { teachingPositionKey } from './teaching/teaching-record.ts'

/** A game on this device, as the estimate of its position wants it. */
export function localEstimateState(gameId: string, game: LocalGame): AuthoritativeGameState {
  const { settings, handicapStones, firstPlayer, moves, toPlay, isFinished } = game
  return {
    gameId,
    sourceKind: 'localAi',
    revision: 'local-position-estimate-v1',
    moveNo: moves.length,
    positionHash: teachingPositionKey(settings, moves),
    boardSize: settings.size,
    rules: settings.rules,
    komi: settings.komi,
    handicap: settings.handicap,
    initialStones: handicapStones.map((point) => ({ ...point, color: 'black' })),
    firstPlayer,
    moves,
    capturedBlack: game.stonesLostBy('black'),
    capturedWhite: game.stonesLostBy('white'),
    toPlay,
    finished: isFinished,
  }
}
