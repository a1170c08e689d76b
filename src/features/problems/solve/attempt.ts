import type { Get } from '#core/container.ts'
import type { BoardPoint } from '#core/go/stone.ts'
import { gql } from '#core/net/document.ts'
import { apiErrorCode } from '#core/net/failure.ts'
import type { Outbox } from '#core/outbox.ts'
import { type PracticeSessionPosition, type Problem, problemKey } from '#core/problems/problem.ts'
import { outbox } from '#features/account/outbox.ts'
import { sessionControllerProvider } from '#features/account/session.ts'
import { attemptDuration, mistakeAnswers } from '../player/wrong-problem.ts'

export interface AttemptResult {
  readonly status: 'solved' | 'completed_with_mistakes' | 'failed'
  readonly moveCount: number
  readonly answerPath: readonly BoardPoint[]
  /** When the player began. */
  readonly startedAt: number
}

/** A problem outside of any session, whose result the app itself tells. */
interface SingleAttempt {
  readonly problemIdOrSlug: string
  readonly result: AttemptResult['status']
  readonly moveCount: number
  readonly durationMs: number
}

/** The answer to a problem of a session: the player's own moves, which the server judges. */
interface SessionAnswer {
  readonly position: PracticeSessionPosition
  readonly answerPath: readonly BoardPoint[]
  readonly durationMs: number
}

const submitProblemAttempt = gql`
  mutation submitProblemAttempt($input: SubmitProblemAttemptInput!) { submitProblemAttempt(input: $input) { ok } }`.changes(
  ...mistakeAnswers,
)
const submitProblemAttemptV2 = gql`
  mutation submitProblemAttemptV2($input: SubmitProblemAttemptV2Input!) {
    submitProblemAttemptV2(input: $input) { outcome wrongReason reviewRemoved }
  }`.changes(...mistakeAnswers)

const singleAttempts = outbox<SingleAttempt, void>('attempts', { operation: submitProblemAttempt, parse: () => {} })

const sessionAnswers = outbox<SessionAnswer, void>('session-answers', {
  operation: submitProblemAttemptV2,
  variables: ({ position, answerPath, durationMs }) => {
    const { sessionKind: _, problemCount: __, ...ticket } = position
    return { input: { ...ticket, durationMs, answerPath: answerPath.map(({ column, row }) => ({ row, col: column })) } }
  },
  parse: () => {},
})

export interface Attempts {
  readonly single: Pick<Outbox<SingleAttempt, void>, 'add'>
  readonly session: Pick<Outbox<SessionAnswer, void>, 'add'>
}

export const attemptsOf = (get: Get): Attempts => ({ single: get(singleAttempts), session: get(sessionAnswers) })

/**
 * Tells the server how a problem went; those of a session are judged there. Answers `outdated` when the server has
 * another version of the problem than the one that was solved.
 */
export async function sendAttempt(
  attempts: Attempts,
  problem: Problem,
  { status, moveCount, answerPath, startedAt }: AttemptResult,
): Promise<'outdated' | undefined> {
  const durationMs = attemptDuration(Date.now() - startedAt)
  const { sessionPosition: position } = problem
  if (!position) {
    await attempts.single.add({ problemIdOrSlug: problemKey(problem), result: status, moveCount, durationMs })
    return undefined
  }
  const settled = await attempts.session.add({ position, answerPath, durationMs }, position.idempotencyKey)
  return apiErrorCode(settled?.refusal) === 'PROBLEM_PRESENTATION_MISMATCH' ? 'outdated' : undefined
}

/** Has a problem count that was solved outside of a session. Guests have no numbers. */
export const countSolved = (get: Get, problem: Problem) => (solved: AttemptResult) => {
  if (get(sessionControllerProvider).viewer) void sendAttempt(attemptsOf(get), problem, solved)
}
