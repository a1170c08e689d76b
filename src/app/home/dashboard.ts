import { provider } from '#core/container.ts'
import { intForm, isJsonMap } from '#core/json.ts'
import { type ApiClient, apiClientProvider } from '#core/net/api-client.ts'
import { sessionScopeKey } from '#core/net/credentials/session-scope.ts'
import { gql } from '#core/net/document.ts'
import { runGraphQlRequest } from '#core/net/request.ts'
import { type Preferences, preferencesProvider } from '#core/platform/preferences.ts'
import { Snapshots } from '#core/platform/snapshots.ts'
import { type SessionController, sessionControllerProvider } from '#features/account/session.ts'
import { type LearningSummary, parseLearningSummary } from '#features/problems/progress/summary.ts'
import { fetchUserStats, type UserStats } from '#features/ranks/user-stats.ts'

/** The player's numbers. What nobody has told yet is absent. */
export interface HomeDashboard {
  readonly unreadCount?: number | undefined
  readonly gamesPlayed?: number | undefined
  readonly problemsSolved?: number | undefined
  /** In days. */
  readonly streak?: number | undefined
  /** A rank as "12k", or a rating. */
  readonly rating?: string | undefined
  /** A share of 1. */
  readonly winRate?: number | undefined
}

const notificationUnreadCount = gql`query notificationUnreadCount { notificationUnreadCount }`
const learningSummary = gql`query learningSummary { learningSummary { streakDays levels { solved } } }`

interface Answers {
  readonly stats?: UserStats | undefined
  readonly learning?: LearningSummary | undefined
  readonly unreadCount?: number | undefined
}

/** What has been answered, and for the rest what was known before. */
function mergeDashboard({ stats, learning, unreadCount }: Answers, known: HomeDashboard = {}): HomeDashboard {
  const solved = learning?.levels.reduce((sum, level) => sum + level.solved, 0)
  const winRate = stats?.gamesPlayed ? stats.winRate : undefined
  return {
    unreadCount: unreadCount ?? known.unreadCount,
    gamesPlayed: stats?.gamesPlayed ?? known.gamesPlayed,
    problemsSolved: solved ?? known.problemsSolved,
    streak: learning?.streakDays ?? known.streak,
    rating: stats ? stats.goRank || `${Math.round(stats.ratingVal)}` : known.rating,
    winRate: stats ? winRate : known.winRate,
  }
}

function dashboardToJson(dashboard: HomeDashboard) {
  return {
    unreadCount: dashboard.unreadCount ?? null,
    gamesPlayed: dashboard.gamesPlayed ?? null,
    problemsSolved: dashboard.problemsSolved ?? null,
    streak: dashboard.streak ?? null,
    rating: dashboard.rating ?? null,
    winRate: dashboard.winRate ?? null,
  }
}

function dashboardFromJson(value: unknown): HomeDashboard | undefined {
  if (!isJsonMap(value)) return undefined
  const number = (member: unknown) => (typeof member === 'number' ? member : undefined)
  const count = (member: unknown) => (typeof member === 'number' ? Math.trunc(member) : undefined)
  return {
    unreadCount: count(value.unreadCount),
    gamesPlayed: count(value.gamesPlayed),
    problemsSolved: count(value.problemsSolved),
    streak: count(value.streak),
    rating: typeof value.rating === 'string' ? value.rating : undefined,
    winRate: number(value.winRate),
  }
}

export const dashboardSnapshots = (preferences: Preferences) =>
  new Snapshots(preferences, {
    name: 'Home',
    prefix: 'home.snapshot.v1.dashboard.',
    toJson: dashboardToJson,
    fromJson: dashboardFromJson,
  })

export const dashboardSnapshotsProvider = provider((get) => dashboardSnapshots(get(preferencesProvider)))

/** Gathers the numbers of the home page, and keeps them for the next start. */
export class HomeDashboardService {
  constructor(
    private readonly api: ApiClient,
    private readonly session: Pick<SessionController, 'viewer' | 'refreshViewer'>,
    private readonly snapshots: Snapshots<HomeDashboard>,
  ) {}

  async load(): Promise<HomeDashboard> {
    const { scope } = this
    const known = await this.snapshots.read(scope)
    const [stats, learning, unreadCount] = await Promise.all([
      answerOrNothing(fetchUserStats(this.api, { silent: true })),
      answerOrNothing(runGraphQlRequest(this.api, learningSummary, { parse: parseLearningSummary })),
      answerOrNothing(runGraphQlRequest(this.api, notificationUnreadCount, { parse: (value) => intForm(value) })),
    ])
    const dashboard = mergeDashboard({ stats, learning, unreadCount }, known)
    // Another player may sit here by now.
    if (scope === this.scope) {
      // A game on another device may have changed the rank.
      if (stats?.goRank && stats.goRank !== this.session.viewer?.goRank) void this.session.refreshViewer()
      await this.snapshots.write(scope, dashboard)
    }
    return dashboard
  }

  private get scope(): string {
    return sessionScopeKey(this.session.viewer?.id)
  }
}

const answerOrNothing = <T>(answer: Promise<T>): Promise<T | undefined> => answer.catch(() => undefined)

export const homeDashboardProvider = provider(
  (get) =>
    new HomeDashboardService(get(apiClientProvider), get(sessionControllerProvider), get(dashboardSnapshotsProvider)),
)
