import { reaction } from 'mobx'
import type { Get } from '#core/container.ts'
import { pushBridgeProvider } from '#core/platform/push.ts'
import { sessionControllerProvider } from '#features/account/session.ts'
import { outdate } from '#ui/answer.ts'
import { queryClientProvider } from '#ui/query-client.ts'
import { dailyCardSnapshotsProvider } from './daily-card.ts'
import { dashboardSnapshotsProvider } from './dashboard.ts'

/** Whoever signs out leaves no numbers on the device; a new notification counts at once. */
export function followHome(get: Get): () => void {
  const session = get(sessionControllerProvider)
  const stops = [
    reaction(
      () => session.viewer,
      (viewer) => {
        if (viewer) return
        void get(dashboardSnapshotsProvider).clear()
        void get(dailyCardSnapshotsProvider).clear()
      },
    ),
    get(pushBridgeProvider).inboxInvalidations.listen(() => void outdate(get(queryClientProvider), 'home')),
  ]
  return () => {
    for (const stop of stops) stop()
  }
}
