const hour = 3_600_000
const day = 24 * hour
/** Days turn at midnight in Singapore, for everybody, so that daily tasks and boards are the same for all. */
const offset = 8 * hour

export const businessTimeZone = 'Asia/Singapore'

export function businessDay(now = new Date()): { date: string; nextResetAt: Date } {
  const local = now.getTime() + offset
  const midnight = local - (local % day)
  return { date: new Date(midnight).toISOString().slice(0, 10), nextResetAt: new Date(midnight + day - offset) }
}

export const queries = { businessDay: () => businessDay() }
