import { makeAutoObservable } from 'mobx'
import { pause } from '#core/alarm.ts'
import { BoardPosition } from '#core/go/board-position.ts'
import { type BoardPoint, type Move, opponentOf, type StoneColor } from '#core/go/stone.ts'
import { playOut } from '#core/problems/play-out.ts'
import { buildProblemPosition, type Problem } from '#core/problems/problem.ts'
import { followMove, type SolutionNode, type SolutionStep } from '#core/problems/solution.ts'

/** The board at one moment, to come back to. */
type Moment = Pick<SolvingBoard, 'position' | 'lastMove' | 'node' | 'refuted' | 'answerPath' | 'moves' | 'taken'>

/** A chase that is decided runs to its end so fast: each stone takes this long, but all together no more than that. */
const chaseStep = 200
const chaseTime = 900

/** The position after a move, and how many stones it took; undefined when the rules forbid it. */
export function positionAfter(position: BoardPosition, { column, row, color }: Move) {
  const next = BoardPosition.copyBoardFrom(position)
  const captured = next.placeStoneCaptures(column, row, color)
  return captured && { position: next, captured: captured.length }
}

/**
 * A problem on the board from its first move on, and how far the solution has been followed. Who begins anew makes a new
 * one; work that waited can tell by it that it is late.
 */
export class SolvingBoard {
  position: BoardPosition
  lastMove: Move | undefined
  /** Where the solution goes on from. */
  node: SolutionNode | undefined
  /** The player has left the right way, and nothing that follows solves the problem. */
  refuted = false
  /** The player's own moves: what the server judges. */
  answerPath: readonly BoardPoint[] = []
  /** Every stone that was played, of both sides. */
  moves: readonly Move[] = []
  /** How many stones have left the board. */
  taken = 0
  private hasJustTaken = false
  readonly player: StoneColor

  constructor(private readonly problem: Problem) {
    this.position = buildProblemPosition(problem)
    this.node = problem.solutionTree
    this.player = problem.playerToMove
    this.lastMove = problem.lastMove && { ...problem.lastMove, color: opponentOf(this.player) }
    makeAutoObservable<this, 'problem'>(this, { player: false, problem: false }, { autoBind: true, deep: false })
  }

  get stones(): readonly Move[] {
    return this.position.listPlacedStones()
  }

  get moment(): Moment {
    const { position, lastMove, node, refuted, answerPath, moves, taken } = this
    return { position, lastMove, node, refuted, answerPath, moves, taken }
  }

  backTo(moment: Moment): void {
    Object.assign(this, moment)
  }

  /** Puts a stone on the board; answers how many it took, or undefined when the rules forbid it. */
  place(move: Move): number | undefined {
    const after = positionAfter(this.position, move)
    if (!after) return undefined
    this.position = after.position
    this.lastMove = move
    this.moves = [...this.moves, move]
    this.taken += after.captured
    this.hasJustTaken = after.captured > 0
    return after.captured
  }

  /** Plays the player's stone; `step` is missing when the solution does not know the move. */
  answer(point: BoardPoint): { readonly captured: number; readonly step: SolutionStep | undefined } | undefined {
    const captured = this.place({ column: point.column, row: point.row, color: this.player })
    if (captured === undefined) return undefined
    this.answerPath = [...this.answerPath, { column: point.column, row: point.row }]
    const step = this.node && followMove(this.node, point, this.player, this.refuted)
    if (step) this.refuted = step.refuted
    return { captured, step }
  }

  /**
   * Plays the opponent's answers, each after its pause. Answers false when somebody began anew meanwhile, and throws a
   * `BrokenSolution` when the rules forbid one.
   */
  async reply(
    { replies, reached }: SolutionStep,
    milliseconds: number,
    isCurrent: () => boolean,
    placed: (captured: number) => void,
  ): Promise<boolean> {
    for (const { move, color } of replies) {
      await pause(milliseconds)
      if (!isCurrent()) return false
      const captured = this.place({ ...move!, color: color ?? opponentOf(this.player) })
      if (captured === undefined) throw new BrokenSolution()
      placed(captured)
    }
    this.node = reached
    return true
  }

  /** Stones that the player was to capture, and has caught, come off the board by themselves, so that nobody doubts it. */
  async playOut(isCurrent: () => boolean, placed: (captured: number) => void): Promise<void> {
    if (this.problem.problemType !== 'capture' || this.hasJustTaken) return
    // First the player shall see that it was right.
    await pause(chaseStep)
    const moves = playOut(this.position, this.player)
    for (const move of moves) {
      if (!isCurrent()) return
      placed(this.place(move) ?? 0)
      await pause(Math.min(chaseStep, chaseTime / moves.length))
    }
  }
}

/** A solution with a move that the rules forbid: not the player's fault. */
export class BrokenSolution extends Error {
  override name = 'BrokenSolution'
}
