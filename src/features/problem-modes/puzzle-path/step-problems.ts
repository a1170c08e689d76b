import type { AppUiLocale } from '#core/l10n/locale.ts'
import type { LessonRunCounts } from '#features/lessons/lesson-complete-dialog.tsx'
import type { PuzzleOutcome } from '#features/lessons/puzzle-complete-dialog.tsx'
import { puzzleProgressKey } from '#features/lessons/puzzles/puzzle-set-player.ts'

/** What a step's page reads of the parts of a lesson. */
interface LessonPart {
  readonly question?: unknown
}

/** How the free practice of a step is cut into groups. */
export interface PracticeGroups {
  readonly groupSize: number
  readonly groupCount: number
}

const isProblem = ({ question }: LessonPart) => question != null

/** What the main lesson of a step plays: its problems, or everything when it has none. */
export function mainLessonProblems<Part extends LessonPart>(parts: readonly Part[]): readonly Part[] {
  const problems = parts.filter(isProblem)
  return problems.length > 0 ? problems : parts
}

export function practiceGroupProblems<Part extends LessonPart>(
  parts: readonly Part[],
  { groupSize, groupCount }: PracticeGroups,
  index: number,
): readonly Part[] {
  const problems = parts.filter(isProblem)
  if (groupSize <= 0 || groupCount <= 0 || groupSize * groupCount !== problems.length) {
    throw new Error('Published practice group is incomplete')
  }
  return problems.slice(index * groupSize, (index + 1) * groupSize)
}

/** Groups that nobody has touched yet come first. */
export function practiceGroupOrder(count: number, touched: ReadonlySet<number>): readonly number[] {
  const groups = Array.from({ length: count }, (_, index) => index)
  return [...groups.filter((group) => !touched.has(group)), ...groups.filter((group) => touched.has(group))]
}

/** What the answers to a step's problems are kept under; without a group those of its lesson. */
export function stepProgressKey(
  { scope }: { readonly scope: string },
  group: number | undefined,
  locale: AppUiLocale,
  slug: string,
): string {
  return puzzleProgressKey(`${scope}:${group === undefined ? 'teaching' : `practice:${group}`}`, locale, slug)
}

export function outcomeOf({ independent, withHints, revealed }: LessonRunCounts): PuzzleOutcome {
  if (independent + withHints + revealed <= 0) return 'other'
  if (withHints + revealed === 0) return 'allIndependent'
  return revealed > 0 ? 'reviewRevealed' : 'withHints'
}
