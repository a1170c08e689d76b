import { generateKeyPairSync, sign } from 'node:crypto'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { digestOf } from '../../digest.ts'
import { ClientIdentity } from '../../net/client-identity.ts'
import { noAnswer, testBackend } from '../../net/test-backend.ts'
import type { ConnectivityKind } from '../../platform/connectivity.ts'
import { memoryFiles } from '../../platform/files.ts'
import { memorySecureStore } from '../../platform/secure-store.ts'
import { EngineLock } from '../engine-lock.ts'
import { type StandInEngine, StandInWorker, standInEngine } from '../test-engine.ts'
import { OfflineWeightException, type OfflineWeightFailure } from '../weights/failure.ts'
import { Benchmark } from './benchmark.ts'
import { BenchmarkRecords, bucketForElapsed } from './benchmark-record.ts'
import type { DeviceEligibility } from './device.ts'
import { InstalledModels } from './installed-models.ts'
import { KeptPreparations } from './kept-preparation.ts'
import { PracticeModelStore } from './model-store.ts'
import { loadTrustedPolicyKeys, verifyPolicy } from './policy.ts'
import { policyContext } from './policy-context.ts'
import { parseAiPracticePreparation } from './preparation.ts'
import { Preparations } from './prepare.ts'
import { ReleaseCatalogue } from './release-catalogue.ts'
import { PracticeResources } from './resources.ts'
import { evaluateDeviceExclusions, strongestMinimumClass } from './suitability.ts'

const { privateKey, publicKey } = generateKeyPairSync('ed25519')
const ring = JSON.stringify({ main: publicKey.export({ format: 'jwk' }).x })

const content = 'a model'
const release = {
  id: 'model-1',
  engineVersion: 'Stand-in 1',
  byteSize: content.length,
  checksumSha256: digestOf(content),
  immutableObjectKey: 'engine/one/model.gz',
}
const plan = {
  ...{ id: 'beginner-9', experienceBand: 'beginner', boardSize: 9, rules: 'chinese', qualityRevision: '1' },
  ...{ komiMilli: 7500, minHandicap: 0, maxHandicap: 9, visits: 8, maxThinkTimeMs: 1000, minDeviceClass: 'TIER_1' },
  modelRelease: release,
  opponent: { userId: 'u', displayName: 'Pebble', avatarUrl: null, goRank: '18k' },
}
const fromNow = (ms: number) => new Date(Date.now() + ms).toISOString()

interface Offer {
  readonly policy?: object
  /** What stands in the readable fields but was not signed. */
  readonly tampered?: object
  readonly transportMs?: number
  readonly signature?: object
}

function offer({ policy, tampered, transportMs = 60_000, signature }: Offer = {}) {
  const readable = {
    ...{ policyVersion: '1', issuedAt: fromNow(0), expiresAt: fromNow(60_000), emergencyDisabled: false },
    ...{ maxOnlineRolloutPermille: 1000, offlineRolloutPermille: 1000, plans: [plan] },
    ...policy,
  }
  const payload = JSON.stringify(readable)
  const value = sign(null, Buffer.from(policyContext + payload), privateKey).toString('base64url')
  return {
    availability: 'READY',
    reason: null,
    policy: {
      ...readable,
      payloadBase64Url: Buffer.from(payload).toString('base64url'),
      signature: { keyId: 'main', algorithm: 'Ed25519', value, ...signature },
      ...tampered,
    },
    modelTransports: [
      { modelReleaseId: 'model-1', downloadUrl: 'https://x/model.gz', expiresAt: fromNow(transportMs) },
    ],
  }
}

const computer: DeviceEligibility = {
  ...{ supported: true, supportedAbis: ['wasm32'], powerSaveMode: false, thermalStatus: 0 },
  ...{ availableMemoryBytes: 4 * 2 ** 30, lowMemory: false },
}

interface Device extends StandInEngine {
  readonly answer?: object
  readonly network?: ConnectivityKind
  readonly refusal?: string
  readonly failure?: OfflineWeightFailure
  readonly keys?: string
  /** How long its engine takes to start. */
  readonly slowMs?: number
}

/** A device for which the backend has an offer. */
function device({ answer = offer(), network = 'wifi', failure, keys = ring, slowMs = 0, ...behaviour }: Device = {}) {
  const { api, preferences } = testBackend(async () => {
    if (network === 'none') throw noAnswer
    return { data: { aiPracticePreparation: answer } }
  })
  const files = memoryFiles()
  const fetched: string[] = []
  const receive = async (path: string, { url }: { url: string }) => {
    if (failure) throw new OfflineWeightException(failure, 'no')
    fetched.push(url)
    await files.write(path, content)
  }
  const store = new PracticeModelStore(files, receive, { read: async () => network, listen: () => () => {} })
  const catalogue = new ReleaseCatalogue(preferences)
  const installed = new InstalledModels(catalogue, store)
  const kept = new KeptPreparations(memorySecureStore())
  const silent = { read: () => Promise.reject(new Error('unknown')) }
  const identity = new ClientIdentity(preferences, silent, silent)
  const readDevice = async () => computer
  const trusted = loadTrustedPolicyKeys(keys)
  const preparations = new Preparations(api, identity, readDevice, trusted, kept, catalogue, store, installed)
  const lifecycle = { state: 'resumed' as const, listen: () => () => {} }
  const records = new BenchmarkRecords(preferences)
  const { library } = standInEngine(behaviour)
  const lock = new EngineLock()
  const startWorker = () => {
    vi.advanceTimersByTime(slowMs)
    return new StandInWorker(library)
  }
  const benchmark = new Benchmark(store, records, files, lock, startWorker, lifecycle)
  const settings = { isAutomatic: async () => false, isWifiOnly: async () => true }
  const resources = new PracticeResources(
    ...([preparations, kept, catalogue, store, settings, benchmark, records, readDevice, lifecycle] as const),
  )
  return { resources, installed, kept, records, store, files, fetched }
}

beforeEach(() => void vi.useFakeTimers({ toFake: ['Date', 'performance'] }))
afterEach(() => void vi.useRealTimers())

it('fetches a model once, tries it out, and knows it again', async () => {
  const { resources, installed, kept, records, fetched } = device()
  expect(await resources.prepareAiPracticeResources('me')).toEqual({ status: 'skipped' })
  for (const _ of [1, 2]) {
    expect(await resources.prepareAiPracticeResources('me', true)).toEqual({ status: 'prepared' })
  }
  expect(fetched).toHaveLength(1)
  expect(await installed.stored()).toEqual({ count: 1, bytes: 7 })
  expect((await installed.firstVerifiedPracticeModel())?.path).toBe('support/ai_practice/models/model-1/model.gz')
  expect(await kept.readCurrentCachedPreparation()).toEqual(parseAiPracticePreparation(offer()))
  expect(await records.loadValidBenchmark(release)).toMatchObject({ elapsedBucket: 'LT_250_MS' })
})

it.each<[string, Device, object]>([
  ['a build that believes nobody', { keys: '{}' }, { status: 'managedOnly', hindrance: 'untrusted' }],
  ['no network', { network: 'none' }, { status: 'failed', hindrance: 'network' }],
  ['no network for a large file', { network: 'mobile' }, { status: 'failed', hindrance: 'wifiRequired' }],
  ['a full disk', { failure: 'storage' }, { status: 'failed', hindrance: 'storage' }],
  ['a file that is not what was released', { failure: 'corrupted' }, { status: 'failed', hindrance: 'corrupted' }],
  [
    'a backend without an offer',
    { answer: { modelTransports: [] } },
    { status: 'managedOnly', hindrance: 'untrusted' },
  ],
  ['an answer that is none', { answer: [] }, { status: 'failed' }],
])('tells of %s', async (_, given, report) => {
  const { resources, installed } = device(given)
  expect(await resources.prepareAiPracticeResources('me', true)).toEqual(report)
  expect(await installed.firstVerifiedPracticeModel()).toBeUndefined()
})

it('tells a device that is too slow, and asks nothing of one where the engine has just failed', async () => {
  const slow = device({ slowMs: 6000 })
  const tooSlow = { status: 'prepared', hindrance: 'tooSlow' }
  expect(await slow.resources.prepareAiPracticeResources('me', true)).toEqual(tooSlow)

  const broken = device({ refusal: 'unreadable' })
  await broken.resources.prepareAiPracticeResources('me', true)
  expect(await broken.records.hasRecentNativeFailure()).toBe(true)
  vi.setSystemTime(Date.now() + 25 * 3_600_000)
  expect(await broken.records.hasRecentNativeFailure()).toBe(false)
})

it.each<[string, Offer, boolean]>([
  ['a signed policy', {}, true],
  ['one with a member that nobody reads', { policy: { note: 'hello' } }, true],
  ['more visits than were signed', { tampered: { plans: [{ ...plan, visits: 9 }] } }, false],
  ['a payload cut short', { tampered: { payloadBase64Url: 'e30' } }, false],
  ['another key', { signature: { keyId: 'other' } }, false],
  ['another way of signing', { signature: { algorithm: 'ed25519' } }, false],
  ['a signature of another text', { signature: { value: 'A'.repeat(86) } }, false],
  ['half a signature', { signature: { value: 'AAAA' } }, false],
])('judges %s', (_, given, isValid) => {
  const { policy } = parseAiPracticePreparation(offer(given))
  expect(verifyPolicy(loadTrustedPolicyKeys(ring), policy!)).toBe(isValid)
})

it.each([
  [{ ...plan, visits: 1 }, 'Invalid AI practice quality parameters'],
  [{ ...plan, visits: 2.5 }, 'visits must be an integer'],
  [{ ...plan, minHandicap: 3, maxHandicap: 2 }, 'Invalid AI practice quality parameters'],
  [{ ...plan, modelRelease: { ...release, checksumSha256: 'ab' } }, 'Invalid AI practice model checksum'],
  [{ ...plan, modelRelease: { ...release, byteSize: 0 } }, 'Invalid AI practice model size'],
  ['none', 'Expected an object'],
])('refuses a plan that makes no sense: %#', (bad, message) => {
  expect(() => parseAiPracticePreparation(offer({ policy: { plans: [bad] } }))).toThrow(message)
})

it('keeps the newest models, and those that are wanted or in use', async () => {
  const { store, files } = device()
  const releases = ['a', 'b', 'c', 'd', 'e'].map((id) => ({ ...release, id }))
  for (const { id } of releases) await files.write(`support/ai_practice/models/${id}/model.gz`, content)
  const giveFree = store.hold(releases[1]!)
  const left = async () => {
    const states = await Promise.all(releases.map((one) => store.modelFileState(one)))
    return releases.filter((_, index) => states[index] === 'ready').map(({ id }) => id)
  }
  await store.enforcePracticeRetention(new Set(['a']), releases)
  expect(await left()).toEqual(['a', 'b'])
  giveFree()
  await store.enforcePracticeRetention(new Set(), releases, 1)
  expect(await left()).toEqual(['b'])
  for (const id of ['..', 'a/b', 'a b']) {
    await expect(store.modelFileState({ ...release, id })).rejects.toThrow('Unsafe model release id')
  }
})

it('says what speaks against a device', () => {
  const benchmark = (elapsedBucket: string) => ({
    ...{ modelReleaseId: 'model-1', engineVersion: 'Stand-in 1', benchmarkRevision: 'fixed-9x9-v2' },
    ...{ elapsedBucket, measuredAt: new Date() },
  })
  const judge = (found: Partial<DeviceEligibility>, bucket?: string, minimumClass = 'tier_2') =>
    evaluateDeviceExclusions({
      device: { ...computer, ...found },
      ...{ isInForeground: true, isModelReady: true, hasFailedRecently: false, release, minimumClass },
      benchmark: bucket ? benchmark(bucket) : undefined,
    }).join()
  expect(judge({}, 'MS_250_499')).toBe('')
  expect(judge({})).toBe('benchmarkMissing')
  expect(judge({}, 'MS_500_999')).toBe('deviceClassBelowMinimum')
  expect(judge({}, 'GTE_6000_MS', '')).toBe('benchmarkTooSlow')
  expect(judge({ availableMemoryBytes: 2 ** 29 }, 'LT_250_MS', 'TIER_1')).toBe('')
  expect(judge({ availableMemoryBytes: 2 ** 29 - 1, thermalStatus: 3 }, 'LT_250_MS', 'TIER_1')).toBe(
    'thermalPressure,lowMemory',
  )
  expect([249.999, 250, 5999.9, 6000].map(bucketForElapsed)).toEqual([
    ...['LT_250_MS', 'MS_250_499', 'MS_3500_5999', 'GTE_6000_MS'],
  ])
})

it.each([
  [['TIER_1', 'tier_3', 'TIER_2'], 'TIER_3'],
  [['TIER_1', 'best'], 'BEST'],
  [[], undefined],
])('asks of %s the most demanding', (classes, strongest) => {
  const plans = classes.map((minDeviceClass) => ({ ...plan, minDeviceClass }))
  const { policy } = parseAiPracticePreparation(offer({ policy: { plans } }))
  expect(strongestMinimumClass(policy!, 'model-1')).toBe(strongest)
})
