import type { Client, Context } from '../context.ts'

const day = 86_400_000

export const businessTimeZone = 'Asia/Singapore'

export interface Day {
  /** As "2027-01-31". */
  readonly date: string
  readonly startsAt: Date
  readonly nextResetAt: Date
}

/** The day that races and what is paid go by: it turns at midnight in Singapore, for everybody. */
export const businessDay = (now = new Date()): Day => dayIn(businessTimeZone, now)

/**
 * The day where the player is. What somebody does each day goes by it, or an evening's learning would count for the next
 * day, and days in a row would end for people who missed none.
 */
export function dayOf({ timeZone = businessTimeZone }: Pick<Client, 'timeZone'>, now = new Date()): Day {
  try {
    return dayIn(timeZone, now)
  } catch {
    // Devices may call their time zone what they like.
    return businessDay(now)
  }
}

function dayIn(timeZone: string, now: Date): Day {
  const offset = offsetIn(timeZone, now.getTime())
  const midnight = Math.floor((now.getTime() + offset) / day) * day
  // Clocks may be changed before the day is over.
  const when = (local: number) => new Date(local - offsetIn(timeZone, local - offset))
  return {
    date: new Date(midnight).toISOString().slice(0, 10),
    startsAt: when(midnight),
    nextResetAt: when(midnight + day),
  }
}

/** How far clocks there are ahead of UTC. In Sweden a time is written as computers read it. */
const offsetIn = (timeZone: string, moment: number) =>
  Date.parse(`${new Date(moment).toLocaleString('sv', { timeZone })}Z`) - Math.floor(moment / 1000) * 1000

export const queries = { businessDay: (_: unknown, { client }: Context) => dayOf(client) }
