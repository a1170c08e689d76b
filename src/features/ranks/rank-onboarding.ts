import { makeAutoObservable, runInAction } from 'mobx'
import type { SessionController } from '#features/account/session.ts'
import { weakestRank } from './rank.ts'
import { type RankSetupService, rankSetupKeys } from './rank-setup.ts'

export type RankChoice = 'known' | 'beginner'

/** A new player's first choice: where to start. */
export class RankOnboarding {
  choice: RankChoice | undefined
  /** What a player who has played before picked; kept while the other choice is looked at. */
  pickedRank: string | undefined
  submitting = false
  failed = false

  private readonly keyFor = rankSetupKeys()

  constructor(
    private readonly session: Pick<SessionController, 'viewer' | 'refreshViewer'>,
    private readonly setup: Pick<RankSetupService, 'confirmSelfSelectedRank'>,
  ) {
    makeAutoObservable<this, 'keyFor'>(this, { keyFor: false }, { autoBind: true, deep: false })
  }

  get rank(): string | undefined {
    return this.choice === 'beginner' ? weakestRank : this.choice && this.pickedRank
  }

  choose(choice: RankChoice) {
    this.choice = choice
    this.failed = false
  }

  pick(rank: string) {
    this.pickedRank = rank
    this.failed = false
  }

  /** Once the player's record names a rank, the app leads them on; whether this request's answer came matters less. */
  async submit() {
    const { rank } = this
    const { viewer } = this.session
    if (!rank || !viewer || this.submitting) return
    this.submitting = true
    this.failed = false
    try {
      const key = this.keyFor(rank, viewer.rankVersion)
      await this.setup.confirmSelfSelectedRank(rank, viewer.rankVersion, key).catch(() => {})
      await this.session.refreshViewer()
    } finally {
      runInAction(() => {
        this.failed = this.session.viewer?.rankConfigured !== true
        this.submitting = false
      })
    }
  }
}
