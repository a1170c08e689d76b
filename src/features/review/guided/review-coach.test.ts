import { expect, test } from 'vitest'
import { testCoach } from '#features/coach/speech/test-coach.ts'
import { ReviewCoach } from './review-coach.ts'

async function sitDown(readFlag: () => Promise<boolean | undefined>, leftAlone = new Set<string>()) {
  const { speech } = testCoach('gameReview')
  const coach = new ReviewCoach(speech, 'game', false, { preferences: { readFlag }, leftAlone })
  coach.start()
  await speech.ready
  await new Promise((resolve) => setTimeout(resolve))
  return coach
}

test('the coach begins by themselves until somebody sends them away, and comes when called', async () => {
  const leftAlone = new Set<string>()
  const coach = await sitDown(async () => undefined, leftAlone)
  expect(coach.wantsToLead).toBe(true)
  coach.open()
  coach.close()
  expect([coach.wantsToLead, coach.isOpen]).toEqual([false, false])
  const again = await sitDown(async () => undefined, leftAlone)
  expect(again.wantsToLead).toBe(false)
  again.open()
  expect(again.isOpen).toBe(true)
})

test.each([
  ['the device says so', async () => false],
  [
    'the device can’t tell',
    async () => {
      throw new Error('Locked')
    },
  ],
])('the coach waits to be called where %s', async (_, readFlag) => {
  expect((await sitDown(readFlag)).wantsToLead).toBe(false)
})
