import { makeAutoObservable } from 'mobx'
import { clamp } from '#core/clamp.ts'
import { GamePosition } from '#core/go/game-position.ts'
import type { RecordMove } from '#core/go/game-record.ts'
import { type Move, opponentOf } from '#core/go/stone.ts'
import { buildProblemPosition, type Problem } from '#core/problems/problem.ts'
import { followMove, pickHintMove } from '#core/problems/solution.ts'

const mostMoves = 255

/** The authors' own line. */
function* solutionMoves({ solutionTree, playerToMove: player }: Problem): Generator<RecordMove> {
  for (let node = solutionTree; node; ) {
    const best = pickHintMove(node, player)
    const step = best && followMove(node, best.move!, player)
    if (!step) return
    for (const { move, color } of [step.chosen, ...step.replies])
      yield { point: move, color: color ?? opponentOf(player) }
    node = step.outcome === 'continuePlay' ? step.reached : undefined
  }
}

/** The solution, gone through step by step. */
export class SolutionReplay {
  step = 0
  private readonly positions: readonly GamePosition[]

  constructor(problem: Problem) {
    const start = new GamePosition(buildProblemPosition(problem), problem.playerToMove)
    this.positions = start.along([...solutionMoves(problem)].slice(0, mostMoves))
    makeAutoObservable<this, 'positions'>(this, { positions: false }, { autoBind: true, deep: false })
  }

  get last(): number {
    return this.positions.length - 1
  }

  get at(): GamePosition {
    return this.positions[this.step]!
  }

  get stones(): readonly Move[] {
    return this.at.stones
  }

  /** The moves up to the position that is shown. */
  get line(): readonly Move[] {
    return this.at.moves.map(({ color, point }) => ({ ...point!, color }))
  }

  goTo(step: number): void {
    this.step = clamp(step, 0, this.last)
  }
}
