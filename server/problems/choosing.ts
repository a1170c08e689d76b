import type { Region } from '../region.ts'
import { findProblem, gradeOfId, grades, type ProblemBody, problemsOf } from './body.ts'
import { problemIdOf } from './document.ts'
import { tagsOfProblem } from './texts.ts'

export interface Wish {
  readonly problemIds?: readonly string[] | null
  readonly difficulty?: string | null
  readonly knowledgeTag?: string | null
  readonly collection?: string | null
}

/** The grade that a rank belongs to: strong players share the last one. */
export function gradeOfRank(rank: string | null | undefined): string | undefined {
  const wanted = rank?.trim() ?? ''
  if (grades.includes(wanted)) return wanted
  return /^[4-9]d$/.test(wanted) ? grades.at(-1) : undefined
}

/** How many grades around their own rank players get when they ask for no difficulty. */
const around = 3

/** All problems that fit a wish, the easiest first. */
export function problemsFor({ problemIds, difficulty, knowledgeTag, collection }: Wish, rank?: string | null) {
  if (collection) return [] // There are none yet.
  if (problemIds?.length) return problemIds.flatMap((id) => findProblem(problemIdOf(id)) ?? [])
  const grade = gradeOfRank(difficulty)
  if (difficulty && !grade) return []
  const own = grades.indexOf(gradeOfRank(rank) ?? '')
  const near = grade ? [grade] : own < 0 ? grades : grades.slice(Math.max(0, own - around), own + around + 1)
  const fits = (problem: ProblemBody) => !knowledgeTag || tagsOfProblem(problem).some((tag) => tag === knowledgeTag)
  const fitting = (of: readonly string[]) => of.flatMap((each) => [...problemsOf(each).values()]).filter(fits)
  const found = fitting(near)
  return found.length > 0 || grade ? found : fitting(grades)
}

/** What a player knows of a problem decides when it comes again. */
interface Known {
  readonly problem_id: string
  readonly shown_at: Date
  readonly last_was_right: boolean | null
}

/**
 * Puts problems in the order in which a player should meet them: those never seen, then those last got wrong, then what
 * was seen but not answered, then what the player knows, the longest ago first. Among equals chance decides.
 */
export async function inOrderFor(
  { database }: Region,
  playerId: string | undefined,
  problems: readonly ProblemBody[],
): Promise<ProblemBody[]> {
  const rows = playerId
    ? await database.query<Known>(
        `select problem_id, shown_at, last_was_right from problem_progress
         where player_id = $1 and problem_id = any($2::text[])`,
        [playerId, problems.map(({ id }) => id)],
      )
    : []
  const known = new Map(rows.map((row) => [row.problem_id, row]))
  const urgencyOf = ({ id }: ProblemBody) => {
    const row = known.get(id)
    if (!row) return { step: 0, since: 0 }
    return { step: row.last_was_right === null ? 2 : row.last_was_right ? 3 : 1, since: row.shown_at.getTime() }
  }
  return problems
    .map((problem) => ({ problem, ...urgencyOf(problem), chance: Math.random() }))
    .sort((a, b) => a.step - b.step || a.since - b.since || a.chance - b.chance)
    .map(({ problem }) => problem)
}

/** The easiest first, so that a series warms up. */
export function byDifficulty(a: ProblemBody, b: ProblemBody): number {
  const placeOf = ({ id }: ProblemBody) =>
    grades.indexOf(gradeOfId(id)) * 10_000 + Number(id.slice(id.lastIndexOf('-') + 1))
  return placeOf(a) - placeOf(b)
}
