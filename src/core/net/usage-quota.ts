import { optionalInt, parseIsoDate, readMap, textForm } from '../json.ts'

/** How much of something counted the player may still use. */
export interface UsageQuota {
  /** "LADDER_HINT", "PROBLEM_AI_SOLVE", "PHOTO_BOARD_SCORING"… */
  readonly resourceCode: string
  /** "LIMITED" shows what remains, "UNLIMITED" and "NONE" show nothing. */
  readonly mode: string
  readonly limit: number | undefined
  readonly used: number
  readonly remaining: number | undefined
  readonly resetsAt: Date | undefined
}

/** What an operation asks of one. */
export const usageQuotaFields = 'resourceCode mode limit used remaining resetsAt'

export function parseUsageQuota(value: unknown): UsageQuota {
  const json = readMap(value)
  return {
    resourceCode: textForm(json.resourceCode ?? ''),
    mode: textForm(json.mode ?? 'NONE'),
    limit: optionalInt(json.limit, 'limit'),
    used: optionalInt(json.used, 'used') ?? 0,
    remaining: optionalInt(json.remaining, 'remaining'),
    resetsAt: parseIsoDate(json.resetsAt),
  }
}
