import { FormatError, isJsonMap, type JsonMap, optionalTextForm, parseIsoDate, trimmedText } from '../../json.ts'
import { gql } from '../../net/document.ts'

/** What this device may prepare for practice against its engine. Written as JSON it reads back the same. */
export interface AiPracticePreparation {
  readonly availability: 'READY' | 'MANAGED_ONLY'
  readonly reason: string | null
  readonly policy: AiPracticePolicy | null
  readonly modelTransports: readonly ModelTransport[]
}

/** Which models there are and how they play. Only one with a valid signature counts: see `verifyPolicy`. */
export interface AiPracticePolicy {
  readonly payloadBase64Url: string
  readonly policyVersion: string
  readonly issuedAt: Date
  readonly expiresAt: Date
  readonly emergencyDisabled: boolean
  readonly maxOnlineRolloutPermille: number
  readonly offlineRolloutPermille: number
  readonly plans: readonly AiPracticePlan[]
  readonly signature: PolicySignature
}

export interface AiPracticePlan {
  readonly id: string
  readonly experienceBand: string
  readonly boardSize: number
  readonly rules: string
  readonly qualityRevision: string
  /** In thousandths of a point. */
  readonly komiMilli: number
  readonly minHandicap: number
  readonly maxHandicap: number
  readonly visits: number
  readonly maxThinkTimeMs: number
  readonly minDeviceClass: string
  readonly modelRelease: ModelRelease
  readonly opponent: PlanOpponent
}

/** A model file that never changes. */
export interface ModelRelease {
  readonly id: string
  readonly engineVersion: string
  readonly byteSize: number
  readonly checksumSha256: string
  readonly immutableObjectKey: string
}

export interface PlanOpponent {
  readonly userId: string
  readonly displayName: string
  readonly avatarUrl: string | null
  readonly goRank: string | null
}

/** Where a model can be fetched for a while. */
export interface ModelTransport {
  readonly modelReleaseId: string
  readonly downloadUrl: string
  readonly expiresAt: Date
}

export interface PolicySignature {
  readonly keyId: string
  readonly algorithm: string
  readonly value: string
}

export const aiPracticePreparationOperation = gql`query aiPracticePreparation($input: AiPracticePreparationInput!) {
  aiPracticePreparation(input: $input) {
    availability
    reason
    policy {
      payloadBase64Url policyVersion issuedAt expiresAt emergencyDisabled maxOnlineRolloutPermille offlineRolloutPermille
      plans {
        id experienceBand boardSize rules qualityRevision komiMilli minHandicap maxHandicap visits maxThinkTimeMs minDeviceClass
        modelRelease { id engineVersion byteSize checksumSha256 immutableObjectKey }
        opponent { userId displayName avatarUrl goRank }
      }
      signature { keyId algorithm value }
    }
    modelTransports { modelReleaseId downloadUrl expiresAt }
  }
}`

export function parseAiPracticePreparation(value: unknown): AiPracticePreparation {
  if (!isJsonMap(value)) throw new FormatError('Invalid AI practice response')
  return {
    availability: value.availability === 'READY' ? 'READY' : 'MANAGED_ONLY',
    reason: textOrNull(value.reason),
    policy: isJsonMap(value.policy) ? parsePolicy(value.policy) : null,
    modelTransports: objects(value, 'modelTransports').map(parseTransport),
  }
}

export function parsePolicy(json: JsonMap): AiPracticePolicy {
  const maxOnlineRolloutPermille = permille(json, 'maxOnlineRolloutPermille')
  const offlineRolloutPermille = permille(json, 'offlineRolloutPermille')
  return {
    payloadBase64Url: text(json, 'payloadBase64Url'),
    policyVersion: text(json, 'policyVersion'),
    issuedAt: instant(json, 'issuedAt'),
    expiresAt: instant(json, 'expiresAt'),
    emergencyDisabled: json.emergencyDisabled === true,
    maxOnlineRolloutPermille,
    offlineRolloutPermille,
    plans: objects(json, 'plans').map(parsePlan),
    signature: parseSignature(object(json, 'signature')),
  }
}

export function parsePlan(json: JsonMap): AiPracticePlan {
  const komiMilli = integer(json, 'komiMilli')
  const minHandicap = integer(json, 'minHandicap')
  const maxHandicap = integer(json, 'maxHandicap')
  const visits = integer(json, 'visits')
  const maxThinkTimeMs = integer(json, 'maxThinkTimeMs')
  const isSound =
    Math.abs(komiMilli) <= 50_000 &&
    0 <= minHandicap &&
    minHandicap <= maxHandicap &&
    maxHandicap <= 9 &&
    isBetween(visits, 2, 100_000) &&
    isBetween(maxThinkTimeMs, 1, 120_000)
  if (!isSound) throw new FormatError('Invalid AI practice quality parameters')
  return {
    id: text(json, 'id'),
    experienceBand: text(json, 'experienceBand'),
    boardSize: integer(json, 'boardSize'),
    rules: text(json, 'rules'),
    qualityRevision: text(json, 'qualityRevision'),
    komiMilli,
    minHandicap,
    maxHandicap,
    visits,
    maxThinkTimeMs,
    minDeviceClass: text(json, 'minDeviceClass'),
    modelRelease: parseModelRelease(object(json, 'modelRelease')),
    opponent: parseOpponent(object(json, 'opponent')),
  }
}

export function parseModelRelease(json: JsonMap): ModelRelease {
  const checksumSha256 = text(json, 'checksumSha256').toLowerCase()
  if (!/^[0-9a-f]{64}$/.test(checksumSha256)) throw new FormatError('Invalid AI practice model checksum')
  const byteSize = integer(json, 'byteSize')
  if (byteSize < 1) throw new FormatError('Invalid AI practice model size')
  return {
    id: text(json, 'id'),
    engineVersion: text(json, 'engineVersion'),
    byteSize,
    checksumSha256,
    immutableObjectKey: text(json, 'immutableObjectKey'),
  }
}

const parseOpponent = (json: JsonMap): PlanOpponent => ({
  userId: text(json, 'userId'),
  displayName: text(json, 'displayName'),
  avatarUrl: textOrNull(json.avatarUrl),
  goRank: textOrNull(json.goRank),
})

const parseTransport = (json: JsonMap): ModelTransport => ({
  modelReleaseId: text(json, 'modelReleaseId'),
  downloadUrl: text(json, 'downloadUrl'),
  expiresAt: instant(json, 'expiresAt'),
})

const parseSignature = (json: JsonMap): PolicySignature => ({
  keyId: text(json, 'keyId'),
  algorithm: text(json, 'algorithm'),
  value: text(json, 'value'),
})

const isBetween = (value: number, least: number, most: number) => least <= value && value <= most

const textOrNull = (value: unknown) => optionalTextForm(value) ?? null

function text(json: JsonMap, name: string): string {
  const value = trimmedText(json[name])
  if (value === undefined) throw new FormatError(`${name} is required`)
  return value
}

/** A whole number, also one that is written as a text. */
function integer(json: JsonMap, name: string): number {
  const value = json[name]
  const number = typeof value === 'string' && /^\s*[+-]?\d+\s*$/.test(value) ? Number(value) : value
  if (!Number.isInteger(number)) throw new FormatError(`${name} must be an integer`)
  return number as number
}

function permille(json: JsonMap, name: string): number {
  const value = integer(json, name)
  if (!isBetween(value, 0, 1000)) throw new FormatError(`${name} must be between 0 and 1000`)
  return value
}

function instant(json: JsonMap, name: string): Date {
  const date = parseIsoDate(json[name])
  if (!date) throw new FormatError(`${name} must be an ISO-8601 instant`)
  return date
}

function object(json: JsonMap, name: string): JsonMap {
  const value = json[name]
  if (!isJsonMap(value)) throw new FormatError(`${name} must be an object`)
  return value
}

function objects(json: JsonMap, name: string): JsonMap[] {
  const value = json[name]
  if (!Array.isArray(value)) throw new FormatError(`${name} must be a list`)
  return value.map((entry) => {
    if (!isJsonMap(entry)) throw new FormatError('Expected an object')
    return entry
  })
}
