import { FormatError } from '#core/json.ts'
import { pickProblemOrientation, transformIds } from '#core/problems/orientation.ts'
import { orientProblem, type Problem, problemKey } from '#core/problems/problem.ts'
import { NoPracticeProblem, type PracticeFilter, type ProblemService } from './service.ts'

/** What the address of the solving screen asks for. */
export interface ProblemRequest extends PracticeFilter {
  readonly pool?: string | undefined
  /** A series of problems of a grade, rather than this one problem. */
  readonly startPractice?: boolean
  readonly reviewSession?: boolean
}

/**
 * Players with an account practise in sessions of the server, which remembers what they know; guests get one problem at
 * a time.
 */
export async function chooseProblemSource(
  service: ProblemService,
  request: ProblemRequest,
  isSignedIn: boolean,
): Promise<Problem> {
  const { problem, difficulty, knowledgeTag, pool, startPractice, reviewSession } = request
  if (problem === 'daily') {
    const today = await service.fetchTodaysDailyProblem()
    if (!today) throw new NoPracticeProblem()
    return today
  }
  if (isSignedIn && reviewSession && !startPractice) return service.startReviewSession({ knowledgeTag, difficulty })
  if (isSignedIn) {
    const session = startPractice
      ? { difficulty, pool, count: 10 }
      : { problemId: problem, difficulty, knowledgeTag, pool }
    try {
      return await service.startPracticeSession(session)
    } catch (error) {
      const goesOn = startPractice ? !(error instanceof NoPracticeProblem) : error instanceof FormatError
      if (!goesOn) throw error
    }
  }
  const { excludeSequence = false, collection, sequenceCategory } = request
  const single = startPractice
    ? { difficulty, excludeSequence }
    : { problem, collection, difficulty, knowledgeTag, sequenceCategory, excludeSequence }
  const found = await service.fetchNextPracticeProblem(single)
  if (!found) throw new NoPracticeProblem()
  return found
}

/**
 * Turns a problem so that nobody learns it by its corner. Those of a session come turned from the server. A screen keeps
 * its seed, and with it the way each problem lies.
 */
export function presentProblem(problem: Problem, isVaried: boolean, seed: number): Problem {
  if (problem.sessionPosition || !isVaried) return problem
  const orientation = pickProblemOrientation(problemKey(problem), seed)
  const variantKey = `${problemKey(problem)}:${transformIds.indexOf(orientation)}`
  return { ...orientProblem(problem, orientation), variantKey }
}
