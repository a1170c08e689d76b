import { isJsonMap } from '#core/json.ts'
import type { Problem } from '#core/problems/problem.ts'

/** A problem that the page before had already. */
export const isHandedProblem = (payload: unknown): payload is Problem =>
  isJsonMap(payload) && 'initialStones' in payload

/** What somebody has chosen to solve in one go. */
export interface ProblemSetSettings {
  readonly title: string
  readonly problemCount: number
  readonly rank: string
  /** In seconds. */
  readonly timeLimit?: number | undefined
}

export function readProblemSetSettings(payload: unknown): ProblemSetSettings | undefined {
  if (!isJsonMap(payload)) return undefined
  const { title, problemCount, rank, timeLimit } = payload
  const isWhole = typeof title === 'string' && typeof problemCount === 'number' && typeof rank === 'string'
  return isWhole ? { title, problemCount, rank, ...(typeof timeLimit === 'number' && { timeLimit }) } : undefined
}
