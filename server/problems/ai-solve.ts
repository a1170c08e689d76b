import type { Move } from '#core/go/stone.ts'
import type { SolutionNode } from '#core/problems/solution.ts'
import { dayOf } from '../business-day/business-day.ts'
import { type Context, signedIn } from '../context.ts'
import { logFault } from '../log.ts'
import { quotaOf, takeFromQuota } from '../quotas/quotas.ts'
import { Refusal } from '../refusal.ts'
import type { ProblemBody } from './body.ts'
import { type Candidate, candidatesFor, legalMoves } from './candidates.ts'
import { focusOf, handedOut, playerColor, turned } from './document.ts'
import { problemNamed } from './problems.ts'

interface Named {
  readonly problemId: string
  readonly problemRevision: number
  readonly variantKey?: string | null
}

export interface Question {
  readonly moves: readonly { readonly row?: number | null; readonly col?: number | null }[]
  readonly confirmUnlock: boolean
}

/** How many positions of one problem can be looked at in a day. */
const positionsADay = 40

/** The problem as it lies on the player's board. */
async function shownProblem(context: Context, { problemId, problemRevision, variantKey }: Named): Promise<ProblemBody> {
  const problem = await problemNamed(context, problemId)
  if (problemRevision !== (problem.revision ?? 1)) {
    throw new Refusal('PROBLEM_PRESENTATION_MISMATCH', 'This problem has changed. Load it again.', { httpStatus: 409 })
  }
  const ordinal = Number(variantKey?.split(':')[1] ?? 0)
  return turned(problem, ordinal >= 0 && ordinal < 8 ? ordinal : 0)
}

const unlockOf = ({ client }: Context, { id }: ProblemBody) => `${dayOf(client).date} ${id}`

/** What a player has used of the engine's help with a problem today. */
export async function statusOf(context: Context, problem: ProblemBody) {
  const unlock = unlockOf(context, problem)
  const used = await context.region.database.query<{ use_id: string }>(
    `select use_id from resource_uses where player_id = $1 and resource in ('PROBLEM_AI_SOLVE', 'PROBLEM_AI_POSITION')
       and (use_id = $2 or starts_with(use_id, $2 || ' '))`,
    [context.caller!.id, unlock],
  )
  const positions = used.filter(({ use_id: id }) => id !== unlock).length
  return {
    unlockedToday: positions < used.length,
    analysesLeft: Math.max(0, positionsADay - positions),
    quota: await quotaOf(context, 'PROBLEM_AI_SOLVE'),
    region: focusOf(problem),
  }
}

const wireCandidate = ({ column, row, visitShare, variation }: Candidate, index: number) => ({
  order: index + 1,
  row,
  col: column,
  visitShare,
  pv: variation.map(({ color, point }) => ({
    color,
    row: point?.row ?? null,
    col: point?.column ?? null,
    pass: !point,
  })),
})

/** What each player waits for. The engines are there for all of them. */
const asked = new Map<string, AbortController>()

/** Looks at a position, unless the same player asks about another one meanwhile. */
async function look({ region, caller }: Context, ...position: readonly [ProblemBody, SolutionNode, readonly Move[]]) {
  const playerId = caller!.id
  const given = new AbortController()
  asked.get(playerId)?.abort()
  asked.set(playerId, given)
  try {
    const found = await candidatesFor(region, ...position, given.signal)
    return given.signal.aborted ? undefined : found
  } catch (error) {
    if (!given.signal.aborted) logFault('Helping with a problem', error)
    return undefined
  } finally {
    if (asked.get(playerId) === given) asked.delete(playerId)
  }
}

/** The engine's best moves after those that the player has tried, as far as today's quota goes. */
export async function solveWithEngine(
  context: Context,
  problem: ProblemBody,
  solution: SolutionNode,
  { moves: given, confirmUnlock }: Question,
) {
  signedIn(context)
  const before = await statusOf(context, problem)
  const answer = async (outcome: string, more = {}) => {
    const status = await statusOf(context, problem)
    const newlyUnlocked = status.unlockedToday && !before.unlockedToday
    return { outcome, ...status, newlyUnlocked, toPlay: playerColor(problem), candidates: [], ...more }
  }

  if (!before.unlockedToday && before.quota.remaining === 0) return answer('QUOTA_EXHAUSTED')
  if (!before.unlockedToday && !confirmUnlock) return answer('NEEDS_CONFIRM')
  const points = given.map(({ row, col }) => ({ row: row ?? -1, column: col ?? -1 }))
  const moves = legalMoves(problem, points)
  if (!moves) throw new Refusal('VALIDATION_FAILED', 'These moves cannot be played')

  if (before.analysesLeft === 0) return answer('POSITION_LIMIT')
  const unlock = unlockOf(context, problem)
  const found = await look(context, problem, solution, moves)
  if (!found) return answer('ENGINE_BUSY')
  // Only an answer counts, and none goes out uncounted: meanwhile another problem may have taken the last use.
  if (!(await takeFromQuota(context, 'PROBLEM_AI_SOLVE', unlock))) return answer('QUOTA_EXHAUSTED')
  const position = `${unlock} ${points.map(({ row, column }) => `${column}.${row}`).join(' ')}`
  await takeFromQuota(context, 'PROBLEM_AI_POSITION', position)
  return answer('ANALYZED', { toPlay: found.toPlay, candidates: found.candidates.map(wireCandidate) })
}

export const queries = {
  async problemAiSolveStatus(input: Named, context: Context) {
    signedIn(context)
    return { supported: true, ...(await statusOf(context, await shownProblem(context, input))) }
  },
}

export const mutations = {
  async analyzeProblemWithAi({ input }: { input: Named & Question }, context: Context) {
    const problem = await shownProblem(context, input)
    return solveWithEngine(context, problem, handedOut(problem).solutionTree, input)
  },
}
