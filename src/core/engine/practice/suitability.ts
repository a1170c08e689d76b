import { type BenchmarkRecord, isBenchmarkValid, tierCapForBucket } from './benchmark-record.ts'
import type { DeviceEligibility } from './device.ts'
import type { AiPracticePolicy, ModelRelease } from './preparation.ts'

/** Why a model can't be practised with on this device now. */
export type DeviceAiExclusion =
  | 'unsupportedPlatform'
  | 'unsupportedAbi'
  | 'modelMissing'
  | 'lowPowerMode'
  | 'thermalPressure'
  | 'lowMemory'
  | 'appBackground'
  | 'recentNativeCrash'
  | 'benchmarkMissing'
  | 'benchmarkTooSlow'
  | 'deviceClassBelowMinimum'

export interface Circumstances {
  readonly device: DeviceEligibility
  readonly isInForeground: boolean
  readonly benchmark: BenchmarkRecord | undefined
  readonly isModelReady: boolean
  readonly release: ModelRelease
  readonly hasFailedRecently: boolean
  readonly minimumClass: string | undefined
}

const supportedAbis = ['arm64-v8a', 'arm64', 'wasm32']
const mebibyte = 2 ** 20
const tiers = ['UNSUPPORTED', 'TIER_1', 'TIER_2', 'TIER_3'] as const

export function evaluateDeviceExclusions(found: Circumstances): DeviceAiExclusion[] {
  const { device, benchmark, release } = found
  const isMeasured = benchmark !== undefined && isBenchmarkValid(benchmark, release)
  const cap = isMeasured ? tierCapForBucket(benchmark.elapsedBucket) : 3
  const tier = tiers[device.supported ? Math.min(memoryTier(device), cap) : 0]!
  const tests: readonly (readonly [DeviceAiExclusion, boolean])[] = [
    ['unsupportedPlatform', !device.supported],
    ['unsupportedAbi', !device.supportedAbis.some((abi) => supportedAbis.includes(abi))],
    ['modelMissing', !found.isModelReady],
    ['lowPowerMode', device.powerSaveMode],
    ['thermalPressure', device.thermalStatus >= 3],
    ['lowMemory', device.lowMemory || device.availableMemoryBytes < 512 * mebibyte],
    ['appBackground', !found.isInForeground],
    ['recentNativeCrash', found.hasFailedRecently],
    ['benchmarkMissing', !isMeasured],
    ['benchmarkTooSlow', cap === 0],
    ['deviceClassBelowMinimum', !meetsMinimumClass(tier, found.minimumClass)],
  ]
  return tests.flatMap(([exclusion, holds]) => (holds ? [exclusion] : []))
}

const memoryTier = ({ availableMemoryBytes }: DeviceEligibility) =>
  availableMemoryBytes < 1024 * mebibyte ? 1 : availableMemoryBytes < 3 * 1024 * mebibyte ? 2 : 3

/** 0 for whatever names no class that a device can have. */
const rankOf = (tier: string) => Math.max(tiers.indexOf(tier as (typeof tiers)[number]), 0)

/** What the most demanding plan of a release asks for. A class that nobody knows can't be met. */
export function strongestMinimumClass({ plans }: AiPracticePolicy, releaseId: string): string | undefined {
  const wanted = plans
    .filter(({ modelRelease }) => modelRelease.id === releaseId)
    .map(({ minDeviceClass }) => minDeviceClass.toUpperCase())
  return wanted.find((tier) => rankOf(tier) === 0) ?? wanted.sort((a, b) => rankOf(b) - rankOf(a))[0]
}

export function meetsMinimumClass(tier: string, minimum: string | undefined): boolean {
  if (!minimum) return true
  const [has, needs] = [rankOf(tier), rankOf(minimum.toUpperCase())]
  return has > 0 && needs > 0 && has >= needs
}
