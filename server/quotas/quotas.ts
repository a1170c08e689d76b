import { clamp } from '#core/clamp.ts'
import { dayOf } from '../business-day/business-day.ts'
import { type Context, known } from '../context.ts'

/** What a player may have so many times a day, by its name on the wire. */
const dailyLimits = {
  COACH_PLAY_SESSION: 30,
  /** A newcomer is promised one whenever they like, and a small board alone takes some forty. */
  COACH_PLAY_HINT: 200,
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
    if (known(context).kind === 'guest') return { tier: 'GUEST', quotas: [] }
    const resources = Object.keys(dailyLimits) as Resource[]
    return { tier: 'FREE', quotas: await Promise.all(resources.map((resource) => quotaOf(context, resource))) }
  },
}

const aDay = 86_400_000

/** What the caller has used of something since midnight where they are, and how much is left until the next one. */
export async function quotaOf(context: Context, resource: Resource) {
  const { region, client } = context
  const now = new Date()
  const { startsAt, nextResetAt } = dayOf(client, now)
  const limit = dailyLimits[resource]
  const [uses] = await region.database.query<{ today: number; lately: number }>(
    `select count(*) filter (where used_at >= $3)::int as today, count(*) filter (where used_at > $4)::int as lately
     from resource_uses where player_id = $1 and resource = $2`,
    [known(context).id, resource, startsAt, new Date(now.getTime() - aDay)],
  )
  // No journey has more than three days in one. Who says so has only changed the time zone of a device.
  const used = clamp(uses!.lately - 2 * limit, Math.min(uses!.today, limit), limit)
  return { resourceCode: resource, mode: 'LIMITED', limit, used, remaining: limit - used, resetsAt: nextResetAt }
}

/** Takes one of what is left today, and answers whether there was one. The same use again counts once. */
export function takeFromQuota(context: Context, resource: Resource, useId: string): Promise<boolean> {
  const { database } = context.region
  const { id: playerId } = known(context)
  return database.transaction(async () => {
    await database.hold(`quota:${resource}:${playerId}`)
    const [used] = await database.query(
      'select 1 from resource_uses where player_id = $1 and resource = $2 and use_id = $3',
      [playerId, resource, useId],
    )
    if (used) return true
    const { remaining } = await quotaOf(context, resource)
    if (remaining === 0) return false
    await database.query('insert into resource_uses (player_id, resource, use_id, used_at) values ($1, $2, $3, $4)', [
      playerId,
      resource,
      useId,
      new Date(),
    ])
    return true
  })
}
