import { makeAutoObservable, reaction, runInAction } from 'mobx'
import { Alarm } from '#core/alarm.ts'
import { provider } from '#core/container.ts'
import { CurrentRun } from '#core/current-run.ts'
import { hexadecimal, randomBytes } from '#core/ids.ts'
import { isJsonMap } from '#core/json.ts'
import { type ApiClient, apiClientProvider } from '#core/net/api-client.ts'
import type { AnswerName } from '#core/net/document.ts'
import { type Preferences, preferencesProvider } from '#core/platform/preferences.ts'
import { type Reconnection, reconnectionProvider } from '#core/platform/reconnection.ts'
import { oneAtATime } from '#core/single-flight.ts'
import { type SessionController, sessionControllerProvider } from '#features/account/session.ts'
import { outdate } from '#ui/answer.ts'
import { queryClientProvider } from '#ui/query-client.ts'
import { earnsProgress } from './earning.ts'
import { type GoldService, goldFeaturesProvider, goldServiceProvider, type Milestone } from './gold-service.ts'

/** Where milestones are celebrated. */
export interface Celebrations {
  /** Observable: the player is in the middle of nothing, least of all of another celebration. */
  readonly isFree: boolean
  show(milestone: Milestone): void
}

interface Services {
  readonly gold: Pick<GoldService, 'settle' | 'claimMilestone'>
  readonly features: GoldService['features']
  readonly api: Pick<ApiClient, 'answers'>
  readonly session: Pick<SessionController, 'viewer'>
  readonly preferences: Preferences
  readonly reconnection: Reconnection
  readonly outdate: (...names: readonly AnswerName[]) => void
}

const firstPause = 15_000
const longestPause = 15 * 60_000
const rewardsOnPage = 20
const arrival = 700

const earnsGold = (operation: string, data: unknown) =>
  earnsProgress(operation, data) ||
  // It does not tell whether the answer was right.
  operation === 'submitProblemAttempt' ||
  (operation === 'submitChallengeStage' && isJsonMap(data) && Number(data.beanReward) > 0)

/**
 * Hears from the backend what a player's learning has earned, and celebrates each milestone once, on one device. The
 * coins are in the wallet before anybody asks.
 */
export class GoldRewards {
  private pending: readonly Milestone[] = []
  private pause = firstPause
  /** Days in a row grow also where a player gets no coins for it any more. */
  private hasLearnt = false
  /** Names this run of the app, so that no other one shows the same. */
  private readonly presentationId = hexadecimal(randomBytes(16))
  private readonly retry = new Alarm()
  private readonly accounts = new CurrentRun()
  private isCurrent = () => false
  private readonly inTurn = oneAtATime()

  constructor(private readonly services: Services) {
    makeAutoObservable(this, {}, { autoBind: true, deep: false })
  }

  start(celebrations: Celebrations): () => void {
    const { session, api, reconnection } = this.services
    const stops = [
      reaction(() => session.viewer?.id, this.followAccount, { fireImmediately: true }),
      api.answers.listen(({ operation, data }) => {
        if (!earnsGold(operation, data)) return
        this.hasLearnt = true
        void this.settle()
      }),
      // Another device may have earned something, or the backend lets less be shown, or more.
      reconnection.listen(() => {
        this.services.outdate('gold-features')
        void this.settle()
      }),
      reaction(
        () => (celebrations.isFree ? this.pending[0] : undefined),
        (milestone) => milestone && void this.present(milestone, celebrations),
        // The page that they come back to has to be there first.
        { delay: arrival },
      ),
    ]
    return () => {
      this.followAccount()
      for (const stop of stops) stop()
    }
  }

  private followAccount(id?: string) {
    this.isCurrent = this.accounts.begin()
    this.retry.clear()
    this.pause = firstPause
    this.pending = []
    if (id) void this.settle()
  }

  /** Something may have been earned. */
  settle(): Promise<void> {
    const { isCurrent } = this
    const id = this.services.session.viewer?.id
    this.retry.clear()
    return this.inTurn(async () => {
      if (!id || !isCurrent()) return
      try {
        await this.settleFor(id, isCurrent)
        this.pause = firstPause
      } catch {
        if (isCurrent()) this.tryLater()
      }
    })
  }

  private async settleFor(id: string, isCurrent: () => boolean) {
    const { gold, features, preferences, outdate } = this.services
    if (!(await features()).goldWallet) return
    const key = `gold.v1.${id}.cursor`
    let cursor = await preferences.readText(key)
    let granted = 0
    for (;;) {
      const before = cursor
      const page = await gold.settle(before)
      if (!isCurrent()) return
      cursor = page.cursor
      granted += page.granted
      if (page.rewardCount === rewardsOnPage && cursor !== before) continue
      await preferences.write(key, cursor)
      if (!isCurrent()) return
      if (granted > 0) outdate('gold', 'gold-history', 'home')
      else if (this.hasLearnt) outdate('home')
      this.hasLearnt = false
      runInAction(() => {
        this.pending = page.milestones
      })
      return
    }
  }

  /** Each time later than the last. */
  private tryLater() {
    this.retry.set(this.pause, () => void this.settle())
    this.pause = Math.min(2 * this.pause, longestPause)
  }

  private async present(milestone: Milestone, celebrations: Celebrations) {
    const { isCurrent } = this
    const { gold } = this.services
    const isMine = await gold.claimMilestone(milestone.eventKey, this.presentationId, false).catch(() => false)
    const wasShown = isMine && (await this.shown()).includes(milestone.eventKey)
    if (!isCurrent()) return
    if (!isMine) this.tryLater()
    // The answer to what this device told before was lost.
    else if (wasShown) void this.tellPresented(milestone)
    else if (celebrations.isFree) celebrations.show(milestone)
    // A game has begun meanwhile.
    else return this.tryLater()
    runInAction(() => {
      this.pending = this.pending.filter((other) => other !== milestone)
    })
  }

  private get shownKey() {
    return `gold.v1.${this.services.session.viewer?.id}.shownMilestones`
  }

  private async shown(): Promise<readonly string[]> {
    return (await this.services.preferences.readTexts(this.shownKey).catch(() => undefined)) ?? []
  }

  /** The player has seen it: no device shows it again. */
  async presented(milestone: Milestone): Promise<void> {
    const { eventKey } = milestone
    const shown = await this.shown()
    if (!shown.includes(eventKey)) {
      await this.services.preferences.write(this.shownKey, [...shown, eventKey]).catch(() => {})
    }
    await this.tellPresented(milestone)
  }

  /** The page was closed before anybody could see it. */
  missed(): void {
    this.tryLater()
  }

  private async tellPresented({ eventKey }: Milestone) {
    const { isCurrent } = this
    const isTold = await this.services.gold.claimMilestone(eventKey, this.presentationId, true).catch(() => false)
    if (!isTold && isCurrent()) this.tryLater()
  }
}

export const goldRewardsProvider = provider(
  (get) =>
    new GoldRewards({
      gold: get(goldServiceProvider),
      features: get(goldFeaturesProvider),
      api: get(apiClientProvider),
      session: get(sessionControllerProvider),
      preferences: get(preferencesProvider),
      reconnection: get(reconnectionProvider),
      outdate: (...names) => void outdate(get(queryClientProvider), ...names),
    }),
)
