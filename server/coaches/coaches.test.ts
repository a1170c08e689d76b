import { expect, test } from 'vitest'
import { ask, newPlayer } from '../testing/server.ts'
import { testServer } from '../testing/test-server.ts'

const server = testServer()

const coaches = `query coaches($scene: CoachScene!, $appLocale: AppLocale!) {
  coaches(scene: $scene, appLocale: $appLocale) { slug coachLocale lines { event targetType targetKey text } } }`

test.each([
  ['ZH_TW', 'ZH_CN', ['mia', 'ethan']],
  ['KO', 'EN', ['spark', 'atlas']],
])('%s is taught in %s', async (appLocale, coachLocale, slugs) => {
  const { data } = await ask(server.home, coaches, { scene: 'AI_GAME', appLocale })
  expect(data.map(({ slug }: { slug: string }) => slug)).toEqual(slugs)
  expect(data[0].coachLocale).toBe(coachLocale)
})

test('a choice holds in every scene of its language', async () => {
  const player = await newPlayer(server.home)
  const choose = `mutation updateCoachPreference($input: UpdateCoachPreferenceInput!) {
    updateCoachPreference(input: $input) { coachSlug } }`
  const chosen = async (scene: string, appLocale: string) =>
    (
      await ask(
        server.home,
        `query coachPreference($scene: CoachScene!, $appLocale: AppLocale!) {
          coachPreference(scene: $scene, appLocale: $appLocale) { scene locale coachSlug } }`,
        { scene, appLocale },
        player,
      )
    ).data
  expect(await chosen('HOME', 'EN')).toBeNull()
  const input = { scene: 'HOME', appLocale: 'EN', coachSlug: 'atlas' }
  expect((await ask(server.home, choose, { input }, player)).data).toEqual({ coachSlug: 'atlas' })
  expect(await chosen('PUZZLE_PATH', 'JA')).toEqual({ scene: 'PUZZLE_PATH', locale: 'JA', coachSlug: 'atlas' })
  expect(await chosen('HOME', 'ZH_CN')).toBeNull()
  const { code } = await ask(server.home, choose, { input: { ...input, coachSlug: 'mia' } }, player)
  expect(code).toBe('COACH_NOT_FOUND')
})
