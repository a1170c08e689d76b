import { makeAutoObservable } from 'mobx'
import { clamp } from '#core/clamp.ts'
import type { GamePosition } from '#core/go/game-position.ts'

/** A line that is known, gone through step by step. */
export class SolutionReplay {
  step = 0

  constructor(private readonly positions: readonly GamePosition[]) {
    makeAutoObservable<this, 'positions'>(this, { positions: false }, { autoBind: true, deep: false })
  }

  get last(): number {
    return this.positions.length - 1
  }

  get at(): GamePosition {
    return this.positions[this.step]!
  }

  goTo(step: number): void {
    this.step = clamp(step, 0, this.last)
  }
}
