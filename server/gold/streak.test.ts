import { expect, test } from 'vitest'
import { streakOf } from './streak.ts'

const today = '2027-03-02'

test.each([
  [[], 0, 0, 'NONE'],
  [['03-02'], 0, 1, 'DONE'],
  [['03-01', '02-28', '02-26'], 0, 2, 'AT_RISK'],
  [['03-01', '02-28', '02-26'], 1, 2, 'PROTECTED'],
  [['02-28', '02-27'], 0, 0, 'NONE'],
  // A card covers the first of March, and another one would cover today.
  [['02-28', '02-27'], 1, 2, 'AT_RISK'],
  [['02-28', '02-27'], 2, 2, 'PROTECTED'],
  [['02-27'], 1, 0, 'NONE'],
  [['2026-12-01'], 2, 0, 'NONE'],
] as const)('%j with %i cards are a streak of %i: %s', (days, cards, length, state) => {
  const known = days.map((day) => ({ day: day.length > 5 ? day : `2027-${day}`, isProtected: false }))
  expect(streakOf(known, today, cards)).toMatchObject({ length, state })
})

test('a day that was covered joins the days around it, and is none of learning', () => {
  const days = ['03-02', '03-01', '02-28'].map((day) => ({ day: `2027-${day}`, isProtected: day === '03-01' }))
  expect(streakOf(days, today)).toMatchObject({ length: 2, state: 'DONE' })
})
