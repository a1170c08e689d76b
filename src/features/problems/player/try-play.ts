import { makeAutoObservable } from 'mobx'
import type { BoardPosition } from '#core/go/board-position.ts'
import { GamePosition } from '#core/go/game-position.ts'
import type { BoardPoint, Move, StoneColor } from '#core/go/stone.ts'

const mostMoves = 128

/** Moves tried freely from a position, black and white in turn. */
export class TryPlay {
  private at: GamePosition
  private readonly base: GamePosition

  constructor(
    board: BoardPosition,
    firstColor: StoneColor,
    /** What led to the base. */
    private readonly before: readonly Move[] = [],
  ) {
    this.base = new GamePosition(board, firstColor)
    this.at = this.base
    makeAutoObservable<this, 'base'>(this, { base: false }, { autoBind: true, deep: false })
  }

  get stones(): readonly Move[] {
    return this.at.stones
  }

  get toPlay(): StoneColor {
    return this.at.toPlay
  }

  get moves(): readonly Move[] {
    return this.at.moves.map(({ color, point }) => ({ ...point!, color }))
  }

  /** Every move from the problem's start on. */
  get line(): readonly Move[] {
    return [...this.before, ...this.moves]
  }

  get isFull(): boolean {
    return this.moves.length >= mostMoves
  }

  /** Answers how many stones the move took, or undefined when it cannot be played. */
  play({ column, row }: BoardPoint, color = this.toPlay): number | undefined {
    const next = this.isFull ? undefined : this.at.after({ color, point: { column, row } })
    if (next) this.at = next
    return next?.move?.captured.length
  }

  undo(): void {
    this.at = this.at.before ?? this.at
  }

  reset(): void {
    this.at = this.base
  }
}
