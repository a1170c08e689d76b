import { reaction } from 'mobx'
import { Alarm } from '#core/alarm.ts'
import type { Get } from '#core/container.ts'
import { apiClientProvider } from '#core/net/api-client.ts'
import { sessionControllerProvider } from '#features/account/session.ts'
import { earnsProgress } from '#features/gold/earning.ts'
import { haveFailed, outdate } from '#ui/answer.ts'
import { queryClientProvider } from '#ui/query-client.ts'
import { progressSnapshotsProvider } from './snapshots.ts'

/** What a player has earned. */
const earnings = ['progress', 'problem-grades'] as const

/** After so long the new numbers are asked for again when they did not come. */
const retryAfter = 15_000

/** Keeps everything that counts problems in step with what the player does. */
export function followProgress(get: Get): () => void {
  const client = get(queryClientProvider)
  const session = get(sessionControllerProvider)
  const retry = new Alarm()
  let isFollowing = true
  const refresh = async () => {
    retry.clear()
    await outdate(client, ...earnings)
    if (isFollowing && haveFailed(client, ...earnings)) retry.set(retryAfter, refresh)
  }
  const stops = [
    () => retry.clear(),
    get(apiClientProvider).answers.listen(({ operation, data }) => {
      if (earnsProgress(operation, data)) void refresh()
    }),
    reaction(
      () => session.viewer,
      (viewer) => {
        if (!viewer) void get(progressSnapshotsProvider).clear()
      },
    ),
  ]
  return () => {
    isFollowing = false
    for (const stop of stops) stop()
  }
}
