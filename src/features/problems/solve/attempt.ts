import { pause } from '#core/alarm.ts'
import type { Get } from '#core/container.ts'
import type { BoardPoint } from '#core/go/stone.ts'
import { apiErrorCode } from '#core/net/failure.ts'
import { type Problem, problemKey } from '#core/problems/problem.ts'
import { sessionControllerProvider } from '#features/account/session.ts'
import { attemptDuration } from '../player/wrong-problem.ts'
import { type ProblemService, problemServiceProvider } from '../service.ts'

export interface AttemptResult {
  readonly status: 'solved' | 'completed_with_mistakes' | 'failed'
  readonly moveCount: number
  readonly answerPath: readonly BoardPoint[]
  /** When the player began. */
  readonly startedAt: number
}

/** The server has another version of the problem than the one that was solved. */
export class PresentationMismatch extends Error {
  override name = 'PresentationMismatch'
}

/** Tells the server how a problem went. Problems of a session are judged there, and sent up to three times. */
export async function sendAttempt(
  service: Pick<ProblemService, 'submitProblemAttempt' | 'submitSessionAttempt'>,
  problem: Problem,
  { status, moveCount, answerPath, startedAt }: AttemptResult,
): Promise<void> {
  const duration = () => attemptDuration(Date.now() - startedAt)
  const { sessionPosition } = problem
  if (!sessionPosition) {
    const problemIdOrSlug = problemKey(problem)
    await service.submitProblemAttempt({ problemIdOrSlug, result: status, moveCount, durationMs: duration() })
    return
  }
  for (let attempt = 0; ; attempt++) {
    try {
      await service.submitSessionAttempt(sessionPosition, answerPath, duration())
      return
    } catch (error) {
      if (apiErrorCode(error) === 'PROBLEM_PRESENTATION_MISMATCH') throw new PresentationMismatch()
      if (attempt === 2) throw error
      await pause(300 << attempt)
    }
  }
}

/** Has a problem count that was solved outside of a session. Guests have no numbers. */
export const countSolved = (get: Get, problem: Problem) => (solved: AttemptResult) => {
  if (get(sessionControllerProvider).viewer) {
    sendAttempt(get(problemServiceProvider), problem, solved).catch(() => {})
  }
}
