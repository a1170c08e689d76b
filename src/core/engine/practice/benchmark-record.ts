import { provider } from '../../container.ts'
import { FormatError, parseIsoDate, readMap, trimmedText } from '../../json.ts'
import { type Preferences, preferencesProvider } from '../../platform/preferences.ts'
import type { ModelRelease } from './preparation.ts'

/** How fast this device was with a model. */
export interface BenchmarkRecord {
  readonly modelReleaseId: string
  readonly engineVersion: string
  readonly benchmarkRevision: string
  readonly elapsedBucket: string
  readonly measuredAt: Date
}

/** Another task would give other times. */
export const benchmarkRevision = 'fixed-9x9-v2'

const dayMs = 86_400_000

/** Times below the limit, and the highest class of device that they allow. */
const buckets = [
  { name: 'LT_250_MS', below: 250, tierCap: 3 },
  { name: 'MS_250_499', below: 500, tierCap: 2 },
  { name: 'MS_500_999', below: 1000, tierCap: 1 },
  { name: 'MS_1000_1999', below: 2000, tierCap: 1 },
  { name: 'MS_2000_3499', below: 3500, tierCap: 1 },
  { name: 'MS_3500_5999', below: 6000, tierCap: 1 },
  { name: 'GTE_6000_MS', below: Infinity, tierCap: 0 },
]

export const bucketForElapsed = (milliseconds: number): string =>
  buckets.find(({ below }) => Math.floor(milliseconds) < below)!.name

export const tierCapForBucket = (name: string): number => buckets.find((bucket) => bucket.name === name)?.tierCap ?? 0

export function isBenchmarkValid(record: BenchmarkRecord, release: ModelRelease, now = Date.now()): boolean {
  const age = now - record.measuredAt.getTime()
  return (
    record.modelReleaseId === release.id &&
    record.engineVersion === release.engineVersion &&
    record.benchmarkRevision === benchmarkRevision &&
    age >= 0 &&
    age <= 7 * dayMs
  )
}

const keyOf = ({ id }: ModelRelease) => `ai_practice.benchmark.v1.${encodeURIComponent(id)}`
const failureKey = 'ai_practice.native_failure.v1'

/** What this device has shown of itself: how fast it was, and whether the engine failed on it of late. */
export class BenchmarkRecords {
  constructor(private readonly preferences: Preferences) {}

  async loadValidBenchmark(release: ModelRelease): Promise<BenchmarkRecord | undefined> {
    const text = await this.preferences.readText(keyOf(release))
    if (text === undefined) return undefined
    try {
      const record = parseBenchmark(JSON.parse(text))
      return isBenchmarkValid(record, release) ? record : undefined
    } catch {
      await this.remove(release)
      return undefined
    }
  }

  keep(release: ModelRelease, record: BenchmarkRecord): Promise<void> {
    return this.preferences.write(keyOf(release), JSON.stringify(record))
  }

  remove(release: ModelRelease): Promise<void> {
    return this.preferences.remove(keyOf(release))
  }

  recordNativeFailure(): Promise<void> {
    return this.preferences.write(failureKey, new Date().toISOString())
  }

  async hasRecentNativeFailure(): Promise<boolean> {
    const failedAt = parseIsoDate(await this.preferences.readText(failureKey))
    if (!failedAt) return false
    const age = Date.now() - failedAt.getTime()
    if (age >= 0 && age <= dayMs) return true
    await this.preferences.remove(failureKey)
    return false
  }
}

function parseBenchmark(value: unknown): BenchmarkRecord {
  const json = readMap(value)
  const measuredAt = parseIsoDate(json.measuredAt)
  if (!measuredAt) throw new FormatError('Invalid AI practice benchmark time')
  const text = (name: string) => {
    const found = trimmedText(json[name])
    if (found === undefined) throw new FormatError(`Missing ${name}`)
    return found
  }
  return {
    modelReleaseId: text('modelReleaseId'),
    engineVersion: text('engineVersion'),
    benchmarkRevision: text('benchmarkRevision'),
    elapsedBucket: text('elapsedBucket'),
    measuredAt,
  }
}

export const benchmarkRecordsProvider = provider((get) => new BenchmarkRecords(get(preferencesProvider)))
