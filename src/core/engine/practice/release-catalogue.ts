import { provider } from '../../container.ts'
import { readList, readMap } from '../../json.ts'
import { type Preferences, preferencesProvider } from '../../platform/preferences.ts'
import { type ModelRelease, parseModelRelease } from './preparation.ts'

const key = 'ai_practice.model_release_catalog.v1'

/** Every release that this device has ever been told of, the oldest first. */
export class ReleaseCatalogue {
  constructor(private readonly preferences: Preferences) {}

  async loadReleaseCatalog(): Promise<readonly ModelRelease[]> {
    const text = await this.preferences.readText(key)
    if (text === undefined) return []
    try {
      return readList(JSON.parse(text)).map((release) => parseModelRelease(readMap(release)))
    } catch {
      await this.preferences.remove(key)
      return []
    }
  }

  async mergeIntoCatalog(releases: readonly ModelRelease[]): Promise<void> {
    const merged = new Map([...(await this.loadReleaseCatalog()), ...releases].map((release) => [release.id, release]))
    await this.preferences.write(key, JSON.stringify([...merged.values()]))
  }
}

export const releaseCatalogueProvider = provider((get) => new ReleaseCatalogue(get(preferencesProvider)))
