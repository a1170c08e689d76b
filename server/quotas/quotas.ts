import { businessDay } from '../business-day/business-day.ts'
import { type Context, known } from '../context.ts'
import type { Region } from '../region.ts'

/** What a player may have so many times a day, by its name on the wire. */
const dailyLimits = {
  COACH_PLAY_SESSION: 30,
  COACH_PLAY_HINT: 20,
  /** Problems that the engine helps with, and positions that it looks at for them. */
  PROBLEM_AI_SOLVE: 5,
  PROBLEM_AI_POSITION: 200,
  LADDER_HINT: 10,
  /** Somebody who learns should never run out of them in a day of lessons. */
  LESSON_HINT: 50,
  LESSON_EXPLANATION: 50,
  GAME_ANALYSIS: 20,
  PHOTO_BOARD_SCORING: 1,
} as const

export type Resource = keyof typeof dailyLimits

export const queries = {
  async membership(_: unknown, context: Context) {
    const { kind, id } = known(context)
    if (kind === 'guest') return { tier: 'GUEST', quotas: [] }
    const resources = Object.keys(dailyLimits) as Resource[]
    const quotas = await Promise.all(resources.map((resource) => quotaOf(context.region, id, resource)))
    return { tier: 'FREE', quotas }
  },
}

export async function quotaOf({ database }: Region, playerId: string, resource: Resource) {
  const { date, nextResetAt } = businessDay()
  const limit = dailyLimits[resource]
  const [count] = await database.query<{ used: number }>(
    'select count(*)::int as used from resource_uses where player_id = $1 and resource = $2 and day = $3',
    [playerId, resource, date],
  )
  const used = Math.min(count!.used, limit)
  return { resourceCode: resource, mode: 'LIMITED', limit, used, remaining: limit - used, resetsAt: nextResetAt }
}

/** Takes one of what is left today, and answers whether there was one. The same use again counts once. */
export function takeFromQuota(region: Region, playerId: string, resource: Resource, useId: string): Promise<boolean> {
  const { database } = region
  return database.transaction(async () => {
    await database.hold(`quota:${resource}:${playerId}`)
    const [known] = await database.query(
      'select 1 from resource_uses where player_id = $1 and resource = $2 and use_id = $3',
      [playerId, resource, useId],
    )
    if (known) return true
    const { remaining } = await quotaOf(region, playerId, resource)
    if (remaining === 0) return false
    await database.query('insert into resource_uses (player_id, resource, use_id, day) values ($1, $2, $3, $4)', [
      playerId,
      resource,
      useId,
      businessDay().date,
    ])
    return true
  })
}
