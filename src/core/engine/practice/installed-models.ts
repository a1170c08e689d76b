import { provider } from '../../container.ts'
import type { StoredWeights } from '../weights/weights-files.ts'
import { type PracticeModelStore, practiceModelStoreProvider } from './model-store.ts'
import type { ModelRelease } from './preparation.ts'
import { type ReleaseCatalogue, releaseCatalogueProvider } from './release-catalogue.ts'

/** A model for an engine. It stays on the device until it is given free. */
export interface HeldModel {
  readonly path: string
  giveFree(): void
}

/** The practice models that are whole on this device. */
export class InstalledModels {
  constructor(
    private readonly catalogue: ReleaseCatalogue,
    private readonly store: PracticeModelStore,
  ) {}

  async list(): Promise<readonly ModelRelease[]> {
    const ready: ModelRelease[] = []
    for (const release of await this.catalogue.loadReleaseCatalog()) {
      if ((await this.store.modelFileState(release)) === 'ready') ready.push(release)
    }
    return ready
  }

  async stored(): Promise<StoredWeights> {
    const releases = await this.list()
    return { count: releases.length, bytes: releases.reduce((sum, { byteSize }) => sum + byteSize, 0) }
  }

  /** What an engine may open when it has nothing else. */
  async firstVerifiedPracticeModel(): Promise<HeldModel | undefined> {
    for (const release of await this.list()) {
      const giveFree = this.store.hold(release)
      const path = await this.store.verifiedModelPath(release)
      if (path) return { path, giveFree }
      giveFree()
    }
    return undefined
  }
}

export const installedModelsProvider = provider(
  (get) => new InstalledModels(get(releaseCatalogueProvider), get(practiceModelStoreProvider)),
)
