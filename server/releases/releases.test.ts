import { expect, test } from 'vitest'
import { ask, newPlayer } from '../testing/server.ts'
import { testServer } from '../testing/test-server.ts'

const website = {
  releaseId: 'r-70',
  versionName: '1.3.0',
  versionCode: 70,
  downloadUrl: 'https://get.example.org/downloads/android/releases/kaloran-70.apk',
  byteSize: 12,
  checksumSha256: 'AB'.repeat(32),
  signingCertSha256: 'CD'.repeat(32),
  releaseNotes: { en: 'Quieter stones', ja: '石の音が静かになりました' },
}

const server = testServer({ releases: { WEBSITE: website }, leastBuild: 66 })

const check = `query checkAppUpdate($input: AppUpdateCheckInput!) {
  checkAppUpdate(input: $input) { available releaseId updateType delivery releaseNotes } }`
const nothing = { available: false, releaseId: null, updateType: null, delivery: null, releaseNotes: null }
const newest = { available: true, releaseId: 'r-70', updateType: 'OPTIONAL', delivery: 'WEBSITE' }

test.each([
  ['an older build', { channel: 'WEBSITE', versionCode: 65 }, { ...newest, releaseNotes: 'Quieter stones' }],
  [
    'notes',
    { channel: 'WEBSITE', versionCode: 69, locale: 'ja' },
    { ...newest, releaseNotes: website.releaseNotes.ja },
  ],
  ['the newest build', { channel: 'WEBSITE', versionCode: 70 }, nothing],
  ['another store', { channel: 'GOOGLE_PLAY', versionCode: 65 }, nothing],
])('tells of a release: %s', async (_, asked, told) => {
  const input = { platform: 'ANDROID', deviceId: 'a', ...asked }
  expect((await ask(server.home, check, { input })).data).toEqual(told)
})

test('a build that is too old learns what it needs, and may still look for it', async () => {
  const headers = (build: number) => ({ headers: { 'X-Client-Version': `1.2.50+${build}` } })
  const day = 'query businessDay { businessDay { date } }'
  const { errors } = await ask(server.home, day, {}, headers(65))
  expect(errors?.[0]?.extensions).toMatchObject({ code: 'CLIENT_UPGRADE_REQUIRED', minBuildNumber: 66 })
  expect((await ask(server.home, day, {}, headers(66))).errors).toBeUndefined()
  const input = { platform: 'ANDROID', channel: 'WEBSITE', versionCode: 65, deviceId: 'a' }
  expect((await ask(server.home, check, { input }, headers(65))).data.available).toBe(true)
  const begin = 'mutation beginAppHandoff { beginAppHandoff(path: "/en/download") { token } }'
  const player = await newPlayer(server.home)
  expect((await ask(server.home, begin, {}, { ...player, ...headers(65) })).data.token).toBeTruthy()
})

test('the website tells where to get the app', async () => {
  const newest = 'query newestReleases { newestReleases { channel versionName downloadUrl } }'
  const { versionName, downloadUrl } = website
  expect((await ask(server.home, newest)).data).toEqual([{ channel: 'WEBSITE', versionName, downloadUrl }])
})
