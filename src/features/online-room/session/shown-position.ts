import { clamp } from '#core/clamp.ts'
import { BoardPosition } from '#core/go/board-position.ts'
import { type Move, pointNumber } from '#core/go/stone.ts'
import type { GameMove, GameSession } from './game-session.ts'

export type MatchMoveNumberMode = 'all' | 'lastNumber' | 'lastRed'

type Played = Pick<GameMove, 'color' | 'point'>

const sameMove = (a: Played, b: Played) =>
  a.color === b.color && a.point?.column === b.point?.column && a.point?.row === b.point?.row

/** The positions that a game went through, each replayed when first looked at. */
export class PositionHistory {
  private board: BoardPosition | undefined
  private start: readonly Move[] = []
  private readonly played: Played[] = []
  private readonly positions: (readonly Move[])[] = []

  /** The stones after so many moves; never changes a list it has given. */
  stonesAfter(count: number, session: GameSession): readonly Move[] {
    const { moves } = session
    const board = this.continues(session) && this.board ? this.board : this.begin(session)
    const wanted = clamp(count, 0, moves.length)
    while (this.played.length < wanted) {
      const { color, point } = moves[this.played.length]!
      if (point) board.tryPlayStone(point.column, point.row, color)
      this.played.push({ color, point })
      this.positions.push(board.listPlacedStones())
    }
    return this.positions[wanted]!
  }

  private continues({ boardSize, moves, initialStones }: GameSession): boolean {
    return (
      this.board?.size === boardSize &&
      this.start.length === initialStones.length &&
      this.played.length <= moves.length &&
      this.played.every((move, index) => sameMove(move, moves[index]!))
    )
  }

  private begin({ boardSize, rules, initialStones }: GameSession): BoardPosition {
    this.start = initialStones
    this.board = new BoardPosition(boardSize, { stones: initialStones, ...(rules && { rules }) })
    this.played.length = 0
    this.positions.splice(0, this.positions.length, this.board.listPlacedStones())
    return this.board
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
