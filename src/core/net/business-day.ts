import { makeAutoObservable, onBecomeObserved, onBecomeUnobserved, runInAction } from 'mobx'
import { clamp } from '../clamp.ts'
import { provider } from '../container.ts'
import { CurrentRun } from '../current-run.ts'
import { optionalText, readDate, readMap } from '../json.ts'
import { type Reconnection, reconnectionProvider } from '../platform/reconnection.ts'
import { type ApiClient, apiClientProvider } from './api-client.ts'
import { gql } from './document.ts'
import { runGraphQlRequest } from './request.ts'

/** The day where the player is, as the backend counts it: what is done once a day begins anew at its end. */
export interface BusinessDay {
  readonly date: string | undefined
  readonly nextResetAt: Date
}

const businessDayOperation = gql`query businessDay { businessDay { date nextResetAt } }`

const shortestPause = 1000
const longestPause = 24 * 60 * 60 * 1000

function parseBusinessDay(value: unknown): BusinessDay {
  const json = readMap(value, 'businessDay')
  return { date: optionalText(json.date, 'date'), nextResetAt: readDate(json.nextResetAt, 'nextResetAt') }
}

/** The present day, loaded while somebody watches `value` and again at every reset. */
export class CurrentBusinessDay {
  value: BusinessDay | undefined
  /** The last question went unanswered. What was known before stays. */
  hasFailed = false

  private isWatched = false
  private pause = shortestPause
  private timer: ReturnType<typeof setTimeout> | undefined
  private readonly loads = new CurrentRun()

  constructor(
    private readonly api: ApiClient,
    reconnection: Reconnection,
  ) {
    makeAutoObservable<this, 'isWatched' | 'pause' | 'timer'>(
      this,
      { isWatched: false, pause: false, timer: false },
      { autoBind: true, deep: false },
    )
    onBecomeObserved(this, 'value', () => {
      this.isWatched = true
      if (!this.value) void this.load()
    })
    onBecomeUnobserved(this, 'value', () => {
      this.isWatched = false
    })
    reconnection.listen(this.discard)
  }

  /** The value may be out of date: another account, a new day. */
  discard() {
    clearTimeout(this.timer)
    this.loads.cancel()
    this.hasFailed = false
    if (this.isWatched) void this.load()
    else this.value = undefined
  }

  private async load() {
    const current = this.loads.begin()
    try {
      const day = await runGraphQlRequest(this.api, businessDayOperation, {
        parse: parseBusinessDay,
      })
      if (!current()) return
      this.awaitReset(day.nextResetAt.getTime() - Date.now())
      runInAction(() => {
        this.value = day
        this.hasFailed = false
      })
    } catch {
      // Whoever watches keeps the last one until the network is back, or the player.
      runInAction(() => {
        this.hasFailed ||= current()
      })
    }
  }

  /** With a device clock that runs ahead every reset seems past: the pauses grow, or the question would never rest. */
  private awaitReset(rest: number) {
    const pause = clamp(rest, this.pause, longestPause)
    this.pause = rest > 0 ? shortestPause : Math.min(this.pause * 2, longestPause)
    this.timer = setTimeout(this.discard, pause)
  }
}

export const currentBusinessDay = provider(
  (get) => new CurrentBusinessDay(get(apiClientProvider), get(reconnectionProvider)),
)
