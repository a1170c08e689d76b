import { BoardPosition } from '#core/go/board-position.ts'
import { GamePosition } from '#core/go/game-position.ts'
import { type Move, pointNumber } from '#core/go/stone.ts'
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

/** Which move put each stone on the board, by "column,row". */
export function moveNumbers(
  moves: readonly GameMove[],
  boardSize: number,
  mode: MatchMoveNumberMode,
): ReadonlyMap<string, number> {
  const numbers = new Map<number, readonly [key: string, number: number]>()
  if (mode !== 'lastRed') {
    moves.forEach(({ point, captured }, index) => {
      for (const taken of captured) numbers.delete(pointNumber(taken, boardSize))
      if (point) numbers.set(pointNumber(point, boardSize), [`${point.column},${point.row}`, index + 1])
    })
  }
  const all = [...numbers.values()]
  return new Map(mode === 'lastNumber' ? all.sort((a, b) => a[1] - b[1]).slice(-1) : all)
}
