import { makeAutoObservable, runInAction } from 'mobx'
import { clamp } from '#core/clamp.ts'
import type { Get } from '#core/container.ts'
import { type Preferences, preferencesProvider } from '#core/platform/preferences.ts'
import { rankIndex, ranksBetween } from '#core/rating/ranks.ts'
import { type SessionController, sessionControllerProvider } from '#features/account/session.ts'
import type { ProblemSetSettings } from '../payloads.ts'

export const setRanks = ranksBetween('15k', '3d')
export const problemCounts: readonly number[] = [10, 20]
export const noLimit = 0
/** In seconds. */
export const timeLimits: readonly number[] = [noLimit, 300, 600, 900]

type Choice = Required<Omit<ProblemSetSettings, 'title'>>

/** The player's own rank, or the one that comes closest to it. */
function setRankOf(rank: string | undefined): string {
  const index = rankIndex(rank) ?? rankIndex('10k')!
  return setRanks[clamp(index - rankIndex(setRanks[0])!, 0, setRanks.length - 1)]!
}

/** What, how many and for how long: at first as it suits the player, then as they chose it last. */
export class ProblemSetSetup {
  isLoading = true
  choice: Choice

  constructor(
    private readonly preferences: Pick<Preferences, 'readTexts' | 'write'>,
    private readonly session: Pick<SessionController, 'playerId' | 'viewer'>,
  ) {
    this.choice = { rank: setRankOf(session.viewer?.goRank), problemCount: 10, timeLimit: 600 }
    makeAutoObservable(this, {}, { autoBind: true, deep: false })
  }

  start() {
    void this.restore()
    return () => {}
  }

  choose(changes: Partial<Choice>) {
    this.choice = { ...this.choice, ...changes }
  }

  /** What the page with the problems is opened with. */
  begin(title: string): ProblemSetSettings {
    const { rank, problemCount, timeLimit } = this.choice
    this.preferences.write(this.key, [rank, `${problemCount}`, `${timeLimit}`]).catch(() => {})
    return { title, rank, problemCount, timeLimit: timeLimit || undefined }
  }

  private get key() {
    return `problems.set.v1.${this.session.playerId}`
  }

  private async restore() {
    const [rank, problemCount, timeLimit] = (await this.preferences.readTexts(this.key).catch(() => undefined)) ?? []
    const known = <T>(values: readonly T[], text: string | undefined, otherwise: T) =>
      values.find((value) => `${value}` === text) ?? otherwise
    runInAction(() => {
      this.choice = {
        rank: known(setRanks, rank, this.choice.rank),
        problemCount: known(problemCounts, problemCount, this.choice.problemCount),
        timeLimit: known(timeLimits, timeLimit, this.choice.timeLimit),
      }
      this.isLoading = false
    })
  }
}

export const newProblemSetSetup = (get: Get) =>
  new ProblemSetSetup(get(preferencesProvider), get(sessionControllerProvider))
