import { makeAutoObservable, reaction, runInAction } from 'mobx'
import { provider } from '#core/container.ts'
import { CurrentRun } from '#core/current-run.ts'
import { FormatError, jsonMapOrEmpty, jsonMapsIn } from '#core/json.ts'
import { type ApiClient, apiClientProvider } from '#core/net/api-client.ts'
import { type CurrentBusinessDay, currentBusinessDay } from '#core/net/business-day.ts'
import { gql } from '#core/net/document.ts'
import { runGraphQlRequest } from '#core/net/request.ts'
import { type Lifecycle, lifecycleProvider } from '#core/platform/lifecycle.ts'
import { type Preferences, preferencesProvider } from '#core/platform/preferences.ts'
import { type SessionController, sessionControllerProvider } from '#features/account/session.ts'
import { type GoldService, goldFeaturesProvider } from '#features/gold/gold-service.ts'
import { isEarned, type MedalEntry, type MedalSnapshot, parseMedalSnapshot } from './medal.ts'

const fields = `catalogVersion progressVersion loginStatisticsSince businessTimeZone earnedCount totalCount pendingSync
  medals { id category order nameKey descriptionKey assetKey target current state awardId awardedAt qualifiedAt isNew }`

/** A backend that knows nothing of coins knows no medals for learning either, and refuses to be asked for them. */
const operations = (knowsLearning: boolean) => {
  const choice = knowsLearning ? 'includeLearningStreak: true' : ''
  const all = choice && `(${choice})`
  return {
    recordDay: gql`mutation recordMedalActiveDay { recordMedalActiveDay${all} { ${fields} } }`,
    sync: gql`mutation syncMedalProgress { syncMedalProgress${all} { ${fields} } }`,
    acknowledge: gql`mutation acknowledgeMedalAwards($awardIds: [ID!]!) {
      acknowledgeMedalAwards(awardIds: $awardIds ${choice}) { ${fields} }
    }`,
  }
}
const withLearning = operations(true)
const withoutLearning = operations(false)

const everyHalfHour = 30 * 60_000

/** What the device keeps of a player's medals. */
const keysOf = (userId: string) => ({
  snapshot: `medals-v1.${userId}`,
  announced: `medals-v1.${userId}.announced`,
  syncedDay: `medals-v1.${userId}.syncedDay`,
})

/** The medals of the player who is here: shown at once from the device, and counted by the backend. */
export class Medals {
  snapshot: MedalSnapshot | undefined
  loading = false
  /** What is shown comes from the device, or could not be renewed. */
  stale = false

  /** Awards that were announced on this device; undefined until that is known. */
  private announced: ReadonlySet<string> | undefined
  /** On a new device nothing that was won long ago is news. */
  private isFirstEver = false
  private readonly acknowledging = new Set<string>()
  private readonly players = new CurrentRun()
  private isCurrent = () => false
  /** Whose medals these are. */
  private owner: string | undefined
  private running: Promise<boolean> | undefined
  private knowsLearning = false

  constructor(
    private readonly api: ApiClient,
    private readonly session: Pick<SessionController, 'viewer'>,
    private readonly preferences: Preferences,
    private readonly day: Pick<CurrentBusinessDay, 'value'>,
    private readonly lifecycle: Lifecycle,
    private readonly goldFeatures: GoldService['features'],
  ) {
    makeAutoObservable(this, {}, { autoBind: true, deep: false })
  }

  private get userId() {
    return this.session.viewer?.id
  }

  start(): () => void {
    const timer = setInterval(this.recordActiveDayIfNeeded, everyHalfHour)
    const stops = [
      // As one text: the same day heard once more is no new one.
      reaction(() => `${this.userId} ${this.day.value?.date}`, this.recordActiveDayIfNeeded, { fireImmediately: true }),
      // What earns coins may also bring a medal nearer; a step of the path does so when the day's coins are earned, too.
      this.api.answers.listen(({ operation, data }) => {
        const hasEarned = operation === 'settleMyGoldRewards' && jsonMapsIn(jsonMapOrEmpty(data).rewards).length > 0
        if (hasEarned || operation === 'completeKnowledgeMapLesson') void this.refresh()
      }),
      this.lifecycle.listen((state) => {
        if (state === 'resumed') void this.recordActiveDayIfNeeded()
      }),
    ]
    return () => {
      clearInterval(timer)
      for (const stop of stops) stop()
      this.players.cancel()
    }
  }

  /** A page may ask before anything else runs. */
  private follow() {
    if (this.owner === this.userId) return
    this.owner = this.userId
    this.isCurrent = this.players.begin()
    this.snapshot = undefined
    this.announced = undefined
    this.running = undefined
    this.loading = false
    this.stale = false
    this.acknowledging.clear()
  }

  /** The backend counts the days on which a player was here. */
  async recordActiveDayIfNeeded(): Promise<void> {
    this.follow()
    const { userId, isCurrent } = this
    const date = this.day.value?.date
    if (!userId || !date || this.lifecycle.state !== 'resumed') return
    await this.loadKept(userId)
    const { syncedDay } = keysOf(userId)
    if ((await this.preferences.readText(syncedDay).catch(() => undefined)) === date) return
    // What is asked for already may not count the day.
    await this.running
    if ((await this.refresh(true)) && isCurrent()) await this.preferences.write(syncedDay, date).catch(() => {})
  }

  /** Asks how far the player is; answers whether that came. Whoever asks meanwhile hears of the same. */
  refresh(isActiveDay = false): Promise<boolean> {
    this.follow()
    this.running ??= this.sync(isActiveDay)
    return this.running
  }

  private async operations() {
    this.knowsLearning ||= await this.goldFeatures().then(
      () => true,
      () => false,
    )
    return this.knowsLearning ? withLearning : withoutLearning
  }

  private async sync(isActiveDay: boolean): Promise<boolean> {
    const { userId, isCurrent } = this
    if (!userId) return false
    this.loading = true
    let isDone = false
    try {
      const [{ recordDay, sync }] = await Promise.all([this.operations(), this.loadKept(userId)])
      if (isActiveDay && isCurrent()) await runGraphQlRequest(this.api, recordDay, { parse: (value) => value })
      if (isCurrent()) {
        const answer = await runGraphQlRequest(this.api, sync, { parse: (value) => value })
        if (isCurrent()) this.apply(userId, answer)
        isDone = true
      }
    } catch (error) {
      console.warn(`The medals did not come: ${error}`)
    }
    if (isCurrent()) {
      runInAction(() => {
        this.stale = !isDone
        this.loading = false
        this.running = undefined
      })
    }
    return isDone
  }

  private apply(userId: string, answer: unknown) {
    const snapshot = parseMedalSnapshot(answer)
    if (snapshot.progressVersion < (this.snapshot?.progressVersion ?? -1)) return
    if (this.isFirstEver) {
      this.markAnnounced(snapshot.medals)
      this.isFirstEver = false
    }
    this.snapshot = snapshot
    this.stale = false
    void this.preferences.write(keysOf(userId).snapshot, JSON.stringify(answer)).catch(() => {})
  }

  /** What an earlier run of the app has left. */
  private async loadKept(userId: string) {
    if (this.announced) return
    const { isCurrent, preferences } = this
    const keys = keysOf(userId)
    const [text, announced] = await Promise.all([
      preferences.readText(keys.snapshot),
      preferences.readTexts(keys.announced),
    ])
    if (!isCurrent() || this.announced) return
    let kept: MedalSnapshot | undefined
    try {
      kept = text === undefined ? undefined : parseMedalSnapshot(JSON.parse(text))
    } catch (error) {
      if (!(error instanceof FormatError || error instanceof SyntaxError)) throw error
      void preferences.remove(keys.snapshot).catch(() => {})
    }
    runInAction(() => {
      this.isFirstEver = text === undefined && announced === undefined
      this.announced = new Set(announced)
      if (!kept || this.snapshot) return
      this.snapshot = kept
      this.stale = true
    })
  }

  /** Won since the player last heard of medals. */
  get pendingAnnouncements(): readonly MedalEntry[] {
    const { announced, snapshot } = this
    if (!announced || !snapshot) return []
    return snapshot.medals.filter(({ isNew, awardId }) => isNew && awardId && !announced.has(awardId))
  }

  markAnnounced(medals: readonly MedalEntry[]) {
    const { userId } = this
    if (!userId) return
    this.announced = new Set([...(this.announced ?? []), ...medals.flatMap(({ awardId }) => awardId ?? [])])
    void this.preferences.write(keysOf(userId).announced, [...this.announced]).catch(() => {})
  }

  /** The player has looked at these. */
  async acknowledge(medals: readonly MedalEntry[]) {
    const { userId, isCurrent, acknowledging } = this
    const awardIds = medals
      .filter((medal) => isEarned(medal) && medal.isNew)
      .flatMap(({ awardId }) => awardId ?? [])
      .filter((id) => !acknowledging.has(id))
    if (!userId || awardIds.length === 0) return
    for (const id of awardIds) acknowledging.add(id)
    try {
      const answer = await runGraphQlRequest(this.api, (await this.operations()).acknowledge, {
        variables: { awardIds },
        parse: (value) => value,
      })
      if (isCurrent()) runInAction(() => this.apply(userId, answer))
    } catch {
      // They stay new, and are told again when the player next looks.
    } finally {
      for (const id of awardIds) acknowledging.delete(id)
    }
  }
}

export const medalsProvider = provider(
  (get) =>
    new Medals(
      get(apiClientProvider),
      get(sessionControllerProvider),
      get(preferencesProvider),
      get(currentBusinessDay),
      get(lifecycleProvider),
      get(goldFeaturesProvider),
    ),
)
