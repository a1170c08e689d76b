import { provider } from '#core/container.ts'
import { type Preferences, preferencesProvider } from '#core/platform/preferences.ts'
import { type ProgressSummary, progressSummaryFromJson, progressSummaryToJson } from './summary.ts'

const prefix = 'progress.snapshot.v1.'

/** The last progress of each player, so that their page can show it at once. */
export class ProgressSnapshots {
  private readonly known = new Map<string, ProgressSummary>()
  /** Counts what is written and cleared: who read meanwhile has read something old. */
  private changes = 0
  private writing: Promise<unknown> = Promise.resolve()

  constructor(private readonly preferences: Preferences) {}

  cached(key: string): ProgressSummary | undefined {
    return this.known.get(key)
  }

  async read(key: string): Promise<ProgressSummary | undefined> {
    const before = this.changes
    try {
      await this.writing
      const text = await this.preferences.readText(prefix + key)
      if (this.changes !== before) return this.known.get(key)
      if (text === undefined) return undefined
      const summary = progressSummaryFromJson(JSON.parse(text))
      this.known.set(key, summary)
      return summary
    } catch (error) {
      console.warn(`Progress snapshot read failed: ${error}`)
      return undefined
    }
  }

  write(key: string, summary: ProgressSummary): Promise<unknown> {
    this.known.set(key, summary)
    return this.queue(() => this.preferences.write(prefix + key, JSON.stringify(progressSummaryToJson(summary))))
  }

  /** The player has signed out. */
  clear(): Promise<unknown> {
    this.known.clear()
    return this.queue(async () => {
      const keys = await this.preferences.keys()
      await Promise.all(keys.filter((key) => key.startsWith(prefix)).map((key) => this.preferences.remove(key)))
    })
  }

  private queue(change: () => Promise<unknown>) {
    this.changes++
    this.writing = this.writing
      .then(change)
      .catch((error: unknown) => console.warn(`Progress snapshot write failed: ${error}`))
    return this.writing
  }
}

export const progressSnapshotsProvider = provider((get) => new ProgressSnapshots(get(preferencesProvider)))
