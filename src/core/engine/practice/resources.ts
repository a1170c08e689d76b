import { provider } from '../../container.ts'
import { isOffline } from '../../net/explain.ts'
import { type Lifecycle, lifecycleProvider } from '../../platform/lifecycle.ts'
import { type WeightsFiles, weightsFilesProvider } from '../weights/weights-files.ts'
import { type Benchmark, benchmarkProvider } from './benchmark.ts'
import { type BenchmarkRecords, benchmarkRecordsProvider } from './benchmark-record.ts'
import { deviceEligibilityProvider, type ReadDeviceEligibility } from './device.ts'
import type { AiPracticeResourceFailure } from './failure.ts'
import { type KeptPreparations, keptPreparationsProvider } from './kept-preparation.ts'
import { type PracticeModelStore, practiceModelStoreProvider } from './model-store.ts'
import type { AiPracticePolicy, ModelRelease } from './preparation.ts'
import { notTrustedCode, type Preparations, preparationsProvider, releasesOf } from './prepare.ts'
import { type ReleaseCatalogue, releaseCatalogueProvider } from './release-catalogue.ts'
import { type DeviceAiExclusion, evaluateDeviceExclusions, strongestMinimumClass } from './suitability.ts'

export type AiPracticeStartupStatus = 'skipped' | 'failed' | 'managedOnly' | 'prepared'

/** Why practice with the backend's models is not to be had here, as far as a player can do something about it. */
export type PreparationHindrance = AiPracticeResourceFailure | 'untrusted' | 'tooSlow'

export interface PreparationReport {
  readonly status: AiPracticeStartupStatus
  readonly hindrance?: PreparationHindrance | undefined
}

/** Keeps this device ready for practice: fetches models, tries them out, and clears old ones away. */
export class PracticeResources {
  constructor(
    private readonly preparations: Preparations,
    private readonly kept: KeptPreparations,
    private readonly catalogue: ReleaseCatalogue,
    private readonly store: PracticeModelStore,
    private readonly settings: Pick<WeightsFiles, 'isAutomatic' | 'isWifiOnly'>,
    private readonly benchmark: Benchmark,
    private readonly records: BenchmarkRecords,
    private readonly readDevice: ReadDeviceEligibility,
    private readonly lifecycle: Lifecycle,
  ) {}

  /** Goes by the player's settings, unless the player asks for it. */
  async prepareAiPracticeResources(userId: string, force = false): Promise<PreparationReport> {
    if (!force && !(await this.settings.isAutomatic())) return { status: 'skipped' }
    try {
      const wifiOnly = await this.settings.isWifiOnly()
      const { status, policy, readyReleaseIds, code, failure } = await this.preparations.runPreparation(userId, {
        wifiOnly,
      })
      if (!policy) return { status: 'managedOnly', hindrance: code === notTrustedCode ? 'untrusted' : undefined }
      const exclusions = new Set<DeviceAiExclusion>()
      for (const release of releasesOf(policy)) {
        for (const exclusion of await this.examine(policy, release, readyReleaseIds.includes(release.id))) {
          exclusions.add(exclusion)
        }
      }
      const keep = new Set(releasesOf(policy).map(({ id }) => id))
      await this.store.enforcePracticeRetention(keep, await this.catalogue.loadReleaseCatalog())
      const isTooSlow = exclusions.has('benchmarkTooSlow') || exclusions.has('deviceClassBelowMinimum')
      return {
        status: status === 'failed' ? 'failed' : 'prepared',
        hindrance: failure ?? (isTooSlow ? 'tooSlow' : undefined),
      }
    } catch (error) {
      return { status: 'failed', hindrance: isOffline(error) ? 'network' : undefined }
    }
  }

  /** Tries a model out when nothing else speaks against it. */
  private async examine(policy: AiPracticePolicy, release: ModelRelease, isFetched: boolean) {
    const isModelReady = isFetched && (await this.store.verifiedModelPath(release)) !== undefined
    const evaluate = async () =>
      evaluateDeviceExclusions({
        device: await this.readDevice(),
        isInForeground: this.lifecycle.state === 'resumed',
        benchmark: await this.records.loadValidBenchmark(release),
        isModelReady,
        release,
        hasFailedRecently: await this.records.hasRecentNativeFailure(),
        minimumClass: strongestMinimumClass(policy, release.id),
      })
    const exclusions = await evaluate()
    if (exclusions.join() !== 'benchmarkMissing') return exclusions
    await this.benchmark.run(release).catch(() => {})
    return evaluate()
  }

  /** Leaves only what the current player's policy names. */
  async cleanUp(): Promise<void> {
    const policy = (await this.kept.readCurrentCachedPreparation())?.policy
    const keep = new Set(policy ? releasesOf(policy).map(({ id }) => id) : [])
    await this.store.enforcePracticeRetention(keep, await this.catalogue.loadReleaseCatalog(), 1)
  }

  async removeAll(): Promise<void> {
    await this.store.enforcePracticeRetention(new Set(), await this.catalogue.loadReleaseCatalog(), 0)
  }
}

export const practiceResourcesProvider = provider(
  (get) =>
    new PracticeResources(
      get(preparationsProvider),
      get(keptPreparationsProvider),
      get(releaseCatalogueProvider),
      get(practiceModelStoreProvider),
      get(weightsFilesProvider),
      get(benchmarkProvider),
      get(benchmarkRecordsProvider),
      get(deviceEligibilityProvider),
      get(lifecycleProvider),
    ),
)
