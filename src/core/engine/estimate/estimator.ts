import { provider } from '../../container.ts'
import { ApiRequestError, isNetworkErrorKind } from '../../net/failure.ts'
import { type OfflineEngines, offlineEnginesProvider } from '../offline-engines.ts'
import { AiPracticeResourceException } from '../practice/failure.ts'
import type { DownloadOptions } from '../practice/model-store.ts'
import { EngineTable, type EngineWish } from '../table.ts'
import { TimeLimitError, within } from '../time-limit.ts'
import { type WeightsCatalogue, weightsCatalogueProvider } from '../weights/catalogue.ts'
import { OfflineWeightException, type OfflineWeightFailure } from '../weights/failure.ts'
import { strongestManifestEntry } from '../weights/manifest.ts'
import type { AuthoritativeGameState } from './game-state.ts'
import { estimatePositionOwnership, type PositionEstimate } from './position-estimate.ts'

/** No engine can be had, or no weights for it. */
export class OfflineEstimateUnavailableException extends Error {
  override name = 'OfflineEstimateUnavailableException'
}

export type PositionEstimatePreparationFailure = OfflineWeightFailure | 'manifestUnavailable'

/** How the weights for an estimate are coming along. */
export interface EstimatePreparation {
  readonly isPreparing: boolean
  readonly progress?: number
  readonly failure?: PositionEstimatePreparationFailure
}

export type TellPreparation = (preparation: EstimatePreparation) => void

const openingMs = 30_000

/** Judges positions with the engine of this device, and gets it the weights when it has none. */
export class PositionEstimator {
  constructor(
    private readonly engines: Pick<OfflineEngines, 'openStrongest' | 'weights'>,
    private readonly catalogue: WeightsCatalogue,
    private readonly fetchPracticeModel: (options: DownloadOptions) => Promise<boolean>,
  ) {}

  async estimate(state: AuthoritativeGameState, signal: AbortSignal, tell: TellPreparation): Promise<PositionEstimate> {
    tell({ isPreparing: false })
    const table = new EngineTable((wish) => this.findEngine(wish), 'Estimate')
    const leave = () => void table.close()
    signal.addEventListener('abort', leave)
    try {
      await this.prepare(table, signal, tell)
      return await estimatePositionOwnership(table, state)
    } finally {
      signal.removeEventListener('abort', leave)
      // An engine that is still busy with what came too late keeps nobody waiting.
      void table.close()
    }
  }

  private async findEngine(wish: EngineWish) {
    const seat = await this.engines.openStrongest(wish)
    if (!seat) throw new OfflineEstimateUnavailableException('没有可用的离线引擎或权重')
    return seat
  }

  private async prepare(table: EngineTable, signal: AbortSignal, tell: TellPreparation): Promise<void> {
    const isReady = () =>
      within(openingMs, table.prepare(), new TimeLimitError('Position estimate engine timed out'), () => table.close())
    if (await isReady()) return
    const isMended =
      table.failure instanceof OfflineEstimateUnavailableException && (await this.ensureEstimateWeights(signal, tell))
    if (!isMended || !(await isReady())) throw table.failure
  }

  /** True when there are weights now that were not there before. */
  private async ensureEstimateWeights(signal: AbortSignal, tell: TellPreparation): Promise<boolean> {
    const { weights } = this.engines
    const manifest = await this.catalogue.latest()
    for (const entry of manifest?.grades ?? []) {
      if ((await weights.offlineWeightState(entry)) === 'ready') return false
    }
    if (signal.aborted) return false
    const strongest = strongestManifestEntry(manifest)
    const options = { signal, onProgress: (progress: number) => tell({ isPreparing: true, progress }) }
    try {
      options.onProgress(0)
      if (strongest) await weights.downloadOfflineWeights(strongest, options)
      else if (!(await this.fetchPracticeModel({ ...options, wifiOnly: await weights.isWifiOnly() }).catch(noModel))) {
        tell({ isPreparing: false, failure: 'manifestUnavailable' })
        return false
      }
      tell({ isPreparing: false })
      return !signal.aborted
    } catch (error) {
      const failure = isOffline(error) ? 'network' : isFileFailure(error) ? error.kind : undefined
      tell({ isPreparing: false, failure })
      if (!failure) throw error
      return false
    }
  }
}

const isFileFailure = (error: unknown): error is OfflineWeightException | AiPracticeResourceException =>
  error instanceof OfflineWeightException || error instanceof AiPracticeResourceException

const isOffline = (error: unknown) => error instanceof ApiRequestError && isNetworkErrorKind(error.kind)

/** Whoever refuses to answer offers nothing. */
function noModel(error: unknown): false {
  if (isFileFailure(error) || isOffline(error)) throw error
  return false
}

export const positionEstimatorProvider = provider(
  (get) =>
    new PositionEstimator(get(offlineEnginesProvider), get(weightsCatalogueProvider), async (options) => {
      const { preparationsProvider } = await import('../practice/prepare.ts')
      return get(preparationsProvider).fetchFirstModel(options)
    }),
)
