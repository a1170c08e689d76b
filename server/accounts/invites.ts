import { randomInt } from 'node:crypto'
import { onceLately } from '../commands.ts'
import { type Context, signedIn } from '../context.ts'
import { pageOf, pageSize } from '../paging.ts'
import { passDoor } from '../players/limits.ts'
import { getPlayer, isRecoverable, type Player, playerOf } from '../players/players.ts'
import { Refusal } from '../refusal.ts'
import { inAll, type Region } from '../region.ts'
import { originOf } from '../regions/regions.ts'

const alphabet = '23456789ABCDEFGHJKMNPQRSTUVWXYZ'
const codeLength = 8
const claimDays = 7

const friends = (schema: string) =>
  `select invites.*, display_name, avatar_url from ${schema}.invites join ${schema}.players on players.id = invitee_id`

export type InviteRejection = 'CODE_INVALID' | 'OWN_CODE' | 'MUTUAL' | 'CLAIM_WINDOW_PASSED' | 'ALREADY_BOUND'

export const queries = {
  myInvite: (_: unknown, context: Context) => playerOf(context),
}

export const mutations = {
  async claimInvite({ code }: { code: string }, context: Context) {
    const { id } = signedIn(context)
    await passDoor(context.region, 'invite', id)
    await onceLately(context.region, id, ['claimInvite', code], async () => {
      const reason = await bindInvite(context.region, id, code)
      if (reason === 'CODE_INVALID') {
        throw new Refusal('INVITE_CODE_INVALID', 'There is no such invite code', { reason })
      }
      if (reason) throw new Refusal('INVITE_NOT_ELIGIBLE', 'This invite code cannot be added', { reason })
      return true
    })
    return playerOf(context)
  },
}

export const types = {
  InviteInfo: {
    code: ({ id }: Player, _: unknown, { region }: Context) => inviteCodeOf(region, id),
    async link({ id }: Player, _: unknown, context: Context) {
      const { region, client } = context
      return `${region.settings.website ?? originOf(region, client)}/i/${await inviteCodeOf(region, id)}`
    },
    canInvite: (player: Player, _: unknown, { region }: Context) => isRecoverable(region, player),
    claimDeadline: ({ created_at }: Player) => claimDeadline(created_at),
    async invitedBy({ id }: Player, _: unknown, { region }: Context) {
      const [inviter] = await region.database.query(
        `select * from ${inAll(
          region,
          (schema) => `select id, state, display_name, avatar_url from ${schema}.players`,
        )} as players
         where id = (select inviter_id from invites where invitee_id = $1) and state not in ('MOVED', 'VISITOR')`,
        [id],
      )
      return inviter
    },
    async invites({ id }: Player, { first, after }: { first?: number; after?: string }, { region }: Context) {
      const size = pageSize(first)
      const rows = await region.database.query<{ invitee_id: string }>(
        `select * from ${inAll(region, friends)} as friends
         where inviter_id = $1 and ($2::text is null or invitee_id < $2) order by invitee_id desc limit $3`,
        [id, after ?? null, size + 1],
      )
      const [all] = await region.database.query<{ count: number }>(
        `select count(*) as count from ${inAll(region, friends)} as friends where inviter_id = $1`,
        [id],
      )
      const invites = rows.map((invite) => ({ ...invite, invitee: invite }))
      return { ...pageOf(invites, size, ({ invitee_id }) => invitee_id), totalCount: all!.count }
    },
  },
}

/** The player's own code, made when somebody first asks for it. */
async function inviteCodeOf(region: Region, playerId: string): Promise<string> {
  const code = Array.from({ length: codeLength }, () => alphabet[randomInt(alphabet.length)]).join('')
  const [row] = await region.database.query<{ invite_code: string }>(
    'update players set invite_code = coalesce(invite_code, $2) where id = $1 returning invite_code',
    [playerId, code],
  )
  return row!.invite_code
}

/** Notes who invited a player. The answer tells why not, and is undefined when all went well. */
export async function bindInvite(
  region: Region,
  playerId: string,
  typed: string,
): Promise<InviteRejection | undefined> {
  const { database } = region
  const code = typed.toUpperCase().replace(/[\s-]/g, '')
  const [inviter] = await database.query<{ id: string; home: string }>(
    `select * from ${inAll(
      region,
      (schema) => `select id, '${schema}' as home from ${schema}.players where invite_code = $1 and state = 'ACTIVE'`,
    )} as inviters`,
    [code],
  )
  if (!inviter) return 'CODE_INVALID'
  if (inviter.id === playerId) return 'OWN_CODE'

  const player = await getPlayer(region, playerId)
  if (Date.now() > claimDeadline(player.created_at).getTime()) return 'CLAIM_WINDOW_PASSED'
  const isConfirmed = await isRecoverable(region, player)
  return database.transaction(async () => {
    // Two may invite each other at the same moment.
    await database.hold(`invite:${[inviter.id, playerId].sort().join()}`)
    const mutual = await database.query(
      `select 1 from ${inviter.home}.invites where invitee_id = $1 and inviter_id = $2`,
      [inviter.id, playerId],
    )
    if (mutual.length > 0) return 'MUTUAL'

    const bound = await database.query(
      `insert into invites (invitee_id, inviter_id, status, activated_at)
       values ($1, $2, case when $3 then 'ACTIVATED' else 'BOUND' end, case when $3 then now() end)
       on conflict do nothing returning 1`,
      [playerId, inviter.id, isConfirmed],
    )
    return bound.length > 0 ? undefined : 'ALREADY_BOUND'
  })
}

export function claimDeadline(createdAt: Date): Date {
  return new Date(createdAt.getTime() + claimDays * 86_400_000)
}
