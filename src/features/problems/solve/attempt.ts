import type { Get } from '#core/container.ts'
import type { BoardPoint } from '#core/go/stone.ts'
import { gql } from '#core/net/document.ts'
import { apiErrorCode } from '#core/net/failure.ts'
import type { Outbox } from '#core/outbox.ts'
import { type PracticeSessionPosition, type Problem, problemKey } from '#core/problems/problem.ts'
import { outbox } from '#features/account/outbox.ts'
import { sessionControllerProvider } from '#features/account/session.ts'
import { answerPathInput, attemptDuration, mistakeAnswers } from '../player/wrong-problem.ts'

export interface AttemptResult {
  readonly status: 'solved' | 'completed_with_mistakes' | 'failed'
  readonly moveCount: number
  readonly answerPath: readonly BoardPoint[]
  /** When the player began. */
  readonly startedAt: number
  readonly usedHelp: boolean
}

/** The answer to a problem outside of any session. */
interface SingleAttempt {
  readonly problemIdOrSlug: string
  readonly result: AttemptResult['status']
  readonly moveCount: number
  readonly durationMs: number
  readonly answerPath: ReturnType<typeof answerPathInput>
  readonly usedHelp: boolean
}

/** The answer to a problem of a session: the player's own moves, which the server judges. */
interface SessionAnswer {
  readonly position: PracticeSessionPosition
  readonly answerPath: readonly BoardPoint[]
  readonly durationMs: number
  readonly usedHelp: boolean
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
  variables: ({ position, answerPath, ...how }) => {
    const { sessionKind: _, problemCount: __, ...ticket } = position
    return { input: { ...ticket, ...how, answerPath: answerPathInput(answerPath) } }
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
  { status, moveCount, answerPath, startedAt, usedHelp }: AttemptResult,
): Promise<'outdated' | undefined> {
  const durationMs = attemptDuration(Date.now() - startedAt)
  const { sessionPosition: position } = problem
  if (!position) {
    await attempts.single.add({
      // Tells also how the problem lies.
      problemIdOrSlug: problem.variantKey ?? problemKey(problem),
      result: status,
      moveCount,
      durationMs,
      answerPath: answerPathInput(answerPath),
      usedHelp,
    })
    return undefined
  }
  const settled = await attempts.session.add({ position, answerPath, durationMs, usedHelp }, position.idempotencyKey)
  return apiErrorCode(settled?.refusal) === 'PROBLEM_PRESENTATION_MISMATCH' ? 'outdated' : undefined
}

/** Has an answer count that was given outside of a session. Guests have no numbers. */
export const countAttempt = (get: Get, problem: Problem) => (attempt: AttemptResult) => {
  if (get(sessionControllerProvider).viewer) void sendAttempt(attemptsOf(get), problem, attempt)
}
