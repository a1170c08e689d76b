import { fightOf } from '#engine/solving/puzzle.ts'
import type { Fight } from '#engine/solving/solver.ts'
import type { Answer } from '#server/problems/body.ts'
import { pointOf, puzzleOf, type Stored } from '#server/problems/stored.ts'

/** Who has chased a chain for so many moves knows how it goes on; the app shows the rest. */
const LONGEST_CHASE = 3
/** Where more moves than these are right, there is nothing left to find. */
const MOST_RIGHT = 3

/** Whether the target is gone after a move of the attacker. */
export function takesAll({ field, target, attacker }: Fight, move: number): boolean {
  if (!field.play(move, attacker)) return false
  const isGone = !target.some((stone) => field.cells[stone] === 3 - attacker)
  field.undo()
  return isGone
}

/** The solution up to where the point is made, as a teacher would stop; and who can take the stones takes them. */
export function endInTime(problem: Stored): readonly Answer[] {
  if (problem.kind === 'fork') return problem.tree
  const puzzle = puzzleOf(problem)
  return shorten(fightOf(puzzle), puzzle.mover, problem.tree, 1)
}

function shorten(fight: Fight, mover: number, answers: readonly Answer[], step: number): readonly Answer[] {
  const { field, attacker, chase } = fight
  const isRight = ([, verdict]: Answer) => verdict !== '-'
  const right = answers.filter(isRight)
  const taking = mover === attacker ? right.filter(([move]) => takesAll(fight, pointOf(move))) : []
  return [
    ...(taking.length > 0 ? taking : right).map(([move, , reply, next], index): Answer => {
      const verdict = index === 0 ? '!' : '+'
      if (!reply || !next) return [move, verdict]
      field.play(pointOf(move), mover)
      const isFree = mover !== attacker && field.captured > 0
      const isClear = chase && (step === LONGEST_CHASE || isFree)
      let answer: Answer = [move, verdict]
      if (!isClear) {
        field.play(pointOf(reply), 3 - mover)
        const rest = shorten(fight, mover, next, step + 1)
        if (rest.filter(isRight).length <= MOST_RIGHT) answer = [move, verdict, reply, rest]
        field.undo()
      }
      field.undo()
      return answer
    }),
    ...answers.filter((answer) => !isRight(answer)),
  ]
}
