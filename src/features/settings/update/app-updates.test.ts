import { afterEach, beforeEach, describe, expect, it, onTestFinished, vi } from 'vitest'
import { Events } from '#core/events.ts'
import { refusal, type TestAnswer, testBackend } from '#core/net/test-backend.ts'
import { ChannelUnavailable } from '#core/platform/channels.ts'
import type { DistributionInfo } from '#core/platform/distribution.ts'
import { memoryFiles } from '#core/platform/files.ts'
import { AppUpdates } from './app-updates.ts'
import { PackageFiles } from './package-files.ts'
import { isWebsiteInstall, parseDirectRelease, parseStoreRelease, ReleaseService } from './releases.ts'
import { decideStoreUpdate, microsoftProductId, parsePlayUpdate, StoreFlow } from './store-flow.ts'

const apiOrigin = 'https://api.kaloran.example'
/** Of the text "new build". */
const checksum = '7F1F6C0E0BB7C2ED1C69E3E4E2BDC32C1C6A2CDA0F4C8F6A0E1E4F1E7F0A3B11'
const release = {
  available: true,
  releaseId: 'r70',
  versionName: '1.3.0',
  versionCode: 70,
  updateType: 'OPTIONAL',
  downloadUrl: 'https://get.kaloran.example/downloads/android/releases/kaloran-70.apk',
  byteSize: 9,
  checksumSha256: checksum.toLowerCase(),
  signingCertSha256: Array.from({ length: 32 }, () => 'ab').join(':'),
  releaseNotes: 'Quieter stones',
}

describe('a package from the website', () => {
  it('is read when it comes from the service', () => {
    expect(parseDirectRelease(release, apiOrigin)).toMatchObject({
      file: 'kaloran-70.apk',
      checksumSha256: checksum,
      signingCertSha256: 'AB'.repeat(32),
      isForced: false,
    })
  })

  const at = (downloadUrl: string) => ({ downloadUrl })
  it.each([
    ['another host', at(release.downloadUrl.replace('kaloran.example', 'kaloran.example.evil.test')), 'Untrusted'],
    ['another port', at(release.downloadUrl.replace('example/', 'example:8443/')), 'Untrusted'],
    ['a query', at(`${release.downloadUrl}?x=1`), 'Untrusted'],
    ['a user', at(release.downloadUrl.replace('get.', 'me@get.')), 'Untrusted'],
    ['another folder', at(release.downloadUrl.replace('/releases', '')), 'Untrusted'],
    ['no file name', at(release.downloadUrl.replace('kaloran-70.apk', '')), 'Invalid'],
    ['a name that leads elsewhere', at(release.downloadUrl.replace('kaloran-70', '%2e%2e%2fevil')), 'Invalid'],
    ['a hidden name', at(release.downloadUrl.replace('kaloran-70', '')), 'Invalid'],
    ['a short digest', { checksumSha256: 'a'.repeat(63) }, 'Invalid'],
  ])('is refused with %s', (_, change, fault) => {
    expect(() => parseDirectRelease({ ...release, ...change }, apiOrigin)).toThrow(fault)
  })
})

it('knows an installation from a store by its installer', () => {
  const info = { channel: 'WEBSITE' } as DistributionInfo
  expect(isWebsiteInstall(info)).toBe(true)
  expect(isWebsiteInstall({ ...info, installerPackageName: 'com.android.vending' })).toBe(false)
  expect(isWebsiteInstall({ ...info, channel: 'INTERNAL' })).toBe(false)
})

it.each([
  ['the way of another store', { delivery: 'GOOGLE_PLAY' }, { isAvailable: false }],
  ['a page outside the stores', { storeUrl: 'https://evil.test/' }, { isAvailable: true, storeUrl: undefined }],
  ['an id with a leading zero', { appStoreId: '012' }, { appStoreId: undefined }],
  ['a proper id', { appStoreId: '123' }, { appStoreId: '123' }],
  ['nothing newer', { available: false, appStoreId: '123' }, { isAvailable: false, appStoreId: '123' }],
])('reads a release in a store with %s', (_, change, read) => {
  const answer = { available: true, versionCode: 70, delivery: 'APP_STORE', ...change }
  expect(parseStoreRelease(answer, 'APP_STORE')).toMatchObject(read)
})

const optional = { isAvailable: true, isForced: false, appStoreId: '123', versionCode: 70 }
const forced = { ...optional, isForced: true }
const none = { isAvailable: false, isForced: false }
const play = (more: object) => parsePlayUpdate({ updateAvailability: 'UPDATE_AVAILABLE', ...more })

it.each([
  ['GOOGLE_PLAY', optional, false, play({ flexibleAllowed: true }), [false, 'playFlexible']],
  ['GOOGLE_PLAY', optional, false, play({}), undefined],
  ['GOOGLE_PLAY', optional, true, play({}), [true, 'playStorePage']],
  ['GOOGLE_PLAY', forced, false, play({ immediateAllowed: true }), [true, 'playImmediate']],
  [
    'GOOGLE_PLAY',
    none,
    false,
    parsePlayUpdate({ updateAvailability: 'DEVELOPER_TRIGGERED_UPDATE_IN_PROGRESS' }),
    [true, 'playImmediate'],
  ],
  ['APP_STORE', optional, false, undefined, [false, 'appStorePage']],
  ['APP_STORE', none, true, undefined, [true, undefined]],
  ['APP_STORE', none, false, undefined, undefined],
  ['MICROSOFT_STORE', optional, false, undefined, undefined],
  [
    'MICROSOFT_STORE',
    { ...forced, storeUrl: 'https://apps.microsoft.com/detail/9abcdefghijk' },
    false,
    undefined,
    [true, 'microsoftStorePage'],
  ],
])('%s: %j, upgrade required %s, leads the player well', (channel, found, isRequired, offered, decision) => {
  const decided = decideStoreUpdate({ channel, isTestFlight: false }, found, isRequired, offered)
  expect(decided && [decided.isForced, decided.action]).toEqual(decision)
})

it('finds a product of the Microsoft store in its address', () => {
  const productOf = (storeUrl: string) => microsoftProductId({ ...optional, storeUrl })
  expect(productOf('https://apps.microsoft.com/detail/9abcdefghijk')).toBe('9ABCDEFGHIJK')
  expect(productOf('https://apps.microsoft.com/store/detail/9abcdefghijk')).toBeUndefined()
})

describe('an installation', () => {
  beforeEach(() => void vi.useFakeTimers({ now: new Date('2026-03-10T12:00:00Z') }))
  afterEach(() => void vi.useRealTimers())

  function installed(
    answers: TestAnswer | (() => TestAnswer),
    info: Partial<DistributionInfo> = {},
    native: Record<string, unknown> = {},
  ) {
    const backend = testBackend(() => (typeof answers === 'function' ? answers() : answers))
    const { api, preferences, sent } = backend
    const calls: string[] = []
    let received = ''
    let tell: (method: string, payload: unknown) => void = () => {}
    const channel = {
      async invoke(method: string, payload?: unknown) {
        calls.push(method)
        if (method === 'receiveApk') received += atob((payload as { base64: string }).base64)
        if (!(method in native)) throw new ChannelUnavailable(method)
        return native[method]
      },
      listen(handler: typeof tell) {
        tell = handler
        return () => {}
      },
    }
    const files = memoryFiles()
    const packages = new PackageFiles(
      files,
      async (path, _, { onProgress }) => {
        onProgress?.(0.5)
        await files.write(path, 'new build')
      },
      channel,
    )
    const lifecycle = new Events<'resumed' | 'paused'>()
    const distribution = {
      read: async () => ({ channel: 'WEBSITE', versionCode: 65, supportedAbis: [], ...info }) as never,
    }
    const updates = new AppUpdates(
      api,
      new ReleaseService(api),
      packages,
      new StoreFlow(channel, channel, () => true),
      channel,
      distribution,
      preferences,
      lifecycle as never,
    )
    onTestFinished(updates.start())
    const later = async (milliseconds: number) => {
      await vi.advanceTimersByTimeAsync(milliseconds)
      lifecycle.emit('resumed')
      await vi.advanceTimersByTimeAsync(1)
    }
    const state = () => [updates.phase, updates.prompt, updates.isForced]
    const hearStore = (event: object) => tell('', event)
    return { updates, api, sent, calls, later, state, hearStore, received: () => received }
  }

  const minute = 60_000
  const hour = 60 * minute
  const offered = { data: { checkAppUpdate: release } }
  const nothing = { data: { checkAppUpdate: { available: false } } }

  it('looks once an hour, and does not ask again for a day what was put off', async () => {
    const { updates, sent, later, state } = installed(offered)
    await later(0)
    expect(state()).toEqual(['available', 'direct', false])
    await updates.putOff()
    await later(59 * minute)
    expect([state(), sent.length]).toEqual([['available', undefined, false], 1])
    await later(minute)
    expect([state(), sent.length]).toEqual([['available', undefined, false], 2])
    await later(23 * hour)
    expect(state()).toEqual(['available', 'direct', false])
    await updates.putOff()
    await later(minute)
    await updates.check(true)
    expect(state()).toEqual(['available', 'direct', false])
  })

  it('is told once when the backend no longer serves it, however often it says so', async () => {
    const { updates, api, sent, later, state } = installed(() =>
      refusal('CLIENT_UPGRADE_REQUIRED', { minBuildNumber: 70 }),
    )
    await later(0)
    for (let request = 0; request < 5; request++) api.apiClientUpgrade.emit({ code: 'CLIENT_UPGRADE_REQUIRED' })
    await later(0)
    expect([state(), sent.length]).toEqual([['failed', 'upgrade', true], 1])
    await updates.putOff()
    expect(updates.prompt).toBe('upgrade')
  })

  it('that came from nowhere is not bothered', async () => {
    const { state, later, sent } = installed(nothing, { channel: '' })
    await later(0)
    expect([state(), sent.length]).toEqual([['unsupported', undefined, false], 0])
  })

  const sound = { valid: true, versionCode: 70, versionName: '1.3.0', signingCertSha256: `EE,${'AB'.repeat(32)}` }
  it.each([
    [
      'all is well',
      { validateApk: sound, canRequestPackageInstalls: true, installApk: null },
      'readyToInstall',
      'installApk',
    ],
    [
      'the system does not let it',
      { validateApk: sound, canRequestPackageInstalls: false, openUnknownSourcesSettings: null },
      'awaitingInstallPermission',
      'openUnknownSourcesSettings',
    ],
    ['somebody else has signed it', { validateApk: { ...sound, signingCertSha256: 'EE' } }, 'failed', 'validateApk'],
    ['it is another version', { validateApk: { ...sound, versionCode: 71 } }, 'failed', 'validateApk'],
    ['it is broken', { validateApk: { valid: false } }, 'failed', 'validateApk'],
  ])('installs a package: %s', async (_, native, phase, last) => {
    const { updates, later, calls, received } = installed(offered, {}, { receiveApk: null, ...native })
    await later(0)
    await updates.download()
    expect([updates.phase, updates.progress]).toEqual(['readyToInstall', 0.5])
    await updates.install()
    expect([updates.phase, calls.at(-1), received()]).toEqual([phase, last, 'new build'])
  })

  it('does not install what is no longer published', async () => {
    let answer: TestAnswer = offered
    const { updates, later, calls } = installed(() => answer)
    await later(0)
    await updates.download()
    answer = nothing
    await updates.install()
    expect([updates.phase, calls]).toEqual(['failed', []])
  })

  it('from Google Play loads in the background, and asks for a restart at the end', async () => {
    const answer = { data: { checkStoreAppUpdate: { available: true, versionCode: 70, releaseId: 's70' } } }
    const native = {
      getUpdateInfo: { updateAvailability: 'UPDATE_AVAILABLE', flexibleAllowed: true },
      startFlexible: 'ACCEPTED',
      completeFlexible: null,
    }
    const { updates, later, state, hearStore, calls } = installed(answer, { channel: 'GOOGLE_PLAY' }, native)
    await later(0)
    expect(state()).toEqual(['storeAvailable', 'store', false])
    await updates.openStore()
    hearStore({ status: 'DOWNLOADING', bytesDownloaded: 1, totalBytesToDownload: 4 })
    expect([state(), updates.progress]).toEqual([['storeDownloading', undefined, false], 0.25])
    hearStore({ status: 'DOWNLOADED' })
    expect(state()).toEqual(['storeReadyToRestart', 'store', false])
    await updates.restart()
    expect(calls.at(-1)).toBe('completeFlexible')
  })
})
