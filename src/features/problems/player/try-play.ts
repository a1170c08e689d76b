import { makeAutoObservable } from 'mobx'
import type { GamePosition, PlayedMove } from '#core/go/game-position.ts'
import type { BoardPoint, StoneColor } from '#core/go/stone.ts'

const mostMoves = 128

/** Moves tried freely from a position, black and white in turn. */
export class TryPlay {
  constructor(
    private readonly base: GamePosition,
    /** Some of them have been played already. */
    public at = base,
  ) {
    makeAutoObservable<this, 'base'>(this, { base: false }, { autoBind: true, deep: false })
  }

  get toPlay(): StoneColor {
    return this.at.toPlay
  }

  /** Those that were tried. */
  get moves(): readonly PlayedMove[] {
    return this.at.moves.slice(this.base.moves.length)
  }

  get isFull(): boolean {
    return this.moves.length >= mostMoves
  }

  /** Answers how many stones the move took, or undefined when it cannot be played. */
  play(point: BoardPoint): number | undefined {
    const next = this.isFull ? undefined : this.at.after({ point })
    if (next) this.at = next
    return next?.move?.captured.length
  }

  undo(): void {
    if (this.at !== this.base) this.at = this.at.before!
  }

  reset(): void {
    this.at = this.base
  }
}
