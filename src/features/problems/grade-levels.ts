import { provider } from '#core/container.ts'
import { isJsonMap, type JsonMap, jsonMapOrEmpty } from '#core/json.ts'
import { type Preferences, preferencesProvider } from '#core/platform/preferences.ts'
import { Snapshots } from '#core/platform/snapshots.ts'
import { type GradeLevel, parseGradeLevel } from '#core/problems/lists.ts'

/** How many problems each grade has, as far as the app can know before it has asked. */
const usualCounts: Readonly<Record<string, number>> = {
  '30k': 692,
  '29k': 696,
  '28k': 1092,
  '27k': 1089,
  '26k': 879,
  '25k': 877,
  '24k': 1238,
  '23k': 1223,
  '22k': 1034,
  '21k': 987,
  '20k': 1400,
  '19k': 1412,
  '18k': 1303,
  '17k': 1315,
  '16k': 1762,
  '15k': 1754,
  '14k': 1540,
  '13k': 1555,
  '12k': 1895,
  '11k': 1919,
  '10k': 2571,
  '9k': 2549,
  '8k': 2128,
  '7k': 2139,
  '6k': 2158,
  '5k': 2127,
  '4k': 2028,
  '3k': 2033,
  '2k': 2322,
  '1k': 2320,
  '1d': 4167,
  '2d': 4669,
  '3d': 4934,
  '4-6d': 6053,
}

/** So that the problems never open empty. */
export const usualGradeLevels: readonly GradeLevel[] = Object.entries(usualCounts).map(([level, totalCount]) =>
  parseGradeLevel({ level, totalCount }),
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
