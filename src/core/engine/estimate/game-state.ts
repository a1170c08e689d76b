import { type GamePosition, positionsOf } from '../../go/game-position.ts'
import type { GameRecord } from '../../go/game-record.ts'

/** A game up to the position that is to be estimated. */
export interface AuthoritativeGameState extends GameRecord {
  readonly positionHash: string
  /** Of the rule by which this game may be estimated. */
  readonly revision: string
}

/** Where the moves lead; throws when they can't be played. */
export function positionReached(game: GameRecord): GamePosition {
  const position = positionsOf(game)[game.moves.length]
  if (!position) throw new Error('Move history cannot be replayed')
  return position
}

/** Whether an estimate of the one holds for the other. */
export const sameEstimateIdentity = (a: AuthoritativeGameState, b: AuthoritativeGameState): boolean =>
  a.moves.length === b.moves.length && a.positionHash === b.positionHash && a.revision === b.revision
