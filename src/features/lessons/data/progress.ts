import { makeAutoObservable, observable, runInAction } from 'mobx'
import { Alarm } from '#core/alarm.ts'
import { provider } from '#core/container.ts'
import { isJsonMap, type JsonMap, optionalList, optionalMap, readOrNothing, readText, textForm } from '#core/json.ts'
import { type Files, filesProvider } from '#core/platform/files.ts'
import { type Preferences, preferencesProvider } from '#core/platform/preferences.ts'
import { type SessionController, sessionControllerProvider } from '#features/account/session.ts'

/** Where somebody stands in a lesson. */
export interface LearningProgressRecord {
  /** What it is kept under: see `LearningProgressStore.keyOf`. */
  readonly slug: string
  readonly stepIndex: number
  /** How many steps the lesson has. */
  readonly total: number
  readonly completed: boolean
  readonly updatedAtMs: number
  readonly completedSegmentIds: readonly string[]
  /** How each question was solved: "independent", "assisted" or "revealed". */
  readonly practiceQuality: Readonly<Record<string, string>>
}

const storeKey = 'learn_interactive_progress_v1'
const backupKey = `${storeKey}.unreadable`
const writeAfter = 400

function readRecord(slug: string, value: unknown): LearningProgressRecord | undefined {
  const map: JsonMap = isJsonMap(value) ? value : {}
  const whole = (given: unknown, otherwise = 0) => {
    if (Number.isInteger(given)) return given as number
    return typeof given === 'string' && /^[+-]?\d+$/.test(given.trim()) ? Number(given) : otherwise
  }
  return readOrNothing(() => ({
    slug,
    stepIndex: whole(map.stepIndex),
    total: whole(map.total),
    completed: map.completed === true,
    updatedAtMs: whole(map.updatedAtMs, Date.now()),
    completedSegmentIds: (optionalList(map.completedSegmentIds) ?? []).map((id) => readText(id)),
    practiceQuality: Object.fromEntries(
      Object.entries(optionalMap(map.practiceQuality) ?? {}).map(([id, quality]) => [id, textForm(quality)]),
    ),
  }))
}

/** In the order that is stored. */
const written = ({
  practiceQuality,
  completedSegmentIds,
  slug,
  stepIndex,
  total,
  completed,
  updatedAtMs,
}: LearningProgressRecord) => ({
  practiceQuality,
  completedSegmentIds,
  slug,
  stepIndex,
  total,
  completed,
  updatedAtMs,
})

/**
 * How far everybody on this device has come in each lesson. There is one for the whole app, and only what has changed is
 * written: two windows lose nothing.
 *
 *     const progress = useService(learningProgressProvider)
 *     progress.of('forest-01')?.completed                    // observable; of the player who is here
 *     progress.save({ slug: progress.keyOf('forest-01'), … })
 *     await progress.flush()                                 // throws when the device refuses
 */
export class LearningProgressStore {
  private readonly records = observable.map<string, LearningProgressRecord>({}, { deep: false })
  private readonly changed = new Set<string>()
  private readonly alarm = new Alarm()
  private loaded: Promise<void> | undefined

  constructor(
    private readonly preferences: Preferences,
    private readonly files: Pick<Files, 'inTurn'>,
    private readonly session: Pick<SessionController, 'playerId'>,
  ) {
    makeAutoObservable<this, 'changed' | 'alarm' | 'loaded'>(
      this,
      { changed: false, alarm: false, loaded: false },
      { autoBind: true, deep: false },
    )
  }

  /** Each player of a device has their own progress. */
  keyOf(slug: string): string {
    const { playerId } = this.session
    return playerId ? `${playerId}:${slug}` : slug
  }

  /** What was learnt before the player had a name counts as theirs. */
  of(slug: string): LearningProgressRecord | undefined {
    return this.get(this.keyOf(slug)) ?? this.get(slug)
  }

  get(key: string): LearningProgressRecord | undefined {
    return this.records.get(key)
  }

  /** Reads the device once. */
  load(): Promise<void> {
    this.loaded ??= this.read().then(({ records }) => this.take(records))
    return this.loaded
  }

  /** Another window may have gone on since. */
  async reload(): Promise<void> {
    await this.load()
    this.take((await this.read()).records)
  }

  private take(records: readonly LearningProgressRecord[]) {
    runInAction(() => {
      for (const record of records) if (!this.changed.has(record.slug)) this.records.set(record.slug, record)
    })
  }

  /** Written a moment later, so that steps in a row are written once. */
  save(record: LearningProgressRecord): void {
    this.records.set(record.slug, record)
    this.changed.add(record.slug)
    this.alarm.set(writeAfter, () => void this.flush().catch(() => {}))
  }

  /** Writes now, and fails when the device does not take it. */
  async flush(): Promise<void> {
    this.alarm.clear()
    await this.files.inTurn(storeKey, async () => {
      const keys = [...this.changed]
      if (keys.length === 0) return
      const { stored, text } = await this.read()
      if (!stored && text) await this.preferences.write(backupKey, text)
      const changes = keys.map((key) => [key, written(this.records.get(key)!)] as const)
      this.changed.clear()
      try {
        await this.preferences.write(storeKey, JSON.stringify({ ...stored, ...Object.fromEntries(changes) }))
      } catch (cause) {
        for (const key of keys) this.changed.add(key)
        throw new Error('Lesson progress could not be saved', { cause })
      }
    })
  }

  /** What cannot be read is left as it is, and out of the way of everything else. */
  private async read() {
    const text = await this.preferences.readText(storeKey).catch(() => undefined)
    let stored: JsonMap | undefined
    try {
      const value: unknown = JSON.parse(text ?? '{}')
      if (isJsonMap(value)) stored = value
    } catch {}
    const records = Object.entries(stored ?? {}).flatMap(([slug, value]) => readRecord(slug, value) ?? [])
    return { text, stored, records }
  }
}

export const learningProgressProvider = provider(
  (get) => new LearningProgressStore(get(preferencesProvider), get(filesProvider), get(sessionControllerProvider)),
)
