import { demandProof, type Proof } from '../accounts/proof/proof.ts'
import type { Context } from '../context.ts'
import { passDoorFrom } from '../players/limits.ts'
import { playerOf } from '../players/players.ts'
import { endpointOf } from '../regions/regions.ts'
import { countFollows } from '../social/follows.ts'
import { countOwnedGroups } from '../social/groups/groups.ts'
import { noteLeaving } from './asked-again.ts'
import { cooldownHours, retentionHours, transferBlockers } from './blockers.ts'
import { completeTransfer, requestTransfer, transferStatus } from './move.ts'

export const queries = {
  async regionTransferPrecheck({ targetRegion }: { targetRegion: string }, context: Context) {
    const { region } = context
    const player = await playerOf(context)
    const blockers = await transferBlockers(
      region,
      player,
      region.all.find(({ id }) => id === targetRegion),
    )
    return {
      allowed: blockers.length === 0,
      cooldownHours,
      sourceRetentionHours: retentionHours,
      followsCleared: await countFollows(region, player.id),
      blocksCleared: 0,
      groupMembershipsCleared: await countOwnedGroups(region, player.id),
      blockers,
    }
  },

  async regionTransferStatus({ statusToken }: { statusToken: string }, context: Context) {
    const { target, ...status } = await transferStatus(context.region, statusToken)
    return { ...status, targetRegion: target && endpointOf(target, context) }
  },
}

export const mutations = {
  async requestRegionTransfer({ input }: { input: Proof & { targetRegion: string } }, context: Context) {
    const { region } = context
    const player = await playerOf(context)
    await demandProof(region, player, input)
    await noteLeaving(context, 'requestRegionTransfer', input)
    return requestTransfer(region, player, input.targetRegion)
  },

  async completeRegionTransfer({ input }: { input: { handoffCode: string } }, { region, client }: Context) {
    await passDoorFrom(region, 'code', client)
    return completeTransfer(region, client, input.handoffCode)
  },
}
