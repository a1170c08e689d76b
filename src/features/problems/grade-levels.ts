import { provider } from '#core/container.ts'
import { isJsonMap, type JsonMap, jsonMapOrEmpty } from '#core/json.ts'
import { type Preferences, preferencesProvider } from '#core/platform/preferences.ts'
import { Snapshots } from '#core/platform/snapshots.ts'
import { type GradeLevel, parseGradeLevel } from '#core/problems/lists.ts'
import { ranksBetween } from '#core/rating/ranks.ts'

/** How many problems each grade has: the build counts them. */
declare const problemCounts: Readonly<Record<string, number>>

/** So that the problems never open empty. */
export const usualGradeLevels: readonly GradeLevel[] = [...ranksBetween('30k', '3d'), '4-6d'].map((level) =>
  parseGradeLevel({ level, totalCount: problemCounts[level] }),
)

function gradeLevelToJson({ progressKnown, solvedCount, remainingCount, ...level }: GradeLevel): JsonMap {
  return { ...level, ...(progressKnown && { solvedCount, remainingCount }) }
}

function gradeLevelsFromJson(json: unknown): readonly GradeLevel[] | undefined {
  const { items } = jsonMapOrEmpty(json)
  if (!Array.isArray(items)) return undefined
  const levels = items
    .filter(isJsonMap)
    .map(parseGradeLevel)
    .filter(({ level }) => level !== '')
  return levels.length > 0 ? levels : undefined
}

/** The grades that the server last told each player. */
export const gradeSnapshots = (preferences: Preferences) =>
  new Snapshots<readonly GradeLevel[]>(preferences, {
    name: 'Problem catalog',
    prefix: 'problems.catalog.level.grade.v1.',
    toJson: (levels) => ({ items: levels.map(gradeLevelToJson) }),
    fromJson: gradeLevelsFromJson,
  })

export const gradeSnapshotsProvider = provider((get) => gradeSnapshots(get(preferencesProvider)))
