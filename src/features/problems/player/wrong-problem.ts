import { clamp } from '#core/clamp.ts'
import type { BoardPoint } from '#core/go/stone.ts'
import { gql } from '#core/net/document.ts'
import type { Problem } from '#core/problems/problem.ts'
import { outbox } from '#features/account/outbox.ts'

const longest = 24 * 60 * 60 * 1000

/** How long an answer took, as the backend takes it: whole milliseconds, a day at the most. */
export const attemptDuration = (milliseconds: number) => clamp(Math.trunc(milliseconds), 0, longest)

export const answerPathInput = (path: readonly BoardPoint[]) =>
  path.map(({ column, row }) => ({ row, col: column, pass: false }))

/** What the backend wants to hear of a problem that went wrong outside of a session. */
export function wrongProblemInput(
  { revision, variantKey, payloadHash }: Problem,
  place: { readonly source: 'DAILY' | 'LADDER'; readonly referenceId: string; readonly slotNo: number },
  answerPath: readonly BoardPoint[],
  milliseconds: number,
) {
  return {
    ...place,
    problemRevision: revision,
    variantKey,
    payloadHash,
    durationMs: attemptDuration(milliseconds),
    answerPath: answerPathInput(answerPath),
  }
}

export type WrongProblem = ReturnType<typeof wrongProblemInput>

/** Any attempt may change what the player still gets wrong. */
export const mistakeAnswers = ['review-problems', 'review-stats', 'knowledge-tags'] as const

const submitSourceWrongProblem = gql`
  mutation submitSourceWrongProblem($input: SubmitSourceWrongProblemInput!) {
    submitSourceWrongProblem(input: $input) { alreadyProcessed outcome }
  }`.changes(...mistakeAnswers)

/** Puts problems among the player's mistakes. */
export const wrongProblemsProvider = outbox<WrongProblem, void>('mistakes', {
  operation: submitSourceWrongProblem,
  parse: () => {},
})
