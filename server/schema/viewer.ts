import { getPlayer, isRecoverable, type Player } from '../accounts/players.ts'
import { type Context, signedIn } from '../context.ts'

export const queries = {
  viewer: (_: unknown, context: Context) => getPlayer(context.region, signedIn(context).id),
}

interface Identity {
  readonly provider: string
  readonly email: string | null
  readonly boundAt: Date
}

function identitiesOf({ id }: Player, { region }: Context): Promise<Identity[]> {
  return region.database.query<Identity>(
    'select provider, email, bound_at as "boundAt" from identities where player_id = $1 order by bound_at',
    [id],
  )
}

export const types = {
  Viewer: {
    displayName: (player: Player) => player.display_name,
    preferredLanguage: (player: Player) => player.preferred_language,
    profileVersion: (player: Player) => player.profile_version,
    goRank: (player: Player) => player.go_rank,
    ratingVal: (player: Player) => player.rating_val,
    profileCompleted: (player: Player) => player.display_name !== null,
    rankConfigured: (player: Player) => player.go_rank !== null,
    rankVersion: (player: Player) => player.rank_version,
    avatarUrl: (player: Player) => player.avatar_url,
    internalTester: (player: Player) => player.internal_tester,
    internalCapabilities: (player: Player) => player.internal_capabilities,
    identities: (player: Player, _: unknown, context: Context) => identitiesOf(player, context),
    emailVerified: (player: Player) => player.email_verified_at !== null,
    recoverable: (player: Player, _: unknown, { region }: Context) => isRecoverable(region, player),
  },
}
