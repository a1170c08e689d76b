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
  /** Nobody gets it any more, except who has it among the mistakes or in a series that has begun. */
  readonly withdrawn?: true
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
  /** What the opponent has just done, by its name in `stories.ts`, and where. */
  readonly story?: string
  readonly last?: string
  readonly tree: readonly Answer[]
}

/** The easiest first. */
export const grades: readonly string[] = [...ranksBetween('30k', '3d'), '4-6d']

export const problemFolder = new URL('../../content/problems/', import.meta.url)

export const gradeOfId = (id: string): string => id.slice(0, id.lastIndexOf('-'))

type Problems = ReadonlyMap<string, ProblemBody>

interface Grade {
  readonly all: Problems
  readonly current: Problems
}

const read = new Map<string, Grade>()
const none: Grade = { all: new Map(), current: new Map() }

/** A file is read when somebody first asks for it. */
function readGrade(grade: string): Grade {
  const known = read.get(grade)
  if (known || !grades.includes(grade)) return known ?? none
  const lines = readFileSync(new URL(`${grade}.jsonl`, problemFolder), 'utf8').split('\n')
  const bodies = lines.filter(Boolean).map((line) => JSON.parse(line) as ProblemBody)
  const byId = (problems: readonly ProblemBody[]) => new Map(problems.map((body) => [body.id, body]))
  const problems = { all: byId(bodies), current: byId(bodies.filter(({ withdrawn }) => !withdrawn)) }
  read.set(grade, problems)
  return problems
}

/** The problems that players of a grade get, by their ids. */
export const problemsOf = (grade: string): Problems => readGrade(grade).current

/** Everything that was ever handed out, the withdrawn problems too. */
export const allProblems = (): ProblemBody[] => grades.flatMap((grade) => [...readGrade(grade).all.values()])

export const findProblem = (id: string): ProblemBody | undefined => readGrade(gradeOfId(id)).all.get(id)
