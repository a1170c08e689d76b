import { BoardPosition, type PositionOptions } from './board-position.ts'
import type { GameRecord, RecordMove } from './game-record.ts'
import { type BoardPoint, isSamePlace, type Move, opponentOf, type StoneColor, samePoint } from './stone.ts'

export interface PlayedMove extends RecordMove {
  readonly captured: readonly BoardPoint[]
}

/** Where the rules allow it, a stone may take itself away, with its own group. */
export const tookItself = ({ point, captured }: Pick<PlayedMove, 'point' | 'captured'>): boolean =>
  point !== undefined && captured.some((stone) => samePoint(stone, point))

/** How many of a side's stones were captured. */
export const stonesLost = (moves: readonly PlayedMove[], color: StoneColor): number =>
  moves.reduce((sum, move) => ((move.color === color) === tookItself(move) ? sum + move.captured.length : sum), 0)

/**
 * A position of a game and how it came about. It remembers what was played from it, so that a game with all its
 * variations is its first position, and where somebody stands in it is one of the others. None is ever changed.
 */
export class GamePosition {
  private readonly next: GamePosition[] = []
  private listed: readonly Move[] | undefined
  private played: readonly PlayedMove[] | undefined

  constructor(
    readonly board: BoardPosition,
    readonly toPlay: StoneColor,
    readonly move?: PlayedMove,
    readonly before?: GamePosition,
  ) {}

  /** After a stone or a pass; undefined when the rules refuse it. The same move leads to the same position. */
  after({ color = this.toPlay, point }: Partial<RecordMove>): GamePosition | undefined {
    const known = this.next.find(({ move }) => move!.color === color && isSamePlace(move!.point, point))
    if (known) return known
    const board = BoardPosition.copyBoardFrom(this.board)
    const captured = point ? board.placeStoneCaptures(point.column, point.row, color) : []
    if (!captured) return undefined
    if (!point) board.recordPass(color)
    const position = new GamePosition(board, opponentOf(color), { color, point, captured }, this)
    this.next.push(position)
    return position
  }

  /** This position and those that the moves lead to, up to the first that the rules refuse. */
  along(moves: Iterable<Partial<RecordMove>>): readonly GamePosition[] {
    const positions: GamePosition[] = [this]
    for (const move of moves) {
      const position = positions.at(-1)!.after(move)
      if (!position) break
      positions.push(position)
    }
    return positions
  }

  /** The same list each time. */
  get stones(): readonly Move[] {
    this.listed ??= this.board.listPlacedStones()
    return this.listed
  }

  /** What was played on the way here; the same list each time. */
  get moves(): readonly PlayedMove[] {
    this.played ??= this.listMoves()
    return this.played
  }

  private listMoves(): readonly PlayedMove[] {
    const moves: PlayedMove[] = []
    for (let at: GamePosition | undefined = this; at?.move; at = at.before) moves.push(at.move)
    return moves.reverse()
  }
}

/** A whole game: its first position, and the one after each move. */
export function positionsOf({
  size,
  rules,
  koRule,
  suicideAllowed,
  firstStones,
  firstPlayer,
  moves,
}: GameRecord & Pick<PositionOptions, 'koRule' | 'suicideAllowed'>): readonly GamePosition[] {
  const board = new BoardPosition(size, { rules, koRule, suicideAllowed, stones: firstStones, toPlay: firstPlayer })
  return new GamePosition(board, firstPlayer).along(moves)
}

/** Which of the moves put each stone on the board that still stands, by "column,row". */
export function numbersOf(moves: readonly Omit<PlayedMove, 'color'>[]): ReadonlyMap<string, number> {
  const numbers = new Map<string, number>()
  for (const [index, { point, captured }] of moves.entries()) {
    for (const { column, row } of captured) numbers.delete(`${column},${row}`)
    if (point) numbers.set(`${point.column},${point.row}`, index + 1)
  }
  return numbers
}
