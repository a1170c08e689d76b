import { makeAutoObservable } from 'mobx'
import type { Line } from '#core/engine/analysis.ts'
import { bestPointOf } from '#core/engine/judged-move.ts'
import { type BoardPoint, isSamePlace } from '#core/go/stone.ts'
import type { ReviewKeyMove } from '../analysis.ts'

/**
 * A second try at a move of the game: the player looks for a better one alone. Who doesn't find it chooses between two,
 * and sees how it would have gone on.
 */
export class SecondTry {
  mode: 'free' | 'choice' | 'demo' = 'free'
  /** The better line that was found. */
  found: Line | undefined
  /** The last move was none of the recommended ones, or the very move of the game. */
  isMissed = false
  isRepeated = false
  /** The recommended move is A. */
  recommendedFirst = true
  choseRecommended = false

  constructor(
    readonly keyMove: ReviewKeyMove,
    private readonly random: () => number = Math.random,
  ) {
    makeAutoObservable<this, 'random'>(this, { keyMove: false, random: false }, { autoBind: true, deep: false })
  }

  /** How the game would have gone on, once that may be seen. */
  get line(): Line['points'] {
    return this.mode === 'demo' ? (this.keyMove.candidates[0]?.points ?? []) : (this.found?.points ?? [])
  }

  /** What came of a move; nothing once the better one is known. */
  answer(point: BoardPoint | undefined): 'found' | 'repeated' | 'missed' | undefined {
    if (this.mode !== 'free' || this.found) return undefined
    const { keyMove } = this
    this.found = keyMove.candidates.find((line) => isSamePlace(line.points[0], point))
    this.isRepeated = !this.found && isSamePlace(keyMove.point, point)
    this.isMissed = !this.found
    if (this.found) return 'found'
    // Two stones can be told apart on the board, a pass can't.
    if (bestPointOf(keyMove) && keyMove.point) {
      this.mode = 'choice'
      this.recommendedFirst = this.random() < 0.5
    }
    return this.isRepeated ? 'repeated' : 'missed'
  }

  choose(isA: boolean): void {
    if (this.mode !== 'choice') return
    this.choseRecommended = isA === this.recommendedFirst
    this.mode = 'demo'
  }

  /** As if nothing had been tried; what was found or shown stays known. */
  again(): void {
    if (this.mode !== 'free') return
    this.found = undefined
    this.isMissed = false
    this.isRepeated = false
  }
}
