import { clamp } from '#core/clamp.ts'
import { isJsonMap, type JsonMap, optionalInt, optionalText, readInt, readList, readMap } from '#core/json.ts'
import { type ProblemSummary, parseProblemSummary } from '#core/problems/lists.ts'
import { rankIndex, ranks } from '#core/rating/ranks.ts'
import type { ProblemAttempt } from '../service.ts'

/** How far a player has come with problems. */
export interface ProgressSummary {
  readonly rank?: string | undefined
  readonly totalSolved: number
  /** Absent when the attempts did not come. */
  readonly totalAttempted?: number | undefined
  /** In days. */
  readonly currentStreak: number
  readonly totalProblems: number
  readonly difficultyProgress: readonly DifficultyProgress[]
  /** The newest first. */
  readonly recentSolved: readonly ProblemSummary[]
}

export interface DifficultyProgress {
  readonly difficulty: string
  readonly total: number
  readonly solved: number
}

export interface LearningSummary {
  readonly streakDays: number
  readonly levels: readonly { readonly level: string; readonly total: number; readonly solved: number }[]
}

export function parseLearningSummary(value: unknown): LearningSummary {
  const map = readMap(value)
  return {
    streakDays: readInt(map.streakDays, 'streakDays'),
    levels: readList(map.levels, 'levels').map((item) => {
      const { level, total, solved } = readMap(item)
      return { level: optionalText(level, 'level') ?? '', total: optionalInt(total) ?? 0, solved: readInt(solved) }
    }),
  }
}

const mostRecent = 6

const keyOf = ({ problemId, problemSlug }: ProblemAttempt) => problemId || problemSlug

const isSolved = ({ result }: ProblemAttempt) => result === 'solved' || result === 'correct'

/** The problems solved last, the newest first. */
export function recentlySolvedKeys(attempts: readonly ProblemAttempt[]): readonly string[] {
  const lastSolved = new Map<string, number>()
  for (const attempt of attempts) {
    const key = keyOf(attempt)
    if (!key || !isSolved(attempt)) continue
    const time = Date.parse(attempt.attemptedAt) || Date.now()
    lastSolved.set(key, Math.max(lastSolved.get(key) ?? 0, time))
  }
  const newestFirst = [...lastSolved].sort(([, a], [, b]) => b - a)
  return newestFirst.slice(0, mostRecent).map(([key]) => key)
}

const solvedForGrade = 10

/** A rough rank for the problems solved: two for each step, from 30 kyu up to the hardest grade that was practised. */
export function progressRankText(solved: number, grades: readonly DifficultyProgress[]): string {
  const practised = grades
    .filter((grade) => grade.solved >= solvedForGrade)
    .map(({ difficulty }) => weakestOf(difficulty))
  return ranks[Math.min(Math.floor(solved / 2), Math.max(0, ...practised))]!
}

/** Of a grade that spans several ranks, as "4-6d", the lowest. */
const weakestOf = (grade: string) => rankIndex(grade.replace(/-\d+/, '')) ?? 0

const firstDifficulties = ['beginner', 'intermediate', 'advanced', 'EASY', 'MEDIUM', 'HARD']
const placeOf = (difficulty: string) => (firstDifficulties.indexOf(difficulty) + 7) % 7

/** What a backend does not count by grades, the problems themselves tell. */
function countByDifficulty(problems: readonly ProblemSummary[], solved: ReadonlySet<string>): DifficultyProgress[] {
  const difficulties = [...new Set(problems.map(({ difficulty }) => difficulty))]
  return difficulties
    .sort((a, b) => placeOf(a) - placeOf(b) || (a < b ? -1 : 1))
    .map((difficulty) => {
      const own = problems.filter((problem) => problem.difficulty === difficulty)
      return {
        difficulty,
        total: own.length,
        solved: own.filter(({ id, slug }) => solved.has(id) || solved.has(slug)).length,
      }
    })
}

export const countsGrades = ({ levels }: LearningSummary) => levels.some(({ total }) => total > 0)

/** `known` are the problems of `recentlySolvedKeys`, as far as they still exist; where no grades are counted, all there are. */
export function buildProgressSummary(
  learning: LearningSummary,
  attempts: readonly ProblemAttempt[] | undefined,
  known: readonly ProblemSummary[],
): ProgressSummary {
  const { levels, streakDays } = learning
  const solvedKeys = new Set((attempts ?? []).filter(isSolved).map(keyOf).filter(Boolean))
  const ofGrades = levels
    .filter(({ level, total }) => level !== '' && total > 0)
    .map(({ level, total, solved }) => ({
      difficulty: level,
      total,
      solved: clamp(solved, 0, total),
    }))
  const difficultyProgress = countsGrades(learning) ? ofGrades : countByDifficulty(known, solvedKeys)
  const sum = (field: 'total' | 'solved') => difficultyProgress.reduce((whole, level) => whole + level[field], 0)
  const keys = recentlySolvedKeys(attempts ?? [])
  return {
    rank: progressRankText(sum('solved'), difficultyProgress),
    totalSolved: sum('solved'),
    totalAttempted: attempts && new Set(attempts.map(keyOf).filter(Boolean)).size,
    currentStreak: streakDays,
    totalProblems: sum('total'),
    difficultyProgress,
    recentSolved: keys.flatMap((key) => known.find(({ id, slug }) => id === key || slug === key) ?? []),
  }
}

export const progressSummaryToJson = (summary: ProgressSummary): JsonMap => ({ ...summary })

export function progressSummaryFromJson(value: unknown): ProgressSummary {
  const map = readMap(value)
  return {
    rank: optionalText(map.rank, 'rank'),
    totalSolved: readInt(map.totalSolved, 'totalSolved'),
    totalAttempted: optionalInt(map.totalAttempted, 'totalAttempted'),
    currentStreak: readInt(map.currentStreak, 'currentStreak'),
    totalProblems: readInt(map.totalProblems, 'totalProblems'),
    difficultyProgress: readList(map.difficultyProgress, 'difficultyProgress')
      .filter(isJsonMap)
      .map(({ difficulty, total, solved }) => ({
        difficulty: optionalText(difficulty) ?? '',
        total: readInt(total),
        solved: readInt(solved),
      })),
    recentSolved: readList(map.recentSolved, 'recentSolved').map(parseProblemSummary),
  }
}
