import { provider } from '../../container.ts'
import { type Lifecycle, lifecycleProvider } from '../../platform/lifecycle.ts'
import { type WeightsCatalogue, weightsCatalogueProvider } from './catalogue.ts'
import { type WeightsFiles, weightsFilesProvider } from './weights-files.ts'

const quietMs = 10_000

/** Fetches all weights files in the background while the app is in front. Nobody hears of its failures. */
export class OfflineWeightsPrefetcher {
  private timer: ReturnType<typeof setTimeout> | undefined
  private running: AbortController | undefined

  constructor(
    private readonly catalogue: WeightsCatalogue,
    private readonly files: WeightsFiles,
    private readonly lifecycle: Lifecycle,
  ) {}

  /** Begins once the first view stands, and again after each return to the app; returns what ends it. */
  start(): () => void {
    this.schedule()
    const stopListening = this.lifecycle.listen((state) => (state === 'resumed' ? this.schedule() : this.stop()))
    return () => {
      stopListening()
      this.stop()
    }
  }

  private schedule() {
    clearTimeout(this.timer)
    this.timer = setTimeout(() => void this.pass(), quietMs)
  }

  private stop() {
    clearTimeout(this.timer)
    this.running?.abort('App left foreground')
    this.running = undefined
  }

  private async pass() {
    if (this.running) return
    const running = new AbortController()
    this.running = running
    const { signal } = running
    try {
      const manifest = (await this.files.isAutomatic()) ? await this.catalogue.latest() : undefined
      const done = new Set<string>()
      for (const entry of manifest?.grades ?? []) {
        if (signal.aborted) break
        if (!done.has(entry.file)) await this.files.downloadOfflineWeights(entry, { signal })
        done.add(entry.file)
      }
    } catch {
      // The next pass goes on from here.
    } finally {
      if (this.running === running) this.running = undefined
    }
  }
}

export const offlineWeightsPrefetcherProvider = provider(
  (get) =>
    new OfflineWeightsPrefetcher(get(weightsCatalogueProvider), get(weightsFilesProvider), get(lifecycleProvider)),
)
