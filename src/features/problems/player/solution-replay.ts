import { makeAutoObservable } from 'mobx'
import { clamp } from '#core/clamp.ts'
import type { BoardPosition } from '#core/go/board-position.ts'
import { type Move, opponentOf, type StoneColor } from '#core/go/stone.ts'
import { buildProblemPosition, type Problem } from '#core/problems/problem.ts'
import { followMove, pickHintMove } from '#core/problems/solution.ts'
import { positionAfter } from './solving-board.ts'

const mostFrames = 256

export interface SolutionFrame {
  readonly position: BoardPosition
  /** The move that led here; the start has none. */
  readonly move?: Move
}

/** The authors' own line, from the start position to its end. */
function solutionFrames(problem: Problem): readonly SolutionFrame[] {
  const player = problem.playerToMove
  let position = buildProblemPosition(problem)
  const frames: SolutionFrame[] = [{ position }]
  for (let node = problem.solutionTree; node; ) {
    const best = pickHintMove(node, player)
    const step = best && followMove(node, best.move!, player)
    if (!step) break
    for (const { move, color } of [step.chosen, ...step.replies]) {
      const played = { ...move!, color: color ?? opponentOf(player) }
      const after = frames.length < mostFrames ? positionAfter(position, played) : undefined
      if (!after) return frames
      position = after.position
      frames.push({ position, move: played })
    }
    node = step.outcome === 'continuePlay' ? step.reached : undefined
  }
  return frames
}

/** The solution, gone through step by step. */
export class SolutionReplay {
  readonly frames: readonly SolutionFrame[]
  step = 0

  constructor(private readonly problem: Problem) {
    this.frames = solutionFrames(problem)
    makeAutoObservable(this, { frames: false }, { autoBind: true, deep: false })
  }

  get last(): number {
    return this.frames.length - 1
  }

  get frame(): SolutionFrame {
    return this.frames[this.step]!
  }

  get stones(): readonly Move[] {
    return this.frame.position.listPlacedStones()
  }

  /** The moves up to the frame that is shown. */
  get line(): readonly Move[] {
    return this.frames.slice(1, this.step + 1).map(({ move }) => move!)
  }

  /** Whose turn it is in the frame that is shown. */
  get toPlay(): StoneColor {
    const { move } = this.frame
    return move ? opponentOf(move.color) : this.problem.playerToMove
  }

  goTo(step: number): void {
    this.step = clamp(step, 0, this.last)
  }
}
