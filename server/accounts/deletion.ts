import { Refusal } from '../refusal.ts'
import type { Region } from '../region.ts'
import { deletionBlockers } from './blockers.ts'
import { lockPlayer } from './players.ts'
import { endSessions } from './sessions.ts'

export const retentionDays = 7

/** Closes an account at once: nobody can sign in, and the address is free. The rest is erased after some days. */
export async function closeAccount(region: Region, playerId: string): Promise<void> {
  const { database } = region
  await database.transaction(async () => {
    // Read again: it may have begun to move while its player confirmed who they are.
    const blockers = deletionBlockers(await lockPlayer(region, playerId))
    if (blockers.length > 0) {
      throw new Refusal('ACCOUNT_DELETION_BLOCKED', "This account can't be deleted right now", {
        httpStatus: 409,
        blockers,
      })
    }
    await database.query(
      `update players set state = 'DELETED', closed_at = now(), email = null, email_verified_at = null,
         password_hash = null, display_name = null, biography = null, avatar_url = null, invite_code = null
       where id = $1`,
      [playerId],
    )
    await database.query('delete from identities where player_id = $1', [playerId])
    await endSessions(region, playerId)
  })
}
