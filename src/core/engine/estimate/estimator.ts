import { provider } from '../../container.ts'
import { type OfflineEngineLease, type OfflineEngines, offlineEnginesProvider, withEngine } from '../offline-engines.ts'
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
    private readonly engines: Pick<OfflineEngines, 'openBestOfflineEngine' | 'weights'>,
    private readonly catalogue: WeightsCatalogue,
  ) {}

  async estimate(state: AuthoritativeGameState, signal: AbortSignal, tell: TellPreparation): Promise<PositionEstimate> {
    tell({ isPreparing: false })
    try {
      return await this.runOwnershipEstimate(state, signal)
    } catch (error) {
      const isMended =
        error instanceof OfflineEstimateUnavailableException && (await this.ensureEstimateWeights(signal, tell))
      if (!isMended) throw error
    }
    return this.runOwnershipEstimate(state, signal)
  }

  private async runOwnershipEstimate(state: AuthoritativeGameState, signal: AbortSignal): Promise<PositionEstimate> {
    const lease = await this.openEngine(signal)
    if (!lease) throw new OfflineEstimateUnavailableException('没有可用的离线引擎或权重')
    return withEngine(lease, signal, (engine) => estimatePositionOwnership(engine, state, signal))
  }

  private async openEngine(signal: AbortSignal): Promise<OfflineEngineLease | undefined> {
    const giveUp = new AbortController()
    const stop = () => giveUp.abort(signal.reason)
    if (signal.aborted) stop()
    signal.addEventListener('abort', stop)
    const opening = this.engines.openBestOfflineEngine(giveUp.signal)
    try {
      return await within(openingMs, opening, new TimeLimitError('Position estimate engine timed out'), () => {
        giveUp.abort()
        // An engine that comes all the same has nobody left to release it.
        opening.then(
          (late) => late?.release(),
          () => {},
        )
      })
    } finally {
      signal.removeEventListener('abort', stop)
    }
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
    if (!strongest) {
      tell({ isPreparing: false, failure: 'manifestUnavailable' })
      return false
    }
    try {
      tell({ isPreparing: true, progress: 0 })
      await weights.downloadOfflineWeights(strongest, {
        signal,
        onProgress: (progress) => tell({ isPreparing: true, progress }),
      })
      tell({ isPreparing: false })
      return !signal.aborted
    } catch (error) {
      const failure = error instanceof OfflineWeightException ? error.kind : undefined
      tell({ isPreparing: false, failure })
      if (!failure) throw error
      return false
    }
  }
}

export const positionEstimatorProvider = provider(
  (get) => new PositionEstimator(get(offlineEnginesProvider), get(weightsCatalogueProvider)),
)
