import { provider } from '../../container.ts'
import { type ApiClient, apiClientProvider } from '../../net/api-client.ts'
import { type ClientIdentity, clientIdentityProvider } from '../../net/client-identity.ts'
import { runGraphQlRequest } from '../../net/request.ts'
import { deviceEligibilityProvider, type ReadDeviceEligibility } from './device.ts'
import { AiPracticeResourceException, type AiPracticeResourceFailure } from './failure.ts'
import { type InstalledModels, installedModelsProvider } from './installed-models.ts'
import { type KeptPreparations, keptPreparationsProvider } from './kept-preparation.ts'
import { type DownloadOptions, type PracticeModelStore, practiceModelStoreProvider } from './model-store.ts'
import { type TrustedPolicyKeys, trustedPolicyKeysProvider, verifyPolicy } from './policy.ts'
import {
  type AiPracticePolicy,
  type AiPracticePreparation,
  aiPracticePreparationOperation,
  type ModelRelease,
  type ModelTransport,
  parseAiPracticePreparation,
} from './preparation.ts'
import { type ReleaseCatalogue, releaseCatalogueProvider } from './release-catalogue.ts'

/** What a preparation has come to. Only `managedOnly` has no policy. */
export interface PreparationOutcome {
  readonly status: 'resourcesReady' | 'verified' | 'failed' | 'managedOnly'
  readonly policy?: AiPracticePolicy
  readonly readyReleaseIds: readonly string[]
  readonly code?: string
  readonly failure?: AiPracticeResourceFailure
}

export const notTrustedCode = 'AI_PRACTICE_PREPARATION_NOT_TRUSTED'

export const releasesOf = ({ plans }: AiPracticePolicy): readonly ModelRelease[] => [
  ...new Map(plans.map(({ modelRelease }) => [modelRelease.id, modelRelease])).values(),
]

/** Where a release can be fetched at this time. */
const transportOf = ({ modelTransports }: AiPracticePreparation, { id }: ModelRelease): ModelTransport | undefined => {
  const transport = modelTransports.findLast(({ modelReleaseId }) => modelReleaseId === id)
  return transport && Date.now() < transport.expiresAt.getTime() ? transport : undefined
}

/** Asks the backend which models this device shall have, and fetches them. */
export class Preparations {
  constructor(
    private readonly api: ApiClient,
    private readonly identity: ClientIdentity,
    private readonly readDevice: ReadDeviceEligibility,
    private readonly keys: TrustedPolicyKeys,
    private readonly kept: KeptPreparations,
    private readonly catalogue: ReleaseCatalogue,
    private readonly store: PracticeModelStore,
    private readonly installed: InstalledModels,
  ) {}

  async runPreparation(userId: string, options: DownloadOptions): Promise<PreparationOutcome> {
    const preparation = await this.fetchAiPracticePreparation()
    const policy = this.acceptedPolicy(preparation)
    if (!policy) {
      await this.kept.clearCachedPreparation(userId)
      return { status: 'managedOnly', readyReleaseIds: [], code: preparation.reason ?? notTrustedCode }
    }
    await this.kept.keep(userId, preparation)
    const releases = releasesOf(policy)
    await this.catalogue.mergeIntoCatalog(releases)
    const readyReleaseIds: string[] = []
    for (const release of releases) {
      if (!(await this.store.verifiedModelPath(release))) {
        const transport = transportOf(preparation, release)
        if (!transport) {
          const code = preparation.reason ?? 'AI_PRACTICE_MODEL_TRANSPORT_MISSING'
          return { status: 'verified', policy, readyReleaseIds, code }
        }
        try {
          await this.store.downloadModelRelease(release, transport, options)
        } catch (error) {
          if (!(error instanceof AiPracticeResourceException)) throw error
          return { status: 'failed', policy, readyReleaseIds, code: error.kind, failure: error.kind }
        }
      }
      readyReleaseIds.push(release.id)
    }
    return { status: 'resourcesReady', policy, readyReleaseIds }
  }

  /** Gets one model, the first that is to be had, for a device that has nothing to play with. */
  async fetchFirstModel(options: DownloadOptions): Promise<boolean> {
    const preparation = await this.fetchAiPracticePreparation()
    const policy = this.acceptedPolicy(preparation)
    for (const release of policy ? releasesOf(policy) : []) {
      const transport = transportOf(preparation, release)
      if (!transport) continue
      await this.catalogue.mergeIntoCatalog([release])
      await this.store.downloadModelRelease(release, transport, options)
      return (await this.store.verifiedModelPath(release)) !== undefined
    }
    return false
  }

  /** A policy counts while it is current, not called off, and signed by somebody whom this build believes. */
  private acceptedPolicy({ availability, policy }: AiPracticePreparation): AiPracticePolicy | undefined {
    if (availability !== 'READY' || !policy || policy.emergencyDisabled) return undefined
    return Date.now() < policy.expiresAt.getTime() && verifyPolicy(this.keys, policy) ? policy : undefined
  }

  private async fetchAiPracticePreparation(): Promise<AiPracticePreparation> {
    const [{ clientVersion }, device, installed] = await Promise.all([
      this.identity.load(),
      this.readDevice(),
      this.installed.list(),
    ])
    const [abi] = device.supportedAbis
    if (!abi) throw new Error('This device runs no engine')
    const installedModelReleaseIds = installed.map(({ id }) => id)
    const client = { appVersion: clientVersion, platform: 'ANDROID', abi, deviceClass: null, installedModelReleaseIds }
    return runGraphQlRequest(this.api, aiPracticePreparationOperation, {
      variables: { input: { client } },
      parse: parseAiPracticePreparation,
    })
  }
}

export const preparationsProvider = provider(
  (get) =>
    new Preparations(
      get(apiClientProvider),
      get(clientIdentityProvider),
      get(deviceEligibilityProvider),
      get(trustedPolicyKeysProvider),
      get(keptPreparationsProvider),
      get(releaseCatalogueProvider),
      get(practiceModelStoreProvider),
      get(installedModelsProvider),
    ),
)
