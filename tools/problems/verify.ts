import type { Answer } from '#server/problems/body.ts'
import { forkedBy, takingMoves } from '#server/problems/solving/fork.ts'
import { fightOf, type Puzzle, winningMoves } from '#server/problems/solving/puzzle.ts'
import type { Fight, Solver } from '#server/problems/solving/solver.ts'
import { pointOf, puzzleOf, type Stored } from '#server/problems/solving/stored.ts'
import { isFork } from './forks.ts'
import { nameOf } from './tree.ts'

const LIMIT = 400_000

/** Works out a problem again from what stands in its file alone, move by move: what is wrong with it, if anything. */
export function faultOf(solver: Solver, problem: Stored): string | undefined {
  const { kind, tree } = problem
  const puzzle = puzzleOf(problem)
  const { mover, attacker } = puzzle
  if (kind === 'fork') return faultOfFork(solver, puzzle, tree)
  const fight = fightOf(puzzle)
  solver.open(fight, mover)
  if (solver.takes(3 - mover, LIMIT) !== (mover !== attacker)) return 'nothing depends on the first move'
  return faultIn(solver, fight, mover, tree)
}

/** The right moves must all be listed, and nothing else as right; wrong ones must be refuted by their answer. */
function faultIn(solver: Solver, fight: Fight, mover: number, answers: readonly Answer[]): string | undefined {
  const { field } = fight
  const { ko } = field
  const wins = winningMoves(solver, fight, mover, LIMIT)?.filter((move) => move !== ko)
  if (!wins) return 'the solver gave up'
  const right = answers.filter(([, verdict]) => verdict !== '-').map(([move]) => pointOf(move))
  const other = [...wins.filter((move) => !right.includes(move)), ...right.filter((move) => !wins.includes(move))]
  if (other.length > 0) return `${other.map(nameOf)} is judged wrongly`
  for (const [move, verdict, reply, next] of answers) {
    if (!reply) continue
    field.play(pointOf(move), mover)
    const isLegal = field.play(pointOf(reply), 3 - mover)
    const fault = !isLegal
      ? `${reply} is no move`
      : verdict === '-'
        ? faultOfRefutation(solver, fight, mover)
        : next && faultIn(solver, fight, mover, next)
    if (isLegal) field.undo()
    field.undo()
    if (fault) return `after ${move} ${reply}: ${fault}`
  }
  return undefined
}

/** After the answer to a wrong move the player must be without a way to win. */
function faultOfRefutation(solver: Solver, { field, target, attacker }: Fight, mover: number): string | undefined {
  const isGone = !target.some((stone) => field.cells[stone] === 3 - attacker)
  const isTaken = isGone || solver.takes(mover, LIMIT)
  return isTaken === (mover !== attacker) ? undefined : 'the wrong move is not refuted'
}

function faultOfFork(solver: Solver, puzzle: Puzzle, tree: readonly Answer[]): string | undefined {
  const { mover } = puzzle
  const [[fork, , reply, takes] = [''], ...others] = tree
  const move = pointOf(fork)
  if (!isFork(solver, puzzle, move)) return 'no fork'
  if (others.some(([, verdict]) => verdict !== '-')) return 'a second fork'
  if (!reply) return undefined
  const { field } = fightOf({ ...puzzle, attacker: mover })
  const forked = forkedBy(puzzle, move)!
  field.play(move, mover)
  if (!field.play(pointOf(reply), 3 - mover)) return `${reply} is no move`
  const expected = takingMoves(field, forked, mover).map(nameOf).sort()
  const listed = (takes ?? []).map(([take]) => take).sort()
  return expected.join() === listed.join() ? undefined : `${expected} takes, not ${listed}`
}
