import { provider } from '../../container.ts'
import { type ApiClient, apiClientProvider } from '../../net/api-client.ts'
import { gql } from '../../net/document.ts'
import { runGraphQlRequest } from '../../net/request.ts'
import { type Preferences, preferencesProvider } from '../../platform/preferences.ts'
import { singleFlight } from '../../single-flight.ts'
import { defaultOfflineAiGrades, type OfflineAiGradeTable } from './grades.ts'
import {
  gradeTableOf,
  normalizeOfflineWeights,
  type OfflineWeightsManifest,
  parseOfflineWeightsManifest,
} from './manifest.ts'

/** Goes out in this very text, white space included. */
const offlineWeightsOperation = gql`    query offlineWeights {
      offlineWeights {
        version
        grades { level elo visits file bytes sha256 url }
      }
    }
  `
const storedKey = 'offline_ai_manifest'
const freshMs = 600_000

/** Knows which weights files there are: from the backend, else from the last time that it answered. */
export class WeightsCatalogue {
  private fetched: { readonly manifest: OfflineWeightsManifest; readonly at: number } | undefined

  constructor(
    private readonly api: ApiClient,
    private readonly preferences: Preferences,
  ) {}

  /** The manifest that callers work with; nothing when there has never been one. */
  async latest(): Promise<OfflineWeightsManifest | undefined> {
    return (await this.getOfflineWeightsManifest()) ?? (await this.loadStoredOfflineWeightsManifest())
  }

  async getOfflineWeightsManifest(): Promise<OfflineWeightsManifest | undefined> {
    if (this.fetched && Date.now() - this.fetched.at < freshMs) return this.fetched.manifest
    return this.fetchOfflineWeightsManifest()
  }

  private readonly fetchOfflineWeightsManifest = singleFlight(async () => {
    const manifest = await runGraphQlRequest(this.api, offlineWeightsOperation, {
      auth: false,
      parse: (answer) => parseOfflineWeightsManifest(normalizeOfflineWeights(answer)),
    }).catch(() => undefined)
    if (!manifest) return undefined
    this.fetched = { manifest, at: Date.now() }
    // With the device's storage full it is known until the app is closed.
    await this.preferences.write(storedKey, JSON.stringify(manifest)).catch(() => {})
    return manifest
  })

  async loadStoredOfflineWeightsManifest(): Promise<OfflineWeightsManifest | undefined> {
    if (this.fetched) return this.fetched.manifest
    try {
      const text = await this.preferences.readText(storedKey)
      return text === undefined ? undefined : parseOfflineWeightsManifest(JSON.parse(text))
    } catch {
      return undefined
    }
  }

  /** The strengths to play at, without asking the backend. */
  async loadOfflineAiGradeTable(): Promise<OfflineAiGradeTable> {
    const manifest = await this.loadStoredOfflineWeightsManifest()
    return manifest ? gradeTableOf(manifest) : defaultOfflineAiGrades
  }
}

export const weightsCatalogueProvider = provider(
  (get) => new WeightsCatalogue(get(apiClientProvider), get(preferencesProvider)),
)
