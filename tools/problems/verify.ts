import { forkedBy, takingMoves } from '#engine/solving/fork.ts'
import { fightOf, type Puzzle } from '#engine/solving/puzzle.ts'
import type { Fight, Solver } from '#engine/solving/solver.ts'
import type { Answer } from '#server/problems/body.ts'
import { pointOf, puzzleOf, type Stored } from '#server/problems/stored.ts'
import { isFork } from './forks.ts'
import type { Judge } from './judge.ts'
import { nameOf } from './tree.ts'

/** Works out a problem again from what stands in its file alone, move by move: what is wrong with it, if anything. */
export function faultOf(judge: Judge, problem: Stored): string | undefined {
  const { kind, tree } = problem
  const puzzle = puzzleOf(problem)
  const { mover } = puzzle
  if (kind === 'fork') return faultOfFork(judge.solver, puzzle, tree)
  const fight = fightOf(puzzle)
  if (!judge.succeeds(fight, 3 - mover)) return 'nothing depends on the first move'
  return faultIn(judge, fight, mover, tree)
}

/** The right moves must all be listed, and nothing else as right; wrong ones must be refuted by their answer. */
function faultIn(judge: Judge, fight: Fight, mover: number, answers: readonly Answer[]): string | undefined {
  const { field } = fight
  const wins = judge.rightMoves(fight, mover)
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
        ? isLost(judge, fight, mover)
          ? undefined
          : 'the wrong move is not refuted'
        : next && faultIn(judge, fight, mover, next)
    if (isLegal) field.undo()
    field.undo()
    if (fault) return `after ${move} ${reply}: ${fault}`
  }
  return undefined
}

/** After the answer to a wrong move the player must be without a way to win. */
function isLost(judge: Judge, fight: Fight, mover: number): boolean {
  const { field, target, attacker } = fight
  const isGone = !target.some((stone) => field.cells[stone] === 3 - attacker)
  return isGone ? mover !== attacker : !judge.succeeds(fight, mover)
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
