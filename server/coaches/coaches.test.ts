import { expect, test } from 'vitest'
import { ask, newPlayer } from '../testing/server.ts'
import { testServer } from '../testing/test-server.ts'

const server = testServer()

/** Older apps ask for all of it. */
const coaches = `query coaches($scene: CoachScene!, $appLocale: AppLocale!) {
  coaches(scene: $scene, appLocale: $appLocale) {
    slug name tagline description locale coachLocale resolvedDisplayLocale gender accentColor revisionNo avatarUrl
    voice { voiceId voiceStyle speechRate } relationship { stage firstMeeting lastScene }
    lines { event targetType targetKey text expression weight
      audio { url hash mimeType durationMs voiceId role locale } } } }`

test.each([
  ['ZH_TW', 'ZH_CN', ['mia', 'ethan']],
  ['KO', 'EN', ['spark', 'atlas']],
])('%s is taught in %s', async (appLocale, coachLocale, slugs) => {
  const { data } = await ask(server.home, coaches, { scene: 'AI_GAME', appLocale })
  expect(data.map(({ slug }: { slug: string }) => slug)).toEqual(slugs)
  expect(data[0].coachLocale).toBe(coachLocale)
})

test('what a coach says can be heard in parts, and is kept for good', async () => {
  const { data } = await ask(
    server.home,
    `query coaches($scene: CoachScene!, $appLocale: AppLocale!) { coaches(scene: $scene, appLocale: $appLocale) {
      slug voice { voiceId } lines { text audio { url hash voiceId role locale } } } }`,
    { scene: 'GAME_REVIEW', appLocale: 'EN' },
  )
  const [{ voice, lines }] = data
  const { audio } = lines.find((line: { audio?: object }) => line.audio)
  expect(audio).toMatchObject({ ...voice, role: 'COACH_SPEECH', locale: 'EN' })
  // What has blanks is another line each time.
  expect(lines.filter((line: { text: string; audio?: object }) => line.audio && line.text.includes('{'))).toEqual([])
  const answer = await fetch(`http://localhost:${server.home.port}${audio.url}`, { headers: { Range: 'bytes=0-99' } })
  expect([answer.status, answer.headers.get('content-type')]).toEqual([206, 'audio/mpeg'])
  expect(answer.headers.get('cache-control')).toContain('immutable')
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
