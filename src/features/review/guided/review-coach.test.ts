import { expect, test, vi } from 'vitest'
import { memoryPreferences } from '#core/platform/preferences.ts'
import { silentCoaches, testCoach } from '#features/coach/speech/test-coach.ts'
import { ReviewCoach } from './review-coach.ts'

const aMoment = () => new Promise((resolve) => setTimeout(resolve))

async function sitDown({ preferences = memoryPreferences(), gameId = 'game', playerId = 'anna' } = {}) {
  const { speech } = testCoach('gameReview')
  const coach = new ReviewCoach(speech, gameId, false, { preferences, playerId })
  coach.start()
  await speech.ready
  await aMoment()
  return coach
}

test('the coach begins by themselves until somebody sends them away, and comes when called', async () => {
  const preferences = memoryPreferences()
  const coach = await sitDown({ preferences })
  expect(coach.wantsToLead).toBe(true)
  coach.open()
  coach.close()
  expect([coach.wantsToLead, coach.isOpen]).toEqual([false, false])
  await aMoment()
  const again = await sitDown({ preferences })
  expect(again.wantsToLead).toBe(false)
  again.open()
  expect(again.isOpen).toBe(true)
  await aMoment()
  expect((await sitDown({ preferences })).wantsToLead).toBe(true)
  again.close()
  await aMoment()
  const others = [await sitDown({ preferences, playerId: 'ben' }), await sitDown({ preferences, gameId: 'next' })]
  expect(others.map(({ wantsToLead }) => wantsToLead)).toEqual([true, true])
})

test('the device remembers only the latest games from which a coach was sent away', async () => {
  const preferences = memoryPreferences()
  for (let game = 0; game <= 100; game++) {
    const coach = await sitDown({ preferences, gameId: `${game}` })
    coach.close()
    await aMoment()
  }
  const again = [await sitDown({ preferences, gameId: '0' }), await sitDown({ preferences, gameId: '1' })]
  expect(again.map(({ wantsToLead }) => wantsToLead)).toEqual([true, false])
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
  expect((await sitDown({ preferences: Object.assign(memoryPreferences(), { readFlag }) })).wantsToLead).toBe(false)
})

test('whoever needs the coach’s own lines can wait for them, and they are asked for once', async () => {
  let answer = () => {}
  const fetchCoachCatalogue = vi.fn(() => new Promise<void>((resolve) => (answer = resolve)))
  const { speech } = testCoach('gameReview', { services: { coaches: { ...silentCoaches, fetchCoachCatalogue } } })
  const coach = new ReviewCoach(speech, 'game', true, { preferences: memoryPreferences(), playerId: 'anna' })
  coach.start()
  const heard = vi.fn()
  void coach.prepare().then(heard)
  void coach.prepare()
  await aMoment()
  expect(heard).not.toHaveBeenCalled()
  answer()
  await coach.prepare()
  expect([heard.mock.calls.length, fetchCoachCatalogue.mock.calls.length]).toEqual([1, 1])
})
