import { useQueryClient } from '@tanstack/react-query'
import { use, useEffect } from 'react'
import type { Get } from '#core/container.ts'
import { currentBusinessDay } from '#core/net/business-day.ts'
import { sessionControllerProvider } from '#features/account/session.ts'
import { matchmakingServiceProvider } from '#features/online-play/matchmaking/match-service.ts'
import { outdateDailyEdition, useDailyEdition } from '#features/problem-modes/daily/daily-edition.ts'
import { dailyFailureMessage } from '#features/problem-modes/daily/daily-problems.ts'
import { problemServiceProvider } from '#features/problems/service.ts'
import { outdate, SessionScope, useAnswer, useSnapshot } from '#ui/answer.ts'
import { usePageInSight, usePageReturn, useReconnection } from '#ui/page-element.ts'
import { dailyCardOf, dailyCardSnapshotsProvider } from './daily-card.ts'
import { dashboardSnapshotsProvider, type HomeDashboard, homeDashboardProvider } from './dashboard.ts'

const pauseDuringGame = 5000

/** For views that observe: what the page showed last stands until the backend has answered. */
export function useHome(get: Get) {
  const client = useQueryClient()
  const { viewer } = get(sessionControllerProvider)
  const isInFront = usePageInSight()
  const isPlayer = viewer !== undefined

  const stored = useSnapshot(get(dashboardSnapshotsProvider))
  const dashboard = useAnswer(['home'], () => get(homeDashboardProvider).load(), { enabled: isPlayer })
  const activeGame = useAnswer(
    ['active-game'],
    async () => (await get(matchmakingServiceProvider).activeGameSession())?.roomId ?? null,
    { enabled: isPlayer && isInFront, again: (roomId) => (roomId ? pauseDuringGame : false) },
  )
  const reviews = useAnswer(['review-stats'], () => get(problemServiceProvider).fetchReviewStats(), {
    enabled: isPlayer,
  })
  const daily = useDaily(get)

  const refreshNumbers = () => void outdate(client, 'home', 'active-game')
  usePageReturn(refreshNumbers)
  useReconnection(refreshNumbers)

  const numbers: HomeDashboard = dashboard.data ?? stored ?? {}
  return {
    viewer,
    numbers: { ...numbers, rating: viewer?.goRank || numbers.rating },
    daily,
    mistakes: reviews.data?.activeCount ?? 0,
    activeRoomId: activeGame.data ?? undefined,
    refresh: () => Promise.all([outdateDailyEdition(client), outdate(client, 'active-game'), dashboard.refresh()]),
  }
}

export type HomeDaily = ReturnType<typeof useDaily>

/** Today's problems; `failure` says why there are none. */
function useDaily(get: Get) {
  const scope = use(SessionScope)
  const snapshots = get(dailyCardSnapshotsProvider)
  const last = useSnapshot(snapshots)
  const isOfToday = last?.editionDate === get(currentBusinessDay).value?.date
  const { data: edition, state, error } = useDailyEdition(get)
  useEffect(() => {
    if (edition) void snapshots.write(scope, dailyCardOf(edition))
  }, [edition, scope, snapshots])
  return {
    card: edition ? dailyCardOf(edition) : state === 'loading' && isOfToday ? last : undefined,
    failure: state === 'failed' ? dailyFailureMessage(error) : undefined,
  }
}
