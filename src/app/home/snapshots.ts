import { provider } from '#core/container.ts'
import type { JsonMap } from '#core/json.ts'
import { type Preferences, preferencesProvider } from '#core/platform/preferences.ts'
import { oneAtATime } from '#core/single-flight.ts'

const prefix = 'home.snapshot.v1.'

/** What the home page showed last, for each player of this device: the next start begins with it. */
export class HomeSnapshots {
  private readonly inTurn = oneAtATime()

  constructor(private readonly preferences: Preferences) {}

  /** Undefined when there is none that can be read. */
  read(part: 'dashboard' | 'daily', scope: string): Promise<unknown> {
    return this.inTurn(async () => {
      try {
        return JSON.parse((await this.preferences.readText(`${prefix}${part}.${scope}`)) ?? 'null') ?? undefined
      } catch (error) {
        console.warn(`Home snapshot read failed: ${error}`)
        return undefined
      }
    })
  }

  write(part: 'dashboard' | 'daily', scope: string, value: JsonMap): Promise<void> {
    return this.inTurn(() => this.preferences.write(`${prefix}${part}.${scope}`, JSON.stringify(value))).catch(
      (error: unknown) => console.warn(`Home snapshot write failed: ${error}`),
    )
  }

  /** Somebody has signed out: nothing stays of anybody. */
  clear(): Promise<void> {
    return this.inTurn(async () => {
      const keys = await this.preferences.keys()
      for (const key of keys.filter((key) => key.startsWith(prefix))) await this.preferences.remove(key)
    }).catch((error: unknown) => console.warn(`Home snapshot clear failed: ${error}`))
  }
}

export const homeSnapshotsProvider = provider((get) => new HomeSnapshots(get(preferencesProvider)))
