import { reaction } from 'mobx'
import type { Get } from '#core/container.ts'
import { currentBusinessDay } from '#core/net/business-day.ts'
import { pushBridgeProvider } from '#core/platform/push.ts'
import { sessionControllerProvider } from '#features/account/session.ts'
import { outdate } from '#ui/answer.ts'
import { queryClientProvider } from '#ui/query-client.ts'
import { dailyCardSnapshotsProvider } from './daily-card.ts'
import { dashboardSnapshotsProvider } from './dashboard.ts'
import { firstStepSnapshotsProvider } from './first-step-snapshot.ts'

/** What these answers tell is another thing tomorrow. */
const daily = ['daily-edition', 'home', 'learning-days', 'progress', 'review-stats'] as const

/** Whoever signs out leaves no numbers on the device; a new day and a new notification count at once. */
export function followHome(get: Get): () => void {
  const session = get(sessionControllerProvider)
  const day = get(currentBusinessDay)
  const client = get(queryClientProvider)
  const stops = [
    reaction(
      () => session.viewer,
      (viewer) => {
        if (viewer) return
        void get(dashboardSnapshotsProvider).clear()
        void get(dailyCardSnapshotsProvider).clear()
        void get(firstStepSnapshotsProvider).clear()
      },
    ),
    reaction(
      () => day.value?.date,
      (date, before) => {
        if (date && before) void outdate(client, ...daily)
      },
    ),
    get(pushBridgeProvider).inboxInvalidations.listen(() => void outdate(client, 'home')),
  ]
  return () => {
    for (const stop of stops) stop()
  }
}
