import { randomInt } from 'node:crypto'
import type { Region } from '../region.ts'
import { getPlayer, isRecoverable } from './players.ts'

const alphabet = '23456789ABCDEFGHJKMNPQRSTUVWXYZ'
const codeLength = 8
const claimDays = 7

export type InviteRejection = 'CODE_INVALID' | 'OWN_CODE' | 'MUTUAL' | 'CLAIM_WINDOW_PASSED' | 'ALREADY_BOUND'

/** The player's own code, made when somebody first asks for it. */
export async function inviteCodeOf(region: Region, playerId: string): Promise<string> {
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
  const [inviter] = await database.query<{ id: string }>(
    `select id from players where invite_code = $1 and state = 'ACTIVE'`,
    [code],
  )
  if (!inviter) return 'CODE_INVALID'
  if (inviter.id === playerId) return 'OWN_CODE'

  const player = await getPlayer(region, playerId)
  if (Date.now() > claimDeadline(player.created_at).getTime()) return 'CLAIM_WINDOW_PASSED'
  const mutual = await database.query('select 1 from invites where invitee_id = $1 and inviter_id = $2', [
    inviter.id,
    playerId,
  ])
  if (mutual.length > 0) return 'MUTUAL'

  const bound = await database.query(
    `insert into invites (invitee_id, inviter_id, status, activated_at)
     values ($1, $2, case when $3 then 'ACTIVATED' else 'BOUND' end, case when $3 then now() end)
     on conflict do nothing returning 1`,
    [playerId, inviter.id, await isRecoverable(region, player)],
  )
  return bound.length > 0 ? undefined : 'ALREADY_BOUND'
}

export function claimDeadline(createdAt: Date): Date {
  return new Date(createdAt.getTime() + claimDays * 86_400_000)
}
