import type { RecordMove } from '#core/go/game-record.ts'
import type { BoardPoint, StoneColor } from '#core/go/stone.ts'
import { opponentOf } from '#core/go/stone.ts'
import { readSolution } from '#core/problems/move-graph.ts'
import { followPath, type SolutionNode, unfoldMoveGraph } from '#core/problems/solution.ts'
import { Refusal } from '../refusal.ts'
import type { Segment } from './content.ts'

/** The player's own moves from the start of a question on, as the app sends them. */
export type Moves = readonly { readonly row?: number | null; readonly col?: number | null; readonly pass?: boolean }[]

const solutions = new WeakMap<Segment, SolutionNode>()

const playerIn = ({ question }: Segment): StoneColor => (question?.playerColor === 'white' ? 'white' : 'black')

/** All lines of the answer; a question of one move may have its right points alone. */
export function solutionOf(step: Segment): SolutionNode {
  const known = solutions.get(step)
  if (known) return known
  const { answerGraph, correctPoints = [] } = step.question ?? {}
  const color = playerIn(step)
  const inOneMove = correctPoints.map(
    ({ x, y }): SolutionNode => ({ move: { column: x, row: y }, color, preferred: false, children: [] }),
  )
  const solution = answerGraph ? unfoldMoveGraph(readSolution(answerGraph)) : { preferred: false, children: inOneMove }
  if (solution.children.length === 0)
    throw new Refusal('QUESTION_NOT_FOUND', 'Nothing is asked there', { httpStatus: 404 })
  solutions.set(step, solution)
  return solution
}

/** Judges an answer as far as it has come, with everything that the opponent has played against it. */
export function judgeMoves(step: Segment, moves: Moves) {
  const player = playerIn(step)
  const root = solutionOf(step)
  const path = moves.map(({ row, col }): BoardPoint | undefined =>
    row == null || col == null ? undefined : { column: col, row },
  )
  const steps = path.map((_, index) => followPath(root, player, path.slice(0, index + 1)))
  const outcome = steps.at(-1)?.outcome ?? 'failed'
  const replies = steps
    .flatMap((each) => each?.replies ?? [])
    .map(
      ({ move, color }): RecordMove => ({
        color: color ?? opponentOf(player),
        point: move,
      }),
    )
  return {
    correct: outcome === 'solved',
    isOver: outcome !== 'continuePlay',
    feedback: {
      correct: outcome === 'solved',
      wrongReason: outcome === 'continuePlay' ? 'INCOMPLETE_PATH' : outcome === 'failed' ? 'WRONG' : undefined,
      autoReplies: replies.map(({ color, point }) => ({
        kind: point ? 'PLAY' : 'PASS',
        color,
        row: point?.row,
        col: point?.column,
      })),
    },
  }
}
