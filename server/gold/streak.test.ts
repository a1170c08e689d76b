import { expect, test } from 'vitest'
import { businessDay } from '../business-day/business-day.ts'
import { ask, newPlayer } from '../testing/server.ts'
import { testServer } from '../testing/test-server.ts'
import { learn, streakOf } from './streak.ts'

const server = testServer()

const today = { day: '2027-03-02' }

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

/** Days of March from the first on: "x" learnt, "c" covered by a card, "." neither. */
const march = (row: string) =>
  [...row]
    .map((mark, index) => ({ day: `2027-03-${String(index + 1).padStart(2, '0')}`, isProtected: mark === 'c', mark }))
    .filter(({ mark }) => mark !== '.')
    .map(({ day, isProtected }) => ({ day, isProtected }))
    .toReversed()

test.each([
  ['the next day', 'xx', 3, 0, 'xxx', 0, [3]],
  ['after a day that a card covers', 'xx', 4, 1, 'xxcx', 0, [3]],
  ['after more than the cards cover', 'xx', 5, 1, 'xx..x', 1, []],
  ['late, between others', 'xx.xx', 3, 2, 'xxxxx', 2, [3]],
  ['late, for a day that a card was spent on', 'xxcx', 3, 2, 'xxxx', 3, [3]],
  ['late, after a new row has begun: a card covers what is left of the gap', 'xx..xx', 3, 1, 'xxxcxx', 0, [3]],
  ['late, where too much is left of the gap', 'xx...xx', 3, 1, 'xxx..xx', 1, [3]],
  ['late, in a row that has ended since', 'xx..x...x', 3, 2, 'xxx.x...x', 2, [3]],
  ['before all others', '..xx', 1, 0, 'x.xx', 0, []],
])('learning is noted %s', (_, row, day, cards, expected, left, milestones) => {
  const days = march(row)
  const noted = march(`${'.'.repeat(day - 1)}x`)[0]!
  const change = learn(days, noted, cards)
  const after = [
    ...days.filter((other) => other.day !== noted.day),
    noted,
    ...change.covered.map((each) => ({ day: each, isProtected: true })),
  ]
  expect(after.sort((one, other) => other.day.localeCompare(one.day))).toEqual(march(expected))
  expect([cards - change.cardsSpent, change.milestones]).toEqual([left, milestones])
})

test.each([
  ['days ago, without a network since', 5, 3, 3],
  ['by a clock that was set forward meanwhile', 1, 2, 1],
  ['by a clock that was set back meanwhile', 1, -1, 1],
  ['on a device that was never silent', 0, 3, 0],
])('what was learned %s counts for a day that can be true', async (_, silent, told, counted) => {
  const { database } = server.home
  const ann = await newPlayer(server.home)
  const daysAgo = (days: number) => new Date(Date.now() - days * 86_400_000)
  if (silent) {
    const past = [ann.id, daysAgo(90), daysAgo(silent)]
    await database.query('update sessions set created_at = $2, last_seen_at = $3 where player_id = $1', past)
  }
  const complete = `mutation completeLesson { completeLesson(input: { slug: "forest-01", lastStep: 4 }) { state } }`
  await ask(server.home, complete, {}, { ...ann, waitedMs: told * 86_400_000 })
  expect(
    await database.query(`select to_char(day, 'YYYY-MM-DD') as day from learning_days where player_id = $1`, [ann.id]),
  ).toEqual([{ day: businessDay(daysAgo(counted)).date }])
})
