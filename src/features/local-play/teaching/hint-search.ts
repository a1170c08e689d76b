import { makeAutoObservable, runInAction } from 'mobx'
import type { Line } from '#core/engine/analysis.ts'

const longest = 45_000

/** Looks for good moves when the player asks, and shows them when the player asks once more. */
export class HintSearch {
  stage: 'none' | 'running' | 'ready' | 'revealed' = 'none'
  /** Shown or not. */
  found: readonly Line[] = []
  private running: AbortController | undefined

  constructor(private readonly interrupt: () => void) {
    makeAutoObservable(this, {}, { autoBind: true, deep: false })
  }

  get shown(): readonly Line[] {
    return this.stage === 'revealed' ? this.found : []
  }

  /** Tells what came of it. A search that takes too long has found nothing. */
  async run(look: (signal: AbortSignal) => Promise<readonly Line[]>): Promise<'found' | 'nothing' | 'cancelled'> {
    const search = new AbortController()
    const { signal } = search
    const timer = setTimeout(() => search.abort('late'), longest)
    signal.addEventListener('abort', this.interrupt)
    this.running = search
    this.stage = 'running'
    const found = await look(signal).catch(() => [])
    clearTimeout(timer)
    if (this.running !== search) return 'cancelled'
    runInAction(() => {
      this.running = undefined
      this.found = signal.aborted ? [] : found
      this.stage = this.found.length ? 'ready' : 'none'
    })
    if (this.found.length) return 'found'
    return signal.aborted && signal.reason !== 'late' ? 'cancelled' : 'nothing'
  }

  cancel(): void {
    this.running?.abort()
  }

  reveal(): void {
    this.stage = 'revealed'
  }

  /** The position is another one: what was found for it no longer holds. */
  clear(): void {
    this.cancel()
    this.running = undefined
    this.found = []
    this.stage = 'none'
  }
}
