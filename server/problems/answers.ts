import type { BoardPoint } from '#core/go/stone.ts'
import { type BranchOutcome, judgeAnswerPath } from '#core/problems/solution.ts'
import { Refusal } from '../refusal.ts'
import { findProblem, type ProblemBody } from './body.ts'
import { handedOut, type Variant, variantKeyOf } from './document.ts'

/** The player's own moves, as the app sends them. */
export type AnswerPath = readonly { readonly row?: number | null; readonly col?: number | null }[]

export interface Answered {
  readonly problemRevision: number
  readonly variantKey?: string
  readonly payloadHash?: string
  readonly answerPath: AnswerPath
}

export interface Helped {
  /** The player had a hint, or saw the solution. */
  readonly usedHelp?: boolean | null
}

/** No solution holds a pass, so a move without a point is a wrong one. */
const offBoard: BoardPoint = { column: -1, row: -1 }

export function problemOfVariant({ problemId }: Variant): ProblemBody {
  const problem = findProblem(problemId)
  if (!problem) throw new Refusal('PROBLEM_NOT_FOUND', 'This problem was taken back', { httpStatus: 404 })
  return problem
}

/** Judges an answer against what was handed out. Refused when the player has something else on the board. */
export function judge(variant: Variant, answer: Answered, mismatch = 'PROBLEM_PRESENTATION_MISMATCH'): BranchOutcome {
  const shown = handedOut(problemOfVariant(variant), variant.ordinal)
  const { problemRevision, variantKey = shown.variantKey, payloadHash = shown.payloadHash } = answer
  const isSame =
    problemRevision === shown.revision && variantKey === variantKeyOf(variant) && payloadHash === shown.payloadHash
  if (!isSame) throw new Refusal(mismatch, 'This problem has changed. Load it again.', { httpStatus: 409 })
  return judgeAnswerPath(shown.solutionTree, shown.playerToMove, pointsOf(answer.answerPath))
}

const pointsOf = (path: AnswerPath) =>
  path.map(({ row, col }) => (row == null || col == null ? offBoard : { row, column: col }))

/** Whether an answer solves a problem that was handed out by itself, as it is or turned. */
export function solves(problem: ProblemBody, path: AnswerPath, ordinal = 0): boolean {
  const { solutionTree, playerToMove } = handedOut(problem, ordinal)
  return judgeAnswerPath(solutionTree, playerToMove, pointsOf(path)) === 'solved'
}
