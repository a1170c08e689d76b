import { makeAutoObservable, runInAction } from 'mobx'
import { CurrentRun } from '#core/current-run.ts'
import type { SessionController } from '#features/account/session.ts'
import { type RankSetupService, type RankSetupState, rankSetupKeys } from './rank-setup.ts'

/** Changes the rank that a player once gave themselves. */
export class RankSettings {
  /** What the server holds; undefined while it loads and when it could not. */
  state: RankSetupState | undefined
  loading = false
  selectedRank: string | undefined
  submitting = false

  private readonly keyFor = rankSetupKeys()
  private readonly loads = new CurrentRun()
  private closed = false

  constructor(
    private readonly session: Pick<SessionController, 'refreshViewer'>,
    private readonly setup: Pick<RankSetupService, 'rankSetupState' | 'confirmSelfSelectedRank'>,
  ) {
    makeAutoObservable<this, 'keyFor' | 'loads' | 'closed'>(
      this,
      { keyFor: false, loads: false, closed: false },
      { autoBind: true, deep: false },
    )
  }

  start(): () => void {
    this.closed = false
    void this.load()
    return () => {
      this.closed = true
      this.loads.cancel()
    }
  }

  async load() {
    const isCurrent = this.loads.begin()
    this.state = undefined
    this.loading = true
    const state = await this.setup.rankSetupState().catch(() => undefined)
    if (!isCurrent()) return
    runInAction(() => {
      this.state = state
      this.loading = false
    })
  }

  select(rank: string) {
    this.selectedRank = rank
  }

  /** Answers what to tell the player, if they are still here. A refused change loads what the server holds. */
  async submit(): Promise<'changed' | 'failed' | undefined> {
    const { selectedRank: rank, state } = this
    if (!rank || !state || this.submitting) return undefined
    this.submitting = true
    try {
      const key = this.keyFor(rank, state.rankVersion)
      const changed = await this.setup.confirmSelfSelectedRank(rank, state.rankVersion, key)
      await this.session.refreshViewer()
      if (this.closed) return undefined
      runInAction(() => {
        this.selectedRank = undefined
        this.state = changed
      })
      return 'changed'
    } catch {
      if (this.closed) return undefined
      void this.load()
      return 'failed'
    } finally {
      runInAction(() => {
        this.submitting = false
      })
    }
  }
}
