import type { Context } from '../context.ts'
import { isRecoverable, type Player, playerOf } from './players.ts'

export const queries = {
  viewer: (_: unknown, context: Context) => playerOf(context),
}

export const types = {
  Viewer: {
    profileCompleted: (player: Player) => player.display_name !== null,
    rankConfigured: (player: Player) => player.go_rank !== null,
    emailVerified: (player: Player) => player.email_verified_at !== null,
    identities: ({ id }: Player, _: unknown, { region }: Context) =>
      region.database.query('select * from identities where player_id = $1 order by bound_at', [id]),
    recoverable: (player: Player, _: unknown, { region }: Context) => isRecoverable(region, player),
  },
}
