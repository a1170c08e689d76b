import { pause } from '#core/alarm.ts'
import { clamp } from '#core/clamp.ts'
import type { BoardPoint } from '#core/go/stone.ts'
import { newIdempotencyKey } from '#core/ids.ts'
import type { JsonMap } from '#core/json.ts'
import type { Problem } from '#core/problems/problem.ts'
import type { ProblemService } from '../service.ts'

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
): JsonMap {
  return {
    ...place,
    problemRevision: revision,
    variantKey,
    payloadHash,
    idempotencyKey: newIdempotencyKey(),
    durationMs: attemptDuration(milliseconds),
    answerPath: answerPathInput(answerPath),
  }
}

/** Puts a problem among the player's mistakes. When that comes to nothing, the player may have it tried again. */
export async function keepMistake(
  service: Pick<ProblemService, 'submitWrongProblem'>,
  input: JsonMap,
  isStillHere: () => boolean,
  offerRetry: (retry: () => void) => void,
): Promise<void> {
  try {
    await deliverWrongProblem(service, input, isStillHere)
  } catch {
    if (isStillHere()) offerRetry(() => void keepMistake(service, input, isStillHere, offerRetry))
  }
}

/** Tries three times, as long as the player who failed the problem is still here; then the last failure is thrown. */
export async function deliverWrongProblem(
  service: Pick<ProblemService, 'submitWrongProblem'>,
  input: JsonMap,
  isStillHere: () => boolean,
): Promise<void> {
  for (let attempt = 0; isStillHere(); attempt++) {
    try {
      await service.submitWrongProblem(input)
      return
    } catch (error) {
      if (attempt === 2) throw error
      await pause(300 << attempt)
    }
  }
}
