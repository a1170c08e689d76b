import type { ReviewProblemItem } from '#core/problems/lists.ts'

export type ReviewDay = 'today' | 'yesterday' | 'week' | 'earlier'

/** Midnight of a day so many days before, on this device. */
const dayBefore = (time: number, days: number) => {
  const date = new Date(time)
  return new Date(date.getFullYear(), date.getMonth(), date.getDate() - days).getTime()
}

export function reviewDayOf(time: number, now: number): ReviewDay {
  if (time >= dayBefore(now, 0)) return 'today'
  if (time >= dayBefore(now, 1)) return 'yesterday'
  return time >= dayBefore(now, 6) ? 'week' : 'earlier'
}

/** Neighbours of one day, in the order that the server gives. */
export function groupReviewItemsByDay(items: readonly ReviewProblemItem[], now: number) {
  const groups: { readonly day: ReviewDay; readonly items: ReviewProblemItem[] }[] = []
  for (const item of items) {
    const day = reviewDayOf(item.lastWrongAtEpochMs, now)
    const last = groups.at(-1)
    if (last?.day === day) last.items.push(item)
    else groups.push({ day, items: [item] })
  }
  return groups
}
