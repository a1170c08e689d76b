import { provider } from '#core/container.ts'
import { isJsonMap, type JsonMap } from '#core/json.ts'
import { type Preferences, preferencesProvider } from '#core/platform/preferences.ts'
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

export const defaultGradeLevels: readonly GradeLevel[] = Object.entries(usualCounts).map(([level, totalCount]) =>
  parseGradeLevel({ level, totalCount }),
)

const storageKey = (scope: string) => `problems.catalog.level.grade.v1.${scope.trim() || 'default'}`

function gradeLevelToJson({ progressKnown, solvedCount, remainingCount, ...level }: GradeLevel): JsonMap {
  return { ...level, ...(progressKnown && { solvedCount, remainingCount }) }
}

export function decodeGradeCatalogSnapshot(text: string | undefined): readonly GradeLevel[] | undefined {
  if (!text) return undefined
  try {
    const snapshot: unknown = JSON.parse(text)
    if (!isJsonMap(snapshot) || !Array.isArray(snapshot.items)) return undefined
    return snapshot.items
      .filter(isJsonMap)
      .map(parseGradeLevel)
      .filter(({ level }) => level !== '')
  } catch {
    return undefined
  }
}

/** The last grades that the server told, so that the problems never open empty. A scope is one backend or account. */
export class GradeCatalogCache {
  private readonly levels = new Map<string, readonly GradeLevel[]>()

  constructor(private readonly preferences: Preferences) {}

  cachedGradeLevels(scope: string): readonly GradeLevel[] {
    return this.levels.get(storageKey(scope)) ?? defaultGradeLevels
  }

  hasCachedGradeLevels(scope: string): boolean {
    return this.levels.has(storageKey(scope))
  }

  /** What an earlier run has stored, unless this one has learnt better meanwhile. */
  async readGradeCatalogSnapshot(scope: string): Promise<readonly GradeLevel[] | undefined> {
    const key = storageKey(scope)
    try {
      const before = this.levels.get(key)
      const stored = decodeGradeCatalogSnapshot(await this.preferences.readText(key))
      if (!stored?.length) return undefined
      if (this.levels.get(key) === before) this.levels.set(key, stored)
      return this.levels.get(key)
    } catch (error) {
      console.warn(`Problem catalog snapshot read failed: ${error}`)
      return undefined
    }
  }

  async writeGradeCatalogSnapshot(scope: string, levels: readonly GradeLevel[]): Promise<void> {
    if (levels.length === 0) return
    const key = storageKey(scope)
    this.levels.set(key, levels)
    try {
      await this.preferences.write(key, JSON.stringify({ items: levels.map(gradeLevelToJson) }))
    } catch (error) {
      console.warn(`Problem catalog snapshot write failed: ${error}`)
    }
  }
}

export const gradeCatalogCacheProvider = provider((get) => new GradeCatalogCache(get(preferencesProvider)))
