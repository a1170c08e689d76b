import { once } from '../commands.ts'
import { type Context, signedIn } from '../context.ts'
import { lockPlayer, type Player, playerOf } from '../players/players.ts'
import { Refusal } from '../refusal.ts'
import { noteChosenRank } from './strength.ts'

interface Choice {
  readonly selectedRank: string
  readonly expectedRankVersion: number
  readonly idempotencyKey: string
}

const rankForm = /^([1-9]|[12]\d|30)k$|^[1-9]d$/

function stateOf({ go_rank, rank_version, rated_games }: Player) {
  return {
    configured: go_rank !== null,
    currentRank: go_rank,
    rankVersion: rank_version,
    initialSelectionAvailable: go_rank === null && rated_games === 0,
  }
}

export const queries = {
  rankSetupState: async (_: unknown, context: Context) => stateOf(await playerOf(context)),
}

export const mutations = {
  async confirmSelfSelectedRank({ input }: { input: Choice }, context: Context) {
    const { selectedRank, expectedRankVersion, idempotencyKey: key } = input
    const { id: playerId } = signedIn(context)
    if (!rankForm.test(selectedRank)) throw new Refusal('RANK_INVALID', 'There is no such rank')

    const { answer, replayed } = await once(context.region, { playerId, key, input }, async () => {
      const before = await lockPlayer(context.region, playerId)
      const [player] = await context.region.database.query<Player>(
        `update players set go_rank = $3, rank_version = rank_version + 1 where id = $1 and rank_version = $2 returning *`,
        [playerId, expectedRankVersion, selectedRank],
      )
      if (!player) throw new Refusal('VERSION_CONFLICT', 'Your rank was changed elsewhere', { httpStatus: 409 })
      await noteChosenRank(context.region, before, selectedRank)
      return { consumedSlot: before.go_rank === null ? 'INITIAL' : 'CORRECTION', state: stateOf(player) }
    })
    // Who is looking for an opponent meets somebody of the new rank.
    await context.region.database.query(
      `update match_tickets set go_rank = players.go_rank, rating = ratings.rating
       from players join ratings on ratings.player_id = players.id
       where players.id = $1 and match_tickets.player_id = $1 and match_tickets.status = 'QUEUED'`,
      [playerId],
    )
    return { ...answer, idempotentReplay: replayed }
  },
}
