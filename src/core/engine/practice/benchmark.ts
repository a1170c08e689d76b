import { provider } from '../../container.ts'
import { type Files, filesProvider } from '../../platform/files.ts'
import { type Lifecycle, lifecycleProvider } from '../../platform/lifecycle.ts'
import type { EngineClient } from '../engine-client.ts'
import { type EngineLock, engineLockProvider } from '../engine-lock.ts'
import { engineWorkerProvider, type StartWorker, spawnEngine } from '../spawn-engine.ts'
import { TimeLimitError, within } from '../time-limit.ts'
import {
  type BenchmarkRecord,
  type BenchmarkRecords,
  benchmarkRecordsProvider,
  benchmarkRevision,
  bucketForElapsed,
} from './benchmark-record.ts'
import { type PracticeModelStore, practiceModelStoreProvider } from './model-store.ts'
import type { ModelRelease } from './preparation.ts'

const taskMs = 20_000

/** Times a small task of the engine with a model, to know what this device may be asked for. */
export class Benchmark {
  constructor(
    private readonly store: PracticeModelStore,
    private readonly records: BenchmarkRecords,
    private readonly files: Files,
    private readonly lock: EngineLock,
    private readonly startWorker: StartWorker,
    private readonly lifecycle: Lifecycle,
  ) {}

  /** Whatever goes wrong keeps the engine from being offered here for a day. */
  async run(release: ModelRelease): Promise<BenchmarkRecord> {
    const path = await this.store.verifiedModelPath(release)
    const model = path && (await this.files.open(path))
    if (!model) throw new Error('Verified model is not ready')
    const giveFree = this.store.hold(release)
    try {
      const { engineVersion, elapsedMs } = await this.measure(model)
      if (engineVersion !== release.engineVersion) {
        await this.records.remove(release)
        throw new Error('Native engine version does not match model release')
      }
      const record: BenchmarkRecord = {
        modelReleaseId: release.id,
        engineVersion,
        benchmarkRevision,
        elapsedBucket: bucketForElapsed(elapsedMs),
        measuredAt: new Date(),
      }
      await this.records.keep(release, record)
      return record
    } catch (error) {
      await this.records.recordNativeFailure()
      throw error
    } finally {
      giveFree()
    }
  }

  private async measure(model: Blob) {
    if (!this.isInForeground) throw new Error('AI practice benchmark requires the foreground')
    // A game may hold the engine for long: that says nothing about the device.
    const turn = await this.lock.acquire()
    const startedAt = performance.now()
    let engine: EngineClient | undefined
    const stopListening = this.lifecycle.listen(() => engine?.interrupt())
    try {
      engine = await spawnEngine(this.startWorker, model)
      await this.solve(engine)
      if (!this.isInForeground) throw new Error('AI practice benchmark left the foreground')
      return { engineVersion: engine.version, elapsedMs: performance.now() - startedAt }
    } finally {
      stopListening()
      await engine?.dispose()
      turn.release()
    }
  }

  private async solve(engine: EngineClient) {
    await engine.reset(9, 'chinese', 7.5)
    await engine.play('black', { column: 2, row: 2 })
    await engine.play('white', { column: 6, row: 6 })
    await engine.play('black', { column: 2, row: 6 })
    const timeout = new TimeLimitError('AI practice benchmark timed out')
    await within(taskMs, engine.analyse('white', 2, { seconds: 3 }), timeout, () => engine.interrupt())
  }

  get isInForeground(): boolean {
    return this.lifecycle.state === 'resumed'
  }
}

export const benchmarkProvider = provider(
  (get) =>
    new Benchmark(
      get(practiceModelStoreProvider),
      get(benchmarkRecordsProvider),
      get(filesProvider),
      get(engineLockProvider),
      get(engineWorkerProvider),
      get(lifecycleProvider),
    ),
)
