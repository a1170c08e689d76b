import { makeAutoObservable } from 'mobx'
import { SayableError } from '#core/net/explain.ts'
import type { Preferences } from '#core/platform/preferences.ts'
import { Task } from '#core/task.ts'
import type { SessionController } from '#features/account/session.ts'
import { chosenBoardKey, recommendedBoardSize, weakestRank } from './rank.ts'
import { type RankSetupService, rankSetupKeys } from './rank-setup.ts'

export type RankChoice = 'known' | 'beginner'

/** A new player's first choice: where to start. */
export class RankOnboarding {
  choice: RankChoice | undefined
  /** What a player who has played before picked; kept while the other choice is looked at. */
  pickedRank: string | undefined
  readonly submitting = new Task()

  private readonly keyFor = rankSetupKeys()

  constructor(
    private readonly session: Pick<SessionController, 'viewer' | 'refreshViewer'>,
    private readonly setup: Pick<RankSetupService, 'confirmSelfSelectedRank'>,
    private readonly preferences: Pick<Preferences, 'write'>,
  ) {
    makeAutoObservable<this, 'keyFor'>(this, { keyFor: false }, { autoBind: true, deep: false })
  }

  get rank(): string | undefined {
    return this.choice === 'beginner' ? weakestRank : this.choice && this.pickedRank
  }

  choose(choice: RankChoice) {
    this.choice = choice
    this.submitting.error = undefined
  }

  pick(rank: string) {
    this.pickedRank = rank
    this.submitting.error = undefined
  }

  /** Once the player's record names a rank, the app leads them on; whether this request's answer came matters less. */
  async submit() {
    const { rank } = this
    const { viewer } = this.session
    if (!rank || !viewer) return
    await this.submitting.run(async () => {
      const key = this.keyFor(rank, viewer.rankVersion)
      await this.setup.confirmSelfSelectedRank(rank, viewer.rankVersion, key).catch(() => {})
      // The first game is looked for on the board that was recommended here, maybe on the very page that opens now.
      await this.preferences.write(chosenBoardKey, recommendedBoardSize(rank)).catch(() => {})
      await this.session.refreshViewer()
      if (!this.session.viewer?.rankConfigured) throw new SayableError('couldNotSaveYourRankCheck')
    })
  }
}
