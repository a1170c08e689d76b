import { fightOf, winningMoves, winsWith } from '#engine/solving/puzzle.ts'
import { type Fight, Solver } from '#engine/solving/solver.ts'
import type { Answer } from '#server/problems/body.ts'
import { pointOf, puzzleOf, type Stored } from '#server/problems/stored.ts'
import { takesAll } from './ending.ts'
import { nameOf } from './tree.ts'

const LIMIT = 400_000
const PATIENCE = 20_000
/** Where more first moves are right, there is nothing to find. */
const MOST_RIGHT = 3

/** Tells right moves from wrong ones, as a strong player would who takes his time. */
export class Judge {
  readonly solver = new Solver(19)
  private readonly patient = new Solver(19, 4)

  /** All moves with which `mover` reaches its aim, but only those that take the target if that is possible at once. */
  rightMoves(fight: Fight, mover: number): number[] | undefined {
    const wins = this.winningMoves(fight, mover)
    const taking = mover === fight.attacker ? wins?.filter((move) => takesAll(fight, move)) : undefined
    return taking?.length ? taking : wins
  }

  /** Nothing when the solver gives up on one. */
  private winningMoves(fight: Fight, mover: number): number[] | undefined {
    const { ko } = fight.field
    const wins = winningMoves(this.solver, fight, mover, LIMIT)?.filter((move) => move !== ko)
    if (!wins || !fight.chase) return wins
    // Who has run out to three liberties may still be caught, and who lets the stones go so far may still catch them.
    this.patient.open(fight, 3 - mover)
    return this.patient.listMoves(mover).filter((move) => {
      if (move === ko) return false
      return winsWith(this.patient, fight, mover, move, PATIENCE) ?? wins.includes(move)
    })
  }

  /** Whether `toMove` takes the target, or saves it, when the other side has all the ko threats. */
  succeeds(fight: Fight, toMove: number): boolean {
    this.solver.open(fight, 3 - toMove)
    return this.solver.takes(toMove, LIMIT) === (toMove === fight.attacker)
  }

  /** The solution with every right move in it; nothing when its own moves are wrong, or everything is right. */
  complete(problem: Stored): readonly Answer[] | undefined {
    if (problem.kind === 'fork') return problem.tree
    const puzzle = puzzleOf(problem)
    const tree = this.completeAnswers(fightOf(puzzle), puzzle.mover, problem.tree)
    return tree && tree.filter(([, verdict]) => verdict !== '-').length <= MOST_RIGHT ? tree : undefined
  }

  private completeAnswers(fight: Fight, mover: number, answers: readonly Answer[]): readonly Answer[] | undefined {
    const { field } = fight
    const right = this.rightMoves(fight, mover)?.map(nameOf)
    const [main] = answers
    if (!main || !right?.includes(main[0])) return undefined
    const known: Answer[] = []
    for (const answer of answers) {
      const [move, verdict, reply, next] = answer
      if (right.includes(move) !== (verdict !== '-')) continue
      if (verdict === '-' || !reply || !next) {
        known.push(answer)
        continue
      }
      field.play(pointOf(move), mover)
      field.play(pointOf(reply), 3 - mover)
      const completed = this.completeAnswers(fight, mover, next)
      field.undo()
      field.undo()
      if (!completed) return undefined
      known.push([move, verdict, reply, completed])
    }
    const others = right.filter((move) => !answers.some((answer) => answer[0] === move && answer[1] !== '-'))
    const isRight = ([, verdict]: Answer) => verdict !== '-'
    return [
      ...known.filter(isRight),
      ...others.map((move): Answer => [move, '+']),
      ...known.filter((answer) => !isRight(answer)),
    ]
  }
}
