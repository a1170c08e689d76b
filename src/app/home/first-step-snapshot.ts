import { provider } from '#core/container.ts'
import { preferencesProvider } from '#core/platform/preferences.ts'
import { Snapshots } from '#core/platform/snapshots.ts'

/** Whether the coach led the player on when Home was last seen: the card's place is kept until it comes. */
export const firstStepSnapshotsProvider = provider(
  (get) =>
    new Snapshots<boolean>(get(preferencesProvider), {
      name: 'Home',
      prefix: 'home.snapshot.v1.first_step.',
      toJson: (isLed) => isLed,
      fromJson: (isLed) => isLed === true,
    }),
)
