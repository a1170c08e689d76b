import { BoardPosition } from '#core/go/board-position.ts'
import { GamePosition, numbersOf } from '#core/go/game-position.ts'
import type { Move } from '#core/go/stone.ts'
import type { GameMove, GameSession } from './game-session.ts'

export type MatchMoveNumberMode = 'all' | 'lastNumber' | 'lastRed'

/** The positions that a game went through, each played when first looked at. */
export class PositionCache {
  private start: GamePosition | undefined
  private handicap = 0

  /** The stones after so many moves; never changes a list it has given. */
  stonesAfter(count: number, { boardSize, rules, initialStones, moves }: GameSession): readonly Move[] {
    if (this.start?.board.size !== boardSize || this.handicap !== initialStones.length) {
      this.handicap = initialStones.length
      const board = new BoardPosition(boardSize, { stones: initialStones, ...(rules && { rules }) })
      this.start = new GamePosition(board, 'black')
    }
    return this.start.along(moves.slice(0, count)).at(-1)!.stones
  }
}

/** The numbers that a player wants to see, by "column,row". */
export function moveNumbers(moves: readonly GameMove[], mode: MatchMoveNumberMode): ReadonlyMap<string, number> {
  if (mode === 'lastRed') return new Map()
  const all = numbersOf(moves)
  return mode === 'all' ? all : new Map([...all].slice(-1))
}
