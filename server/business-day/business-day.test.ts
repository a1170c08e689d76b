import { expect, test } from 'vitest'
import { dayOf } from './business-day.ts'

test.each([
  ['Asia/Singapore', '2027-01-05T16:00:00Z', '2027-01-06', '2027-01-06T16:00:00Z'],
  ['Pacific/Auckland', '2027-01-05T11:30:00Z', '2027-01-06', '2027-01-06T11:00:00Z'],
  ['America/Los_Angeles', '2027-01-06T07:59:59.999Z', '2027-01-05', '2027-01-06T08:00:00Z'],
  // Clocks go forward on this day, and back on that one.
  ['Europe/Berlin', '2027-03-27T23:00:00Z', '2027-03-28', '2027-03-28T22:00:00Z', 23],
  ['Europe/Berlin', '2027-10-30T22:00:00Z', '2027-10-31', '2027-10-31T23:00:00Z', 25],
  // Nobody lives there.
  ['Atlantis', '2027-01-05T16:00:00Z', '2027-01-06', '2027-01-06T16:00:00Z'],
  [undefined, '2027-01-05T15:59:59Z', '2027-01-05', '2027-01-05T16:00:00Z'],
])('in %s it is at %s the %s, until %s', (timeZone, now, date, nextResetAt, hours = 24) => {
  const client = timeZone ? { timeZone } : {}
  const startsAt = new Date(Date.parse(nextResetAt) - hours * 3_600_000)
  expect(dayOf(client, new Date(now))).toEqual({ date, startsAt, nextResetAt: new Date(nextResetAt) })
})
