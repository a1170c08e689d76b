import { useQueryClient } from '@tanstack/react-query'
import { use, useCallback, useEffect } from 'react'
import type { Get } from '#core/container.ts'
import { currentBusinessDay } from '#core/net/business-day.ts'
import { reconnectionProvider } from '#core/platform/reconnection.ts'
import { sessionControllerProvider } from '#features/account/session.ts'
import { matchmakingServiceProvider } from '#features/online-play/matchmaking/match-service.ts'
import { outdateDailyEdition, useDailyEdition } from '#features/problem-modes/daily/daily-edition.ts'
import { dailyFailureMessage } from '#features/problem-modes/daily/daily-problems.ts'
import { problemServiceProvider } from '#features/problems/service.ts'
import { outdate, SessionScope, useAnswer } from '#ui/answer.ts'
import { usePageInSight, usePageReturn } from '#ui/page-element.ts'
import { dailyCardFromJson, dailyCardOf, dailyCardToJson } from './daily-card.ts'
import { dashboardFromJson, type HomeDashboard, homeDashboardProvider } from './dashboard.ts'
import { homeSnapshotsProvider } from './snapshots.ts'

const pauseDuringGame = 5000

/** For views that observe: what the page showed last stands until the backend has answered. */
export function useHome(get: Get) {
  const client = useQueryClient()
  const { viewer } = get(sessionControllerProvider)
  const isInFront = usePageInSight()
  const isPlayer = viewer !== undefined

  const stored = useStored(get)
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

  const refreshNumbers = useCallback(() => void outdate(client, 'home', 'active-game'), [client])
  usePageReturn(refreshNumbers)
  useEffect(
    () => (isInFront ? get(reconnectionProvider).listen(refreshNumbers) : undefined),
    [get, isInFront, refreshNumbers],
  )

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

function useStored(get: Get): HomeDashboard | undefined {
  const scope = use(SessionScope)
  const stored = useAnswer(
    ['home-snapshot'],
    async () => dashboardFromJson(await get(homeSnapshotsProvider).read('dashboard', scope)) ?? null,
  )
  return stored.data ?? undefined
}

export type HomeDaily = ReturnType<typeof useDaily>

/** Today's problems; `failure` says why there are none. */
function useDaily(get: Get) {
  const scope = use(SessionScope)
  const snapshots = get(homeSnapshotsProvider)
  const today = get(currentBusinessDay).value?.date ?? ''
  const stored = useAnswer(
    ['home-daily-snapshot', today],
    async () => dailyCardFromJson(await snapshots.read('daily', scope), today) ?? null,
    { enabled: today !== '' },
  )
  const { data: edition, state, error } = useDailyEdition(get)
  useEffect(() => {
    if (edition) void snapshots.write('daily', scope, dailyCardToJson(dailyCardOf(edition)))
  }, [edition, scope, snapshots])
  return {
    card: edition ? dailyCardOf(edition) : state === 'loading' ? (stored.data ?? undefined) : undefined,
    failure: state === 'failed' ? dailyFailureMessage(error) : undefined,
  }
}
