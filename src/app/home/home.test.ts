import { expect, it, vi } from 'vitest'
import { testBackend } from '#core/net/test-backend.ts'
import { memoryPreferences } from '#core/platform/preferences.ts'
import { parseViewer, type Viewer } from '#features/account/viewer.ts'
import { parseDailyProblemSet } from '#features/problem-modes/daily/daily-problems.ts'
import { dailyCardFromJson, dailyCardOf, dailyCardToJson } from './daily-card.ts'
import { dashboardSnapshots, type HomeDashboard, HomeDashboardService } from './dashboard.ts'

const stats = { gamesPlayed: 3, wins: 2, losses: 1, draws: 0, winRate: 0.67, ratingVal: 1849.6, goRank: '12k' }
const learning = { streakDays: 6, levels: [{ solved: 3 }, { solved: 4.9 }] }
const known: HomeDashboard = {
  unreadCount: 1,
  gamesPlayed: 2,
  problemsSolved: 5,
  streak: 4,
  rating: '13k',
  winRate: 0.5,
}
const key = 'home.snapshot.v1.dashboard.user.mei'

function home(answers: Record<string, unknown>, stored: HomeDashboard = known) {
  const session = { viewer: parseViewer({ id: 'mei' }) as Viewer | undefined, refreshViewer: vi.fn(async () => {}) }
  const { api } = testBackend(({ operationName }) =>
    operationName in answers ? { data: { [operationName]: answers[operationName] } } : 503,
  )
  const preferences = memoryPreferences({ [key]: JSON.stringify(stored) })
  const snapshots = dashboardSnapshots(preferences)
  return { session, preferences, snapshots, service: new HomeDashboardService(api, session, snapshots) }
}

it.each([
  ['everything', { userStats: stats, learningSummary: learning, notificationUnreadCount: 0 }, 0, 3, 7, 6, '12k', 0.67],
  ['nothing', {}, 1, 2, 5, 4, '13k', 0.5],
  ['games only', { userStats: { ...stats, goRank: null } }, 1, 3, 5, 4, '1850', 0.67],
  ['no game yet', { userStats: { ...stats, gamesPlayed: 0 } }, 1, 0, 5, 4, '12k', undefined],
])('when the backend tells %s, the rest stays as it was known', async (_, answers, ...numbers) => {
  const { service, preferences } = home(answers)
  const dashboard = await service.load()
  const { unreadCount, gamesPlayed, problemsSolved, streak, rating, winRate } = dashboard
  expect([unreadCount, gamesPlayed, problemsSolved, streak, rating, winRate]).toEqual(numbers)
  const kept = JSON.parse((await preferences.readText(key))!)
  expect(kept).toEqual({ ...dashboard, winRate: winRate ?? null })
})

it('keeps nothing of a player who has signed out meanwhile', async () => {
  const { service, session, snapshots, preferences } = home({ userStats: stats })
  const loading = service.load()
  session.viewer = undefined
  await snapshots.clear()
  await loading
  expect(await preferences.keys()).toEqual([])
})

const preview = { size: 9, stones: [{ color: 'white', row: 2, col: 3 }] }
const edition = parseDailyProblemSet({
  editionId: 'e1',
  editionDate: '2026-03-10',
  slots: Array.from({ length: 8 }, (_, slotNo) => ({
    slotNo,
    solved: slotNo < 2,
    preview: slotNo === 2 ? preview : null,
  })),
  progress: { solvedCount: 2, completed: false },
})

it("keeps today's problems with the next one to solve", () => {
  const card = dailyCardOf(edition)
  const stored = JSON.parse(JSON.stringify(dailyCardToJson(card)))
  expect(stored).toEqual({ editionDate: '2026-03-10', solvedCount: 2, completed: false, preview })
  expect(dailyCardFromJson(stored)).toEqual(card)
  const broken = { editionDate: '2026-03-10', solvedCount: '2', completed: 1, preview: { size: 'big' } }
  expect(dailyCardFromJson(broken)).toEqual({
    editionDate: '2026-03-10',
    solvedCount: 0,
    completed: false,
  })
})
