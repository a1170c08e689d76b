import type { Context } from '../context.ts'
import { addressKey, isRecoverable, type Player, playerOf } from '../players/players.ts'
import type { Region } from '../region.ts'

/** Who sees what is still being tried: everybody, unless the server names them. */
export function isInternalTester({ settings }: Region, { email }: Player): boolean {
  return !settings.internalTesters || (email !== null && settings.internalTesters.includes(addressKey(email)))
}

export const queries = {
  viewer: (_: unknown, context: Context) => playerOf(context),
  testersAreNamed: (_: unknown, { region }: Context) => region.settings.internalTesters !== undefined,
}

export const types = {
  Viewer: {
    profileCompleted: (player: Player) => player.display_name !== null,
    rankConfigured: (player: Player) => player.go_rank !== null,
    emailVerified: (player: Player) => player.email_verified_at !== null,
    identities: ({ id }: Player, _: unknown, { region }: Context) =>
      region.database.query('select * from identities where player_id = $1 order by bound_at', [id]),
    internalTester: (player: Player, _: unknown, { region }: Context) => isInternalTester(region, player),
    recoverable: (player: Player, _: unknown, { region }: Context) => isRecoverable(region, player),
  },
}
