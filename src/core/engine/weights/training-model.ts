import { provider } from '../../container.ts'
import { type WeightsCatalogue, weightsCatalogueProvider } from './catalogue.ts'
import { type OfflineWeightsEntry, strongestManifestEntry } from './manifest.ts'
import { type WeightsFiles, weightsFilesProvider } from './weights-files.ts'

export type TrainingModelStatus = 'ready' | 'needsDownload' | 'unavailable'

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
}

export const trainingModelsProvider = provider(
  (get) => new TrainingModels(get(weightsCatalogueProvider), get(weightsFilesProvider)),
)
