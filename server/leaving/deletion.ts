import { demandProof, type Proof, proofsOf } from '../accounts/proof/proof.ts'
import type { Context } from '../context.ts'
import { logEvent } from '../log.ts'
import { lockPlayer, playerOf } from '../players/players.ts'
import { endSessions } from '../players/sessions.ts'
import { Refusal } from '../refusal.ts'
import type { Region } from '../region.ts'
import { roomsOf } from '../rooms/all.ts'
import { stopWaiting } from '../rooms/seating.ts'
import { countOwnedGroups } from '../social/groups/groups.ts'
import { type Blocker, deletionBlockers, gameBlockers } from './blockers.ts'

export const retentionDays = 7

export const queries = {
  async accountDeletionPreview(_: unknown, context: Context) {
    const player = await playerOf(context)
    const blockers = [...deletionBlockers(player), ...(await gameBlockers(context.region, player))]
    return {
      allowed: blockers.length === 0,
      reauth: await proofsOf(context.region, player),
      ownedGroups: await countOwnedGroups(context.region, player.id),
      retentionDays,
      blockers,
    }
  },
}

export const mutations = {
  async requestAccountDeletion({ input }: { input: Proof }, context: Context) {
    const { region } = context
    const player = await playerOf(context)
    const proofs = await proofsOf(region, player)
    if (proofs.join() === 'APPLE' && input.provider !== 'APPLE') {
      throw new Refusal('APPLE_REAUTH_REQUIRED', 'Confirm with Apple to delete this account', { httpStatus: 403 })
    }
    await demandProof(region, player, input)
    refuseWhen(await gameBlockers(region, player))
    await closeAccount(region, player.id)
    logEvent(region, 'account deleted', { player: player.id, network: context.client.address })
    return { ok: true }
  },
}

function refuseWhen(blockers: readonly Blocker[]): void {
  if (blockers.length === 0) return
  throw new Refusal('ACCOUNT_DELETION_BLOCKED', "This account can't be deleted right now", {
    httpStatus: 409,
    blockers,
  })
}

/** Closes an account at once: nobody can sign in, and the address is free. The rest is erased after some days. */
export async function closeAccount(region: Region, playerId: string): Promise<void> {
  const { database } = region
  await database.transaction(async () => {
    // Read again: it may have begun to move while its player confirmed who they are.
    refuseWhen(deletionBlockers(await lockPlayer(region, playerId)))
    // A friend with an invitation would wait for nobody.
    await stopWaiting(region, roomsOf(region), playerId)
    await database.query(
      `update players set state = 'DELETED', closed_at = now(), email = null, email_verified_at = null,
         password_hash = null, display_name = null, biography = null, avatar_url = null, invite_code = null
       where id = $1`,
      [playerId],
    )
    for (const table of ['identities', 'portraits']) {
      await database.query(`delete from ${table} where player_id = $1`, [playerId])
    }
    // What they wrote about others is theirs too; that they said something stays.
    for (const other of region.all) {
      await other.database.query('update opponent_feedback set detail = null where giver_id = $1', [playerId])
      await other.database.query(
        `update players set display_name = null, avatar_url = null where id = $1 and state = 'VISITOR'`,
        [playerId],
      )
    }
    await endSessions(region, playerId)
  })
}
