import { provider } from '#core/container.ts'
import { type Preferences, preferencesProvider } from '#core/platform/preferences.ts'
import { Snapshots } from '#core/platform/snapshots.ts'
import { progressSummaryFromJson, progressSummaryToJson } from './summary.ts'

/** The last progress of each player, so that their page can show it at once. */
export const progressSnapshots = (preferences: Preferences) =>
  new Snapshots(preferences, {
    name: 'Progress',
    prefix: 'progress.snapshot.v1.',
    toJson: progressSummaryToJson,
    fromJson: progressSummaryFromJson,
  })

export const progressSnapshotsProvider = provider((get) => progressSnapshots(get(preferencesProvider)))
