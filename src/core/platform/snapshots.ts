import { oneAtATime } from '../single-flight.ts'
import type { Preferences } from './preferences.ts'

interface SnapshotForm<T> {
  /** What the log calls them. */
  readonly name: string
  /** Of the keys under which they lie. */
  readonly prefix: string
  readonly toJson: (value: T) => unknown
  /** Undefined or an error for what is of no use. */
  readonly fromJson: (json: unknown) => T | undefined
}

/** What was shown last, for each player of this device: the next start begins with it. Failures are nobody's trouble. */
export class Snapshots<T> {
  private readonly known = new Map<string, T>()
  private readonly inTurn = oneAtATime()

  constructor(
    private readonly preferences: Preferences,
    private readonly form: SnapshotForm<T>,
  ) {}

  /** Tells them from all others. */
  get prefix(): string {
    return this.form.prefix
  }

  /** What this run has read or written already. */
  cached(owner: string): T | undefined {
    return this.known.get(owner)
  }

  /** What an earlier run has left, unless this one has learnt better. */
  async read(owner: string): Promise<T | undefined> {
    const { prefix, fromJson } = this.form
    await this.quietly('read', async () => {
      const text = await this.preferences.readText(prefix + owner)
      const stored = text === undefined ? undefined : fromJson(JSON.parse(text))
      if (stored !== undefined && !this.known.has(owner)) this.known.set(owner, stored)
    })
    return this.known.get(owner)
  }

  write(owner: string, value: T): Promise<void> {
    const { prefix, toJson } = this.form
    this.known.set(owner, value)
    return this.quietly('write', () => this.preferences.write(prefix + owner, JSON.stringify(toJson(value))))
  }

  /** Somebody has signed out: nothing stays of anybody. */
  clear(): Promise<void> {
    this.known.clear()
    return this.quietly('clear', async () => {
      // Who was still reading has put it back.
      this.known.clear()
      const keys = await this.preferences.keys()
      for (const key of keys) if (key.startsWith(this.form.prefix)) await this.preferences.remove(key)
    })
  }

  private quietly(what: string, act: () => Promise<void>): Promise<void> {
    const { name } = this.form
    return this.inTurn(act).catch((error: unknown) => console.warn(`${name} snapshot ${what} failed: ${error}`))
  }
}
