import { makeAutoObservable } from 'mobx'
import type { BoardPosition } from '#core/go/board-position.ts'
import { type BoardPoint, type Move, opponentOf, type StoneColor } from '#core/go/stone.ts'
import { positionAfter } from './solving-board.ts'

const mostMoves = 128

/** Moves tried freely from a position, black and white in turn. The position that they start from stays as it is. */
export class TryPlay {
  moves: readonly Move[] = []
  private positions: readonly BoardPosition[]

  constructor(
    readonly base: BoardPosition,
    readonly firstColor: StoneColor,
    /** What led to the base. */
    private readonly before: readonly Move[] = [],
  ) {
    this.positions = [base]
    makeAutoObservable(this, { base: false, firstColor: false }, { autoBind: true, deep: false })
  }

  get position(): BoardPosition {
    return this.positions.at(-1)!
  }

  get stones(): readonly Move[] {
    return this.position.listPlacedStones()
  }

  get toPlay(): StoneColor {
    const last = this.moves.at(-1)
    return last ? opponentOf(last.color) : this.firstColor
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
    const move = { column, row, color }
    const after = this.isFull ? undefined : positionAfter(this.position, move)
    if (!after) return undefined
    this.positions = [...this.positions, after.position]
    this.moves = [...this.moves, move]
    return after.captured
  }

  undo(): void {
    if (this.moves.length === 0) return
    this.positions = this.positions.slice(0, -1)
    this.moves = this.moves.slice(0, -1)
  }

  reset(): void {
    this.positions = [this.base]
    this.moves = []
  }
}
