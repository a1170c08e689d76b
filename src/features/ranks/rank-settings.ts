import { makeAutoObservable, runInAction } from 'mobx'
import { CurrentRun } from '#core/current-run.ts'
import { Task } from '#core/task.ts'
import type { SessionController } from '#features/account/session.ts'
import { type RankSetupService, type RankSetupState, rankSetupKeys } from './rank-setup.ts'

/** Changes the rank that a player once gave themselves. */
export class RankSettings {
  /** What the server holds; undefined while it loads and when it could not. */
  state: RankSetupState | undefined
  loading = false
  selectedRank: string | undefined
  readonly submitting = new Task()

  private readonly keyFor = rankSetupKeys()
  private readonly loads = new CurrentRun()

  constructor(
    private readonly session: Pick<SessionController, 'refreshViewer'>,
    private readonly setup: Pick<RankSetupService, 'rankSetupState' | 'confirmSelfSelectedRank'>,
  ) {
    makeAutoObservable<this, 'keyFor' | 'loads'>(this, { keyFor: false, loads: false }, { autoBind: true, deep: false })
  }

  start(): () => void {
    void this.load()
    return () => {
      this.submitting.leave()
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
    if (!rank || !state || this.submitting.isRunning) return undefined
    const isDone = await this.submitting.run(async () => {
      const key = this.keyFor(rank, state.rankVersion)
      const changed = await this.setup.confirmSelfSelectedRank(rank, state.rankVersion, key)
      await this.session.refreshViewer()
      runInAction(() => {
        this.selectedRank = undefined
        this.state = changed
      })
    })
    if (isDone) return 'changed'
    if (this.submitting.error === undefined) return undefined
    void this.load()
    return 'failed'
  }
}
