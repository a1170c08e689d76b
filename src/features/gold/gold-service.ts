import { provider } from '#core/container.ts'
import {
  type JsonMap,
  jsonMapOrEmpty,
  jsonMapsIn,
  readDate,
  readIntForm,
  readList,
  readMap,
  readText,
  textForm,
} from '#core/json.ts'
import { type ApiClient, apiClientProvider } from '#core/net/api-client.ts'
import { gql, type Operation } from '#core/net/document.ts'
import { ApiRequestError, apiErrorBody } from '#core/net/failure.ts'
import { runGraphQlRequest } from '#core/net/request.ts'
import { type SessionController, sessionControllerProvider } from '#features/account/session.ts'
import { keptAnswer } from '#ui/answer.ts'
import { queryClientProvider } from '#ui/query-client.ts'

const goldEconomyFeatures = gql`query goldEconomyFeatures {
  goldEconomyFeatures { goldWallet streakFreeze boardThemeShop }
}`
const initializeCoachGoldWallet = gql`mutation initializeCoachGoldWallet {
  initializeCoachGoldWallet { wallet { balance } }
}`
const coachGoldHistory = gql`query coachGoldHistory($before: String) {
  coachGoldHistory(limit: 20, before: $before) {
    nextCursor entries { id delta entryType sourceRef reason createdAt }
  }
}`
/** For backends that know no `coachGoldHistory`. */
const coachGoldLedger = gql`query coachGoldLedger($before: Long) {
  coachGoldLedger(limit: 20, beforeWalletVersion: $before) {
    id delta walletVersion entryType sourceRef createdAt
  }
}`
const learningSummary = gql`query learningSummary { learningSummary { streakDays recentActivity { day } } }`
const learningSummaryWithCards = gql`query learningSummary {
  learningSummary { streakDays recentActivity { day } streakFreeze { held maxHeld price state protectedDays } }
}`
const settleMyGoldRewards = gql`mutation settleMyGoldRewards($after: String) {
  settleMyGoldRewards(after: $after) {
    cursor rewards { eventKey activity granted } pendingMilestones { eventKey granted }
  }
}`.changes('learning-days')
const claimGoldMilestoneCelebration = gql`
  mutation claimGoldMilestoneCelebration($eventKey: ID!, $device: ID!, $presented: Boolean!) {
    claimGoldMilestoneCelebration(eventKey: $eventKey, presentationId: $device, presented: $presented)
  }`

/** What the backend lets the app show of gold. */
export interface GoldFeatures {
  readonly goldWallet: boolean
  readonly streakFreeze: boolean
  readonly boardThemeShop: boolean
}

export interface GoldHistoryEntry {
  readonly id: string
  /** Signed: what was spent is below zero. */
  readonly delta: number
  readonly isPurchase: boolean
  /** What was done, or what was bought. */
  readonly sourceRef: string
  /** Why there was less than usual, or nothing. */
  readonly reason: string | undefined
  readonly createdAt: Date
}

/** The cards that cover days without learning. */
export interface StreakFreeze {
  readonly held: number
  readonly maxHeld: number
  readonly price: number
  /** The streak outlives today though nothing was learned yet. */
  readonly isProtected: boolean
  /** It ends today unless something is learned. */
  readonly isAtRisk: boolean
  readonly protectedDays: ReadonlySet<string>
}

export interface LearningDays {
  readonly streakDays: number
  /** As "2027-01-31". */
  readonly recentActivity: ReadonlySet<string>
  /** Absent where cards are not offered. */
  readonly streakFreeze?: StreakFreeze | undefined
}

/** So many days in a row, which a player is congratulated on. */
export interface Milestone {
  readonly eventKey: string
  readonly days: number
  readonly granted: number
}

export interface Settlement {
  readonly cursor: string
  readonly rewardCount: number
  readonly granted: number
  readonly milestones: readonly Milestone[]
}

/** The newest first. */
interface GoldHistory {
  readonly entries: readonly GoldHistoryEntry[]
  /** Where the next page begins, if there is one. */
  readonly next: string | undefined
}

const entriesOnPage = 20

const isUnknownHistory = (error: unknown) =>
  error instanceof ApiRequestError &&
  jsonMapOrEmpty(apiErrorBody(error).extensions).classification === 'ValidationError' &&
  error.message.includes('coachGoldHistory')

function readEntry(entry: JsonMap): GoldHistoryEntry {
  return {
    id: textForm(entry.id),
    delta: readIntForm(entry.delta, 'delta'),
    isPurchase: entry.entryType === 'PURCHASE',
    sourceRef: readText(entry.sourceRef, 'sourceRef'),
    reason: entry.reason == null ? undefined : readText(entry.reason, 'reason'),
    createdAt: readDate(entry.createdAt, 'createdAt'),
  }
}

function readLearningDays(value: unknown): LearningDays {
  const { streakDays, recentActivity, streakFreeze } = readMap(value)
  return {
    streakDays: readIntForm(streakDays, 'streakDays'),
    recentActivity: new Set(jsonMapsIn(recentActivity).map(({ day }) => readText(day, 'day'))),
    streakFreeze: streakFreeze == null ? undefined : readFreeze(readMap(streakFreeze, 'streakFreeze')),
  }
}

const readFreeze = ({ held, maxHeld, price, state, protectedDays }: JsonMap): StreakFreeze => ({
  held: readIntForm(held, 'held'),
  maxHeld: readIntForm(maxHeld, 'maxHeld'),
  price: readIntForm(price, 'price'),
  isProtected: state === 'PROTECTED',
  isAtRisk: state === 'AT_RISK',
  protectedDays: new Set(Array.isArray(protectedDays) ? protectedDays.map(textForm) : []),
})

/** Nothing for a key that does not end with a number of days. */
function readMilestone({ eventKey, granted }: JsonMap): readonly Milestone[] {
  const key = textForm(eventKey)
  const [, days] = /\.(\d+)$/.exec(key) ?? []
  return days ? [{ eventKey: key, days: Number(days), granted: readIntForm(granted, 'granted') }] : []
}

function readSettlement(value: unknown): Settlement {
  const { cursor, rewards, pendingMilestones } = readMap(value)
  const paid = jsonMapsIn(rewards)
  return {
    cursor: readText(cursor, 'cursor'),
    rewardCount: paid.length,
    granted: paid.reduce((sum, { granted }) => sum + Math.max(0, readIntForm(granted, 'granted')), 0),
    milestones: jsonMapsIn(pendingMilestones).flatMap(readMilestone),
  }
}

/** The player's gold as the backend counts it; the app adds up nothing itself. */
export class GoldService {
  /** The player whose backend has the plain ledger only. */
  private ledgerOnly: string | undefined

  constructor(
    private readonly api: ApiClient,
    private readonly session: Pick<SessionController, 'viewer'>,
  ) {}

  features(): Promise<GoldFeatures> {
    return this.run(goldEconomyFeatures, (value) => {
      const { goldWallet, streakFreeze, boardThemeShop } = readMap(value)
      return {
        goldWallet: goldWallet === true,
        streakFreeze: streakFreeze === true,
        boardThemeShop: boardThemeShop === true,
      }
    })
  }

  /** Opens the wallet when there is none yet. */
  balance(): Promise<number> {
    return this.run(initializeCoachGoldWallet, (value) =>
      readIntForm(readMap(readMap(value).wallet, 'wallet').balance, 'balance'),
    )
  }

  async history(before?: string): Promise<GoldHistory> {
    const player = this.session.viewer?.id
    if (!player || this.ledgerOnly !== player) {
      try {
        return await this.newHistory(before)
      } catch (error) {
        if (before !== undefined || !isUnknownHistory(error)) throw error
        this.ledgerOnly = player
      }
    }
    const parse = (value: unknown) => {
      const entries = readList(value).map((entry) => readMap(entry))
      const next = entries.length === entriesOnPage ? textForm(entries.at(-1)!.walletVersion) : undefined
      return { entries: entries.map(readEntry), next }
    }
    return this.run(coachGoldLedger, parse, { before: before === undefined ? null : readIntForm(before) })
  }

  private newHistory(before?: string): Promise<GoldHistory> {
    const parse = (value: unknown) => {
      const { entries, nextCursor } = readMap(value)
      return {
        entries: jsonMapsIn(entries).map(readEntry),
        next: nextCursor == null ? undefined : textForm(nextCursor),
      }
    }
    return this.run(coachGoldHistory, parse, { before: before ?? null })
  }

  learningDays(withCards: boolean): Promise<LearningDays> {
    return this.run(withCards ? learningSummaryWithCards : learningSummary, readLearningDays)
  }

  settle(after: string | undefined): Promise<Settlement> {
    return this.run(settleMyGoldRewards, readSettlement, { after: after ?? null })
  }

  /** First whether this run of the app may show a milestone, then that it was shown. Only a clear yes is one. */
  claimMilestone(eventKey: string, device: string, presented: boolean): Promise<boolean> {
    return this.run(claimGoldMilestoneCelebration, (value) => value === true, { eventKey, device, presented })
  }

  private run<T>(operation: Operation, parse: (value: unknown) => T, variables: JsonMap = {}): Promise<T> {
    return runGraphQlRequest(this.api, operation, { variables, parse })
  }
}

export const goldServiceProvider = provider(
  (get) => new GoldService(get(apiClientProvider), get(sessionControllerProvider)),
)

/** What pages show of gold, for what is no view. */
export const goldFeaturesProvider = provider((get) => {
  const client = get(queryClientProvider)
  const gold = get(goldServiceProvider)
  const session = get(sessionControllerProvider)
  return () => keptAnswer(client, session.viewer?.id, ['gold-features'], () => gold.features())
})
