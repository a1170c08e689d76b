import { deletionBlockers } from '../accounts/blockers.ts'
import { closeAccount, retentionDays } from '../accounts/deletion.ts'
import { getPlayer } from '../accounts/players.ts'
import { demandProof, type Proof, proofsOf } from '../accounts/proof.ts'
import { type Context, signedIn } from '../context.ts'
import { Refusal } from '../refusal.ts'

export const queries = {
  async accountDeletionPreview(_: unknown, context: Context) {
    const player = await getPlayer(context.region, signedIn(context).id)
    const blockers = deletionBlockers(player)
    return {
      allowed: blockers.length === 0,
      reauth: await proofsOf(context.region, player),
      ownedGroups: 0,
      retentionDays,
      blockers,
    }
  },
}

export const mutations = {
  async requestAccountDeletion({ input }: { input: Proof }, context: Context) {
    const { region } = context
    const player = await getPlayer(region, signedIn(context).id)
    const proofs = await proofsOf(region, player)
    if (proofs.join() === 'APPLE' && input.provider !== 'APPLE') {
      throw new Refusal('APPLE_REAUTH_REQUIRED', 'Confirm with Apple to delete this account', { httpStatus: 403 })
    }
    await demandProof(region, player, input)
    await closeAccount(region, player.id)
    return { ok: true }
  },
}
