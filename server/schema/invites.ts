import { bindInvite, claimDeadline, inviteCodeOf } from '../accounts/invites.ts'
import { passDoor } from '../accounts/limits.ts'
import { getPlayer, isRecoverable, type Player } from '../accounts/players.ts'
import { type Context, signedIn } from '../context.ts'
import { Refusal } from '../refusal.ts'
import { endpointOf } from './regions.ts'

interface Invite {
  readonly invitee_id: string
  readonly displayName: string | null
  readonly avatarUrl: string | null
  readonly status: string
  readonly boundAt: Date
  readonly activatedAt: Date | null
}

const mostOnPage = 100

const self = (context: Context): Promise<Player> => getPlayer(context.region, signedIn(context).id)

export const queries = {
  myInvite: (_: unknown, context: Context) => self(context),
}

export const mutations = {
  async claimInvite({ code }: { code: string }, context: Context) {
    const { id } = signedIn(context)
    await passDoor(context.region, 'invite', id)
    const reason = await bindInvite(context.region, id, code)
    if (reason === 'CODE_INVALID') throw new Refusal('INVITE_CODE_INVALID', 'There is no such invite code', { reason })
    if (reason) throw new Refusal('INVITE_NOT_ELIGIBLE', 'This invite code cannot be added', { reason })
    return self(context)
  },
}

export const types = {
  InviteInfo: {
    code: ({ id }: Player, _: unknown, { region }: Context) => inviteCodeOf(region, id),
    link: async ({ id }: Player, _: unknown, context: Context) =>
      `${endpointOf(context.region, context).apiOrigin}/i/${await inviteCodeOf(context.region, id)}`,
    canInvite: (player: Player, _: unknown, { region }: Context) => isRecoverable(region, player),
    claimDeadline: ({ created_at }: Player) => claimDeadline(created_at),
    async invitedBy({ id }: Player, _: unknown, { region }: Context) {
      const [inviter] = await region.database.query(
        `select display_name as "displayName", avatar_url as "avatarUrl"
         from invites join players on players.id = inviter_id where invitee_id = $1`,
        [id],
      )
      return inviter
    },
    async invites({ id }: Player, { first, after }: { first?: number; after?: string }, { region }: Context) {
      const size = Math.min(Math.max(first ?? 20, 1), mostOnPage)
      const rows = await region.database.query<Invite>(
        `select invitee_id, display_name as "displayName", avatar_url as "avatarUrl", status,
           bound_at as "boundAt", activated_at as "activatedAt"
         from invites join players on players.id = invitee_id
         where inviter_id = $1 and ($2::text is null or invitee_id < $2) order by invitee_id desc limit $3`,
        [id, after ?? null, size + 1],
      )
      const [all] = await region.database.query<{ count: number }>(
        'select count(*) as count from invites where inviter_id = $1',
        [id],
      )
      const items = rows.slice(0, size)
      return {
        items: items.map((invite) => ({ ...invite, invitee: invite })),
        totalCount: all!.count,
        hasNextPage: rows.length > size,
        endCursor: items.at(-1)?.invitee_id,
      }
    },
  },
}
