import { reaction } from 'mobx'
import type { Get } from '#core/container.ts'
import { sessionControllerProvider } from '#features/account/session.ts'
import { homeSnapshotsProvider } from './snapshots.ts'

/** Whoever signs out leaves no numbers on the device. */
export function followHome(get: Get): () => void {
  const session = get(sessionControllerProvider)
  return reaction(
    () => session.viewer,
    (viewer) => {
      if (!viewer) void get(homeSnapshotsProvider).clear()
    },
  )
}
