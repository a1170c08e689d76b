import { businessDay } from '../business-day/business-day.ts'
import type { Region } from '../region.ts'
import { enter, lockWallet } from './ledger.ts'

interface Reward {
  readonly coins: number
  /** So often a day it brings something. */
  readonly aDay?: number
}

/** What learning earns. Only what the server itself has judged or counted is told here. */
const rewards = {
  problem: { coins: 2 },
  'daily-problem': { coins: 4 },
  'ladder-problem': { coins: 3 },
  stage: { coins: 15 },
  lesson: { coins: 8, aDay: 6 },
  'coach-game': { coins: 10, aDay: 3 },
  'online-game': { coins: 10, aDay: 5 },
} satisfies Record<string, Reward>

export type Activity = keyof typeof rewards

/** Of all of it together. */
const mostADay = 120

/** Whoever sits down and resigns has not played. */
export const isWholeGame = ({ size, moveCount }: { size: number; moveCount: number }) => moveCount >= 2 * size

/**
 * Pays for something that a player has done; `done` stands for it, and is paid once. Tells how much that was. What does
 * not count, or comes after the day's limit, brings nothing, and the ledger says so once a day.
 */
export function earn(
  region: Region,
  playerId: string,
  activity: Activity,
  done: string,
  counts = true,
): Promise<number> {
  const { coins, aDay = Number.POSITIVE_INFINITY }: Reward = rewards[activity]
  const key = `${activity}.${done}`
  return region.database.transaction(async () => {
    await lockWallet(region, playerId)
    const [today] = await region.database.query<{ known: boolean; earned: number; times: number; told: string[] }>(
      `select exists (select 1 from gold_entries where player_id = $1 and key = $2) as known,
         coalesce(sum(delta) filter (where source_ref = any($5::text[])), 0)::int as earned,
         count(*) filter (where source_ref = $3 and delta > 0)::int as times,
         coalesce(array_agg(reason) filter (where reason is not null and source_ref = $3), '{}') as told
       from gold_entries where player_id = $1 and day = $4 and entry_type = 'REWARD'`,
      [playerId, key, activity, businessDay().date, Object.keys(rewards)],
    )
    const { known, earned, times, told } = today!
    if (known) return 0
    const refusal = !counts ? 'INELIGIBLE' : times >= aDay ? 'ACTIVITY_LIMIT' : undefined
    const delta = refusal ? 0 : Math.min(coins, Math.max(0, mostADay - earned))
    const reason = refusal ?? (delta < coins ? 'DAILY_CAP' : undefined)
    if (delta > 0 || !told.includes(reason!)) {
      await enter(region, playerId, { key, delta, type: 'REWARD', sourceRef: activity, ...(reason && { reason }) })
    }
    return delta
  })
}
