import { demandProof, type Proof, proofsOf } from '../accounts/proof/proof.ts'
import type { Context } from '../context.ts'
import { logEvent } from '../log.ts'
import { lockPlayer, playerOf } from '../players/players.ts'
import { endSessions } from '../players/sessions.ts'
import { gamesToCount } from '../ranks/titles/races.ts'
import { Refusal } from '../refusal.ts'
import type { Region } from '../region.ts'
import { roomsOf } from '../rooms/all.ts'
import { stopWaiting } from '../rooms/seating.ts'
import { countOwnedGroups } from '../social/groups/groups.ts'
import { noteLeaving } from './asked-again.ts'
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
    await noteLeaving(context, 'requestAccountDeletion', input)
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
      // Their own records still hold the name until they are erased.
      await other.database.query('delete from game_shares where player_id = $1', [playerId])
    }
    await forgetName(region, playerId)
    await endSessions(region, playerId)
  })
}

/** A value ends at the first bracket that isn't escaped. */
const sgfValue = String.raw`\[(?:[^\\\]]|\\.)*\]`
/** The beginning of a record as far as the name of one side, which is left out when the rest is put back. */
const upToName = (side: 'B' | 'W') => String.raw`^(\(;(?:[A-Z]+${sgfValue})*)P${side}${sgfValue}`

/** Takes the name out of what others keep of their games with the player, in whichever region they are. */
async function forgetName(region: Region, playerId: string): Promise<void> {
  const games = `(select id, created_at, unnest(array[black_player_id, white_player_id]) as player_id
    from ${region.database.schema}.game_records where player_id = $1 and source = 'ROOM') as game`
  for (const other of region.all) {
    const { database } = other
    await roomsOf(other).forget(playerId, region)
    // An analysis knows its record by the digest of the text.
    await database.query(
      `with changed as (
         update game_records as record set
           black_player = case when black_player_id = $1 then null else black_player end,
           white_player = case when white_player_id = $1 then null else white_player end,
           sgf = regexp_replace(sgf, case when black_player_id = $1 then $2 else $3 end, '\\1')
         from ${games} where record.player_id = game.player_id and record.id = game.id and record.player_id <> $1
         returning record.player_id, record.id, encode(sha256(convert_to(sgf, 'UTF8')), 'hex') as digest
       )
       update game_analyses as analysis set source_hash = digest from changed
       where analysis.player_id = changed.player_id and record_id = changed.id`,
      [playerId, upToName('B'), upToName('W')],
    )
    // Both were written when the game ended. By their players alone it would take all that those have ever played.
    // Games against somebody who had hardly played count for no title: that is known only until the account is erased.
    await database.query(
      `update rating_changes as change set game = change.game - 'opponentDisplayName' || case when exists (
           select from ${region.database.schema}.players where id = $1 and rated_games < ${gamesToCount}
         ) then '{"opponentLeftEarly": true}'::jsonb else '{}' end
       from ${games}
       where change.kind = 'GAME' and change.occurred_at = game.created_at and change.player_id = game.player_id
         and change.game->>'opponentUserId' = $1`,
      [playerId],
    )
  }
}
