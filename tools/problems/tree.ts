import { columnOf, EMPTY, rowOf } from '#engine/points.ts'
import { winsWith } from '#engine/solving/puzzle.ts'
import { type Fight, type Solver, TENUKI } from '#engine/solving/solver.ts'
import type { Answer } from '#server/problems/body.ts'

/** How many moves the player makes at most. A longer ladder is settled by then. */
const LONGEST = 5
/** Where more moves than these are right in a fight for life, the point has been made: after one reply, after two ... */
const MOST_ANSWERS = [4, 3, 2, 2]
const LIMIT = 50_000
const REFUTE_LIMIT = 5000

export const nameOf = (point: number): string => String.fromCharCode(97 + columnOf(point), 97 + rowOf(point))

export class TreeMaker {
  /** How much the solver had to look at, as a measure of how hard the problem is. */
  work = 0

  constructor(
    private readonly solver: Solver,
    private readonly fight: Fight,
    private readonly mover: number,
  ) {}

  /** The whole tree: right first moves with what follows, and wrong ones with what refutes them. */
  make(right: readonly number[], wrong: readonly number[]): Answer[] {
    this.solver.open(this.fight, 3 - this.mover)
    return [
      ...right.map((move, index) => this.follow(move, index === 0 ? '!' : '+', LONGEST)),
      ...wrong.map((move) => this.refute(move, right)).filter((answer) => answer !== undefined),
    ]
  }

  private follow(move: number, verdict: '!' | '+', left: number): Answer {
    const { field } = this.fight
    field.play(move, this.mover)
    const reply = left > 1 && !this.isOver() ? (this.hardestReply(move, left) ?? this.lastStep()) : undefined
    let answer: Answer = [nameOf(move), verdict]
    if (reply) {
      field.play(reply.move, 3 - this.mover)
      const [best, ...others] = reply.answers
      answer = [
        nameOf(move),
        verdict,
        nameOf(reply.move),
        [this.follow(best!, '!', left - 1), ...others.map((other): Answer => [nameOf(other), '+'])],
      ]
      field.undo()
    }
    field.undo()
    return answer
  }

  private isOver(): boolean {
    const { field, target, attacker } = this.fight
    return !target.some((stone) => field.cells[stone] === 3 - attacker)
  }

  /**
   * The answer of the opponent that leaves the player the fewest ways to win, if there is one that needs an answer. A stone
   * that the player offers is taken, for everybody wants to see what comes of that.
   */
  private hardestReply(played: number, left: number): { move: number; answers: number[] } | undefined {
    const { fight, mover } = this
    const { field } = fight
    const enemy = 3 - mover
    const widest = fight.chase ? 4 : MOST_ANSWERS[LONGEST - left]!
    const offered = field.countLiberties(played, 2) === 1 ? field.liberties[0]! : 0
    let best: { move: number; answers: number[] } | undefined
    let most = 0
    for (const move of this.listThreats(enemy)) {
      if (field.cells[move] !== EMPTY || (move === field.ko && field.ko !== 0) || !field.play(move, enemy)) continue
      if (!this.isOver() && this.wins(TENUKI) === false) {
        const answers = this.rightMoves()
        const worth = (move === offered ? 10_000 : 0) + 1000 * (10 - answers.length) + Math.min(this.lastWork, 999)
        if (answers.length > 0 && answers.length <= widest && worth > most) {
          most = worth
          best = { move, answers }
        }
      }
      field.undo()
    }
    return best
  }

  /**
   * A chased chain in atari takes its last step although it is lost, so that the player can take it off the board. Who does
   * something else, and can still take it later, is right as well.
   */
  private lastStep(): { move: number; answers: number[] } | undefined {
    const { field, target, attacker, chase } = this.fight
    if (!chase || this.mover !== attacker) return undefined
    const stone = target.find((point) => field.cells[point] === 3 - attacker)!
    if (field.countLiberties(stone, 2) !== 1) return undefined
    const step = field.liberties[0]!
    if (step === field.ko || !field.play(step, 3 - attacker)) return undefined
    const caught = field.captured === 0 && field.countLiberties(stone, 2) === 1
    const last = field.liberties[0]!
    const others = caught ? this.rightMoves().filter((move) => move !== last) : []
    field.undo()
    return caught && last !== step ? { move: step, answers: [last, ...others] } : undefined
  }

  /** On the open board only an atari threatens a chain that has been saved. */
  private listThreats(enemy: number): number[] {
    const { field, target, attacker, chase } = this.fight
    if (!chase || enemy !== attacker) return this.solver.listMoves(enemy)
    const liberties = field.countLiberties(target[0]!, 3)
    return liberties === 2 ? Array.from(field.liberties.subarray(0, 2)) : []
  }

  private lastWork = 0

  /** The player's winning moves: first what takes the target at once, then what decides most quickly. */
  private rightMoves(): number[] {
    const found: { move: number; work: number }[] = []
    this.lastWork = 0
    for (const move of this.solver.listMoves(this.mover)) {
      if (move === this.fight.field.ko && move !== 0) continue
      const won = this.wins(move)
      this.lastWork += this.solver.nodes
      if (won) found.push({ move, work: this.endsWith(move) ? -1 : this.solver.nodes })
    }
    this.work += this.lastWork
    return found.sort((a, b) => a.work - b.work).map(({ move }) => move)
  }

  private endsWith(move: number): boolean {
    const { field } = this.fight
    field.play(move, this.mover)
    const isOver = this.isOver()
    field.undo()
    return isOver
  }

  private wins(move: number): boolean | undefined {
    const { solver, fight, mover } = this
    if (move !== TENUKI) return winsWith(solver, fight, mover, move, LIMIT)
    const { ko } = fight.field
    fight.field.ko = 0
    const taken = solver.takes(3 - mover, LIMIT)
    fight.field.ko = ko
    return taken === undefined ? undefined : taken === (mover === fight.attacker)
  }

  /** A wrong move with the answer that settles the matter: mostly the player's own best point, else the quickest. */
  private refute(move: number, right: readonly number[]): Answer | undefined {
    const { solver, fight, mover } = this
    const { field, attacker } = fight
    if (!field.play(move, mover)) return undefined
    let best = 0
    let least = Number.POSITIVE_INFINITY
    for (const reply of new Set([...right, ...solver.listMoves(3 - mover)])) {
      if (field.cells[reply] !== EMPTY || reply === field.ko || !field.play(reply, 3 - mover)) continue
      const isOver = this.isOver()
      const taken = isOver || solver.takes(mover, Math.min(least, REFUTE_LIMIT))
      field.undo()
      if (taken === undefined || taken === (mover === attacker)) continue
      best = reply
      least = isOver ? 0 : solver.nodes
      if (least === 0 || right.includes(reply)) break
    }
    field.undo()
    return best === 0 ? undefined : [nameOf(move), '-', nameOf(best)]
  }
}
