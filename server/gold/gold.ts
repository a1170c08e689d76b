import { readKey } from '../commands.ts'
import { type Context, signedIn } from '../context.ts'
import { pageOf, pageSize } from '../paging.ts'
import { Refusal } from '../refusal.ts'
import { enter, isEntered, lockWallet } from './ledger.ts'
import { protectionCard } from './streak.ts'

interface EntryRow {
  readonly version: number
  readonly key: string
  readonly delta: number
  readonly source_ref: string
}

const rewardsAtOnce = 20

/** A place in the ledger, as the app kept it. */
const versionOf = (cursor: string | null | undefined) => (/^\d{1,9}$/.test(cursor ?? '') ? Number(cursor) : undefined)

/** What a purchase goes by: the same one again is the same purchase. */
export const purchaseKey = (clientRequestId: string): string => `purchase.${readKey(clientRequestId)}`

/** The newest first. */
const entriesBefore = (context: Context, version: number | undefined, count: number) =>
  context.region.database.query<EntryRow>(
    `select *, version as id, version as wallet_version from gold_entries
     where player_id = $1 and ($2::int is null or version < $2) order by version desc limit $3`,
    [signedIn(context).id, version ?? null, count],
  )

export const queries = {
  goldEconomyFeatures: () => ({ goldWallet: true, streakFreeze: true, boardThemeShop: true }),

  async coachGoldHistory({ limit, before }: { limit?: number | null; before?: string | null }, context: Context) {
    const size = pageSize(limit)
    const rows = await entriesBefore(context, versionOf(before), size + 1)
    const { items, nextCursor } = pageOf(rows, size, ({ version }) => `${version}`)
    return { entries: items, nextCursor }
  },

  coachGoldLedger(asked: { limit?: number | null; beforeWalletVersion?: number | null }, context: Context) {
    return entriesBefore(context, versionOf(`${asked.beforeWalletVersion}`), pageSize(asked.limit))
  },
}

export const mutations = {
  async initializeCoachGoldWallet(_: unknown, context: Context) {
    return { wallet: await lockWallet(context.region, signedIn(context).id) }
  },

  async settleMyGoldRewards({ after }: { after?: string | null }, context: Context) {
    const { database } = context.region
    const { id: playerId } = signedIn(context)
    const { version } = await lockWallet(context.region, playerId)
    // A device that has never asked needs to know of the last ones only.
    const from = versionOf(after) ?? version - rewardsAtOnce
    const rewards = await database.query<EntryRow>(
      `select * from gold_entries where player_id = $1 and version > $2 and entry_type = 'REWARD'
       order by version limit $3`,
      [playerId, from, rewardsAtOnce],
    )
    const pendingMilestones = await database.query(
      `select key as "eventKey", granted from gold_milestones where player_id = $1 and shown_at is null
       order by granted`,
      [playerId],
    )
    const last = rewards.length < rewardsAtOnce ? version : rewards.at(-1)!.version
    return {
      cursor: `${Math.max(last, versionOf(after) ?? 0)}`,
      rewards: rewards.map(({ key, source_ref: activity, delta }) => ({ eventKey: key, activity, granted: delta })),
      pendingMilestones,
    }
  },

  async claimGoldMilestoneCelebration(
    { eventKey, presentationId, presented }: { eventKey: string; presentationId: string; presented: boolean },
    context: Context,
  ) {
    const held = presented
      ? `shown_at = coalesce(shown_at, now())`
      : `held_by = $3, held_until = now() + interval '1 minute'`
    const free = presented ? `$3 <> ''` : `shown_at is null and (held_by = $3 or coalesce(held_until < now(), true))`
    const rows = await context.region.database.query(
      `update gold_milestones set ${held} where player_id = $1 and key = $2 and ${free} returning 1`,
      [signedIn(context).id, eventKey, presentationId],
    )
    return rows.length > 0
  },

  async purchaseStreakFreeze(
    { clientRequestId, expectedPrice }: { clientRequestId: string; expectedPrice?: number | null },
    context: Context,
  ) {
    const { region } = context
    const { id: playerId } = signedIn(context)
    const key = purchaseKey(clientRequestId)
    const { price, mostHeld } = protectionCard
    return region.database.transaction(async () => {
      const wallet = await lockWallet(region, playerId)
      if (await isEntered(region, playerId, key)) return { balanceAfter: wallet.balance }
      if (expectedPrice == null) {
        throw new Refusal('STREAK_FREEZE_PURCHASE_NOT_FOUND', 'There was no such purchase', { httpStatus: 404 })
      }
      if (expectedPrice !== price) {
        throw new Refusal('STREAK_FREEZE_PRICE_CHANGED', 'A card has another price now', { httpStatus: 409 })
      }
      if (wallet.protection_cards >= mostHeld) {
        throw new Refusal('STREAK_FREEZE_FULL', 'Nobody holds more cards', { httpStatus: 409 })
      }
      if (wallet.balance < price) throw new Refusal('INSUFFICIENT_GOLD', 'There is not enough gold for this')
      await region.database.query(
        'update gold_wallets set protection_cards = protection_cards + 1 where player_id = $1',
        [playerId],
      )
      const after = await enter(region, playerId, { key, delta: -price, type: 'PURCHASE', sourceRef: 'streak-freeze' })
      return { balanceAfter: after.balance }
    })
  },
}
