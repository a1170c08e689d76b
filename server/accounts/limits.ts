import { createHash } from 'node:crypto'
import { Refusal } from '../refusal.ts'
import type { Region } from '../region.ts'

/** How often each door may be tried, and after how many minutes the count begins again. */
const doors = {
  login: { times: 10, minutes: 15 },
  /** The same account from any address: slows a crowd down without locking its owner out quickly. */
  loginFromAnywhere: { times: 60, minutes: 15 },
  loginFromAddress: { times: 100, minutes: 15 },
  proof: { times: 10, minutes: 15 },
  register: { times: 100, minutes: 60 },
  mail: { times: 5, minutes: 60 },
  mailFromAddress: { times: 40, minutes: 60 },
  code: { times: 30, minutes: 60 },
  lookup: { times: 200, minutes: 60 },
  guest: { times: 200, minutes: 60 },
  provider: { times: 100, minutes: 60 },
  invite: { times: 20, minutes: 60 },
  report: { times: 200, minutes: 60 },
} as const

export type Door = keyof typeof doors

/** Kept as a digest: people mistype addresses, and nobody should find those here. */
function keyOf(door: Door, who: string): string {
  return createHash('sha256').update(`${door}:${who.trim().toLowerCase()}`).digest('base64url')
}

/** Counts one more try and refuses when there were too many. Not for use in a transaction: a refusal would undo the count. */
export async function passDoor(region: Region, door: Door, who: string): Promise<void> {
  const { times, minutes } = doors[door]
  const [row] = await region.database.query<{ used: number }>(
    `insert into limits (who, used, resets_at) values ($1, 1, now() + make_interval(mins => $2))
     on conflict (who) do update set
       used = case when limits.resets_at < now() then 1 else limits.used + 1 end,
       resets_at = case when limits.resets_at < now() then excluded.resets_at else limits.resets_at end
     returning used`,
    [keyOf(door, who), minutes],
  )
  if (row!.used > times) {
    throw new Refusal('RATE_LIMITED', 'Too many attempts. Try again later.', { httpStatus: 429, requiresCaptcha: true })
  }
}

/** Forgets the tries of somebody who got it right. */
export async function forgiveTries(region: Region, door: Door, who: string): Promise<void> {
  await region.database.query('delete from limits where who = $1', [keyOf(door, who)])
}
