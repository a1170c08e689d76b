import type { BoardPoint, Move } from '#core/go/stone.ts'
import { newIdempotencyKey } from '#core/ids.ts'
import { isJsonMap, optionalInt, optionalList, optionalNumber, optionalText, readInt, readMap } from '#core/json.ts'
import type { ApiClient } from '#core/net/api-client.ts'
import { gql, loudGql } from '#core/net/document.ts'
import { runGraphQlRequest } from '#core/net/request.ts'
import { parseUsageQuota, type UsageQuota, usageQuotaFields } from '#core/net/usage-quota.ts'
import type { Problem } from '#core/problems/problem.ts'
import { answerPathInput } from '../player/wrong-problem.ts'

export interface AiHelpStatus {
  readonly supported: boolean
  /** Counted already: the rest of the day it costs nothing more. */
  readonly unlockedToday: boolean
  /** How many more positions of it can be looked at today. */
  readonly analysesLeft: number
  readonly quota: UsageQuota
}

export type AiHelpOutcome =
  'analyzed' | 'needsConfirm' | 'quotaExhausted' | 'positionLimit' | 'unsupportedRegion' | 'engineBusy'

const outcomes: Readonly<Record<string, AiHelpOutcome>> = {
  ANALYZED: 'analyzed',
  NEEDS_CONFIRM: 'needsConfirm',
  QUOTA_EXHAUSTED: 'quotaExhausted',
  POSITION_LIMIT: 'positionLimit',
  UNSUPPORTED_REGION: 'unsupportedRegion',
}

/** A move that the engine likes, the best one with the order 1. */
export interface AiCandidate extends BoardPoint {
  readonly order: number
  /** How much of its thought the engine gave to it, from 0 to 1. */
  readonly visitShare: number
  /** What it expects to follow, without passes. */
  readonly line: readonly Move[]
}

export interface AiHelpAnswer extends Omit<AiHelpStatus, 'supported'> {
  readonly outcome: AiHelpOutcome
  readonly candidates: readonly AiCandidate[]
}

/** Whom to ask about one problem, or one puzzle of a lesson. */
export interface AiHelp {
  status(): Promise<AiHelpStatus>
  analyze(moves: readonly BoardPoint[], confirmUnlock: boolean): Promise<AiHelpAnswer>
}

const useFields = `unlockedToday analysesLeft quota { ${usageQuotaFields} } region { top left bottom right }`
/** What an operation asks of an `AiHelpStatus`. */
export const aiStatusFields = `supported ${useFields}`
/** What an operation asks of an `AiHelpAnswer`. */
export const aiAnswerFields = `outcome newlyUnlocked toPlay ${useFields}
  candidates { order row col visitShare pv { color row col pass } }`

const readUse = ({ unlockedToday, analysesLeft, quota }: Readonly<Record<string, unknown>>) => ({
  unlockedToday: unlockedToday === true,
  analysesLeft: optionalInt(analysesLeft, 'analysesLeft') ?? 0,
  quota: parseUsageQuota(quota),
})

export function parseAiHelpStatus(value: unknown): AiHelpStatus {
  const map = readMap(value)
  return { supported: map.supported === true, ...readUse(map) }
}

export function parseAiHelpAnswer(value: unknown): AiHelpAnswer {
  const map = readMap(value)
  const outcome = outcomes[optionalText(map.outcome, 'outcome') ?? ''] ?? 'engineBusy'
  const candidates = (optionalList(map.candidates, 'candidates') ?? []).map((item): AiCandidate => {
    const { order, row, col, visitShare, pv } = readMap(item, 'candidate')
    return {
      order: readInt(order, 'order'),
      row: readInt(row, 'row'),
      column: readInt(col, 'col'),
      visitShare: optionalNumber(visitShare, 'visitShare') ?? 0,
      line: (optionalList(pv, 'pv') ?? []).filter(isJsonMap).flatMap((move) => {
        const [row, column] = [optionalInt(move.row, 'row'), optionalInt(move.col, 'col')]
        if (move.pass === true || row === undefined || column === undefined) return []
        return { row, column, color: move.color === 'white' ? 'white' : 'black' }
      }),
    }
  })
  return { outcome, candidates: outcome === 'analyzed' ? candidates : [], ...readUse(map) }
}

const problemAiSolveStatus = gql`
  query problemAiSolveStatus($problemId: ID!, $problemRevision: Int!, $variantKey: ID) {
    problemAiSolveStatus(problemId: $problemId, problemRevision: $problemRevision, variantKey: $variantKey) {
      ${aiStatusFields}
    }
  }`
const analyzeProblemWithAi = loudGql`
  mutation analyzeProblemWithAi($input: AnalyzeProblemWithAiInput!) {
    analyzeProblemWithAi(input: $input) { ${aiAnswerFields} }
  }`

/** The server's engine looks only at problems that it has handed out itself: those tell their revision. */
export function problemAiHelp(api: ApiClient, { id, revision, variantKey }: Problem): AiHelp | undefined {
  if (!id || !revision) return undefined
  const problem = { problemId: id, problemRevision: revision, variantKey }
  return {
    status: () => runGraphQlRequest(api, problemAiSolveStatus, { variables: problem, parse: parseAiHelpStatus }),
    analyze: (moves, confirmUnlock) => {
      const input = { ...problem, requestId: newIdempotencyKey(), moves: answerPathInput(moves), confirmUnlock }
      return runGraphQlRequest(api, analyzeProblemWithAi, { variables: { input }, parse: parseAiHelpAnswer })
    },
  }
}
