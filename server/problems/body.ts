import { readFileSync } from 'node:fs'
import { ranksBetween } from '#core/rating/ranks.ts'

/**
 * A move of the player: its point, whether it is right ('!'), right as well ('+') or wrong ('-'), the opponent's answer,
 * and what the player can do then. Where something is missing, the line ends.
 */
export type Answer = readonly [move: string, verdict: '!' | '+' | '-', reply?: string, answers?: readonly Answer[]]

/** What a problem asks for: stones on the open board, two of them at once, or groups that are shut in. */
export type ProblemKind = 'capture' | 'save' | 'fork' | 'kill' | 'live' | 'race'

/**
 * A problem as it lies in `content/problems`, one on each line of its grade's file. Points are two letters, column and
 * row, from the top left corner. An id is never given to another problem: players' attempts refer to it.
 */
export interface ProblemBody {
  readonly id: string
  /** Counts up when the position or its solution is mended. */
  readonly revision?: number
  readonly size: number
  readonly black: string
  readonly white: string
  readonly toPlay: 'b' | 'w'
  readonly kind: ProblemKind
  /** The stones that are fought for. */
  readonly target: string
  /** Where the fight goes on; empty when the stones are chased on the open board. */
  readonly region: string
  /** What the main line shows. */
  readonly techniques: readonly string[]
  /** What has just happened, by its place in `stories.ts`. */
  readonly story?: string
  readonly tree: readonly Answer[]
}

/** The easiest first. */
export const grades: readonly string[] = [...ranksBetween('30k', '3d'), '4-6d']

export const problemFolder = new URL('../../content/problems/', import.meta.url)

export const gradeOfId = (id: string): string => id.slice(0, id.lastIndexOf('-'))

const read = new Map<string, ReadonlyMap<string, ProblemBody>>()
const none: ReadonlyMap<string, ProblemBody> = new Map()

/** The problems of a grade by their ids. A file is read when somebody first asks for it. */
export function problemsOf(grade: string): ReadonlyMap<string, ProblemBody> {
  const known = read.get(grade)
  if (known || !grades.includes(grade)) return known ?? none
  const lines = readFileSync(new URL(`${grade}.jsonl`, problemFolder), 'utf8').split('\n')
  const bodies = lines.filter(Boolean).map((line) => JSON.parse(line) as ProblemBody)
  const problems = new Map(bodies.map((body) => [body.id, body]))
  read.set(grade, problems)
  return problems
}

export const allProblems = (): ProblemBody[] => grades.flatMap((grade) => [...problemsOf(grade).values()])

export const findProblem = (id: string): ProblemBody | undefined => problemsOf(gradeOfId(id)).get(id)
