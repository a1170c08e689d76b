import { solutionJudge } from '#core/problems/judge.ts'
import { findProblem } from './body.ts'
import { handedOut } from './document.ts'

/** The player's moves that solve a problem as it was handed out, as the app sends them. */
export function solutionOf(problemId: string, ordinal = 0) {
  const problem = handedOut(findProblem(problemId)!, ordinal)
  const moves = solutionJudge(problem).solution!()
  return moves.filter(({ color }) => color === problem.playerToMove).map(({ point }) => wireMove(point!))
}

const wireMove = ({ row, column }: { row: number; column: number }) => ({ row, col: column, pass: false })
