import { expect, it } from 'vitest'
import type { ReviewProblemItem } from '#core/problems/lists.ts'
import { groupReviewItemsByDay, reviewDayOf } from './review-days.ts'

const now = new Date(2026, 4, 20, 23, 50).getTime()
const at = (day: number, hour = 12, minute = 0) => new Date(2026, 4, day, hour, minute).getTime()

it.each([
  [at(20, 0, 5), 'today'],
  [at(21), 'today'],
  [at(19, 0, 1), 'yesterday'],
  [at(14), 'week'],
  [at(13, 23, 59), 'earlier'],
])('a mistake of %i lies %s', (time, day) => expect(reviewDayOf(time, now)).toBe(day))

it('groups neighbours of one day', () => {
  const items = [at(20), at(20), at(18), at(1)].map(
    (lastWrongAtEpochMs) => ({ lastWrongAtEpochMs }) as ReviewProblemItem,
  )
  const groups = groupReviewItemsByDay(items, now)
  expect(groups.map(({ day, items }) => [day, items.length])).toEqual([
    ['today', 2],
    ['week', 1],
    ['earlier', 1],
  ])
})
