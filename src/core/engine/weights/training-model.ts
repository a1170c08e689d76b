import { provider } from '../../container.ts'
import { type WeightsCatalogue, weightsCatalogueProvider } from './catalogue.ts'
import { type OfflineWeightsEntry, strongestManifestEntry } from './manifest.ts'
import { type WeightsFiles, weightsFilesProvider } from './weights-files.ts'

export type TrainingModelStatus = 'ready' | 'needsDownload' | 'unavailable'

export interface TrainingModel {
  readonly path: string
  readonly elo: number
  readonly visits: number
}

/** The one model that training games are played with: the strongest there is. */
export class TrainingModels {
  constructor(
    private readonly catalogue: WeightsCatalogue,
    private readonly files: WeightsFiles,
  ) {}

  /** The model to get; `fresh` asks the backend first. */
  async strongestOfflineEntry(fresh = true): Promise<OfflineWeightsEntry | undefined> {
    const { catalogue } = this
    return strongestManifestEntry(await (fresh ? catalogue.latest() : catalogue.loadStoredOfflineWeightsManifest()))
  }

  async trainingModelStatus(entry: OfflineWeightsEntry | undefined): Promise<TrainingModelStatus> {
    if (!entry) return 'unavailable'
    return (await this.files.offlineWeightState(entry)) === 'ready' ? 'ready' : 'needsDownload'
  }

  /** The model to play with; nothing when it is not ready. Never waits for the network. */
  async trainingModel(): Promise<TrainingModel | undefined> {
    const entry = await this.strongestOfflineEntry(false)
    if (!entry || (await this.trainingModelStatus(entry)) !== 'ready') return undefined
    const path = await this.files.existingWeightsPath(entry.file)
    return path ? { path, elo: entry.elo, visits: entry.visits } : undefined
  }
}

export const trainingModelsProvider = provider(
  (get) => new TrainingModels(get(weightsCatalogueProvider), get(weightsFilesProvider)),
)
