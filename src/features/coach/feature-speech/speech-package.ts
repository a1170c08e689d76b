import { utf8ToBytes } from '@noble/hashes/utils.js'
import { digestOf } from '#core/digest.ts'
import { isJsonMap, type JsonMap } from '#core/json.ts'
import { featureTimings, fromWireName } from '#core/position-features/assertion.ts'
import {
  type FeatureCondition,
  type FeaturePredicate,
  featureOperators,
  featureQuantifiers,
  validateConditions,
} from './conditions.ts'
import { demand, PackageFormatError } from './package-format-error.ts'
import { type FeatureExposure, type FeatureIntent, featureExposures, featureIntents } from './speech-context.ts'

/** Whose groups a rule speaks of, seen from the learner. */
const featurePerspectives = ['self', 'opponent', 'any'] as const
export type FeaturePerspective = (typeof featurePerspectives)[number]

const selectionRotations = ['fixed', 'exhaustThenRepeat'] as const
type SelectionRotation = (typeof selectionRotations)[number]

/** When a rule speaks. */
export interface FeatureRuntimeBinding {
  readonly scene: string
  readonly event: string
  readonly phase: string
  readonly intent: FeatureIntent
  readonly exposure: FeatureExposure
  readonly perspective: FeaturePerspective
  readonly conditions: readonly FeatureCondition[]
  readonly techniqueKey?: string | undefined
}

/** How a rule stands among others. */
export interface FeatureSelectionPolicy {
  /** 0 goes before all others, and is never tired. */
  readonly tier: number
  readonly cooldownMoves: number
  readonly rotation: SelectionRotation
  /** On the scale from 0, 30 kyu, to 38, 9 dan. */
  readonly minStrengthIndex?: number | undefined
  readonly maxStrengthIndex?: number | undefined
}

export interface FeatureSpeechStyle {
  readonly personalityTags: readonly string[]
  readonly emotion: string
  readonly intensity: number
}

export interface FeatureSpeechAudio {
  readonly voiceId: string
  readonly url: string
  readonly fileSha256: string
  readonly durationMs: number
}

/** One wording, for one coach in one language. */
export interface FeatureSpeechVariant {
  readonly speechKey: string
  readonly speechRevision: number
  readonly variantRevision: number
  readonly locale: string
  readonly coachId: string
  readonly text: string
  readonly textSha256: string
  readonly sentences: readonly string[]
  readonly style: FeatureSpeechStyle
  readonly audio?: FeatureSpeechAudio | undefined
}

export interface FeatureSpeechRule {
  readonly key: string
  readonly revision: number
  readonly priority: number
  readonly binding: FeatureRuntimeBinding
  readonly variants: readonly FeatureSpeechVariant[]
  readonly selection: FeatureSelectionPolicy
}

export interface FeatureSpeechPackage {
  readonly schemaVersion: string
  readonly packageKey: string
  readonly revision: number
  readonly contentSha256: string
  readonly rules: readonly FeatureSpeechRule[]
  readonly techniqueKeys: ReadonlySet<string>
}

export const defaultSelectionPolicy: FeatureSelectionPolicy = { tier: 1, cooldownMoves: 0, rotation: 'fixed' }

export const basicFeatureKeys: readonly string[] = [
  'go.group.liberties',
  'go.group.in_atari',
  'go.move.capture',
  'go.move.gives_atari',
  'go.move.connects_groups',
  'go.move.escapes_atari',
]
export const techniqueKeyPattern = /^go\.tactic\.[a-z][a-z0-9_]{1,40}$/
export const speechEmotions = ['neutral', 'encouraging', 'calming', 'celebratory', 'reflective', 'serious']
export const personalityTags = ['warm', 'playful', 'rigorous', 'calm', 'encouraging', 'concise']

const schemaOne = 'feature-speech-package/1'
const schemaTwo = 'feature-speech-package/2'
export const isSchemaTwoPackage = ({ schemaVersion }: Pick<FeatureSpeechPackage, 'schemaVersion'>): boolean =>
  schemaVersion === schemaTwo

const basicFields = ['libertyCount', 'capturedCount', 'connectedGroupCount']
const largestPackage = 2 ** 21
const deepest = 24
const highest = 2 ** 31 - 1
const identifier = /^[A-Za-z][A-Za-z0-9_.:-]{0,127}$/
const digest = /^[0-9a-f]{64}$/

function readObject(value: unknown): JsonMap {
  demand(isJsonMap(value), 'Expected object')
  return value
}

function readText(map: JsonMap, key: string): string {
  const value = map[key]
  demand(typeof value === 'string' && value.length <= 8192, `Invalid ${key}`)
  return value
}

function readIdentifier(map: JsonMap, key: string): string {
  const text = readText(map, key)
  demand(identifier.test(text), `Invalid ${key}`)
  return text
}

function readInteger(map: JsonMap, key: string, least = 1, most = highest): number {
  const value = map[key]
  demand(Number.isInteger(value) && (value as number) >= least && (value as number) <= most, `Invalid ${key}`)
  return value as number
}

function readList(map: JsonMap, key: string, least: number, most: number): readonly unknown[] {
  const value = map[key]
  demand(Array.isArray(value) && value.length >= least && value.length <= most, `Invalid ${key}`)
  return value
}

function readWord<T extends string>(members: readonly T[], value: unknown): T {
  const member = fromWireName(members, value)
  demand(member !== undefined, 'Unsupported feature enum')
  return member
}

/** Brackets within texts don't count. */
function isNestedTooDeep(text: string): boolean {
  let depth = 0
  for (let index = 0; index < text.length; index++) {
    const sign = text[index]
    if (sign === '"') {
      index++
      while (index < text.length && text[index] !== '"') index += text[index] === '\\' ? 2 : 1
    } else if (sign === '{' || sign === '[') {
      if (++depth > deepest) return true
    } else if (sign === '}' || sign === ']') depth--
  }
  return false
}

/**
 * Once read, 1.0 and 1 are the same, but only one of them is an integer: what is written as a fraction or with an exponent
 * becomes a number that no reader takes.
 */
const markFractions = (text: string): string =>
  text.replace(/"[^"\\]*(?:\\.[^"\\]*)*"|-?\d+(?:\.\d+)?(?:[eE][+-]?\d+)?/g, (token) =>
    token[0] !== '"' && /[.eE]/.test(token) ? '1e999' : token,
  )

/** The one way to write a value, over which digests are taken. */
export function canonicalPackageJson(value: unknown): string {
  if (Array.isArray(value)) return `[${value.map(canonicalPackageJson).join(',')}]`
  if (isJsonMap(value)) {
    const members = Object.keys(value).sort()
    return `{${members.map((key) => `${JSON.stringify(key)}:${canonicalPackageJson(value[key])}`).join(',')}}`
  }
  const isWritable = typeof value !== 'number' || value === (value | 0)
  demand(isWritable, 'Package numbers must be 32-bit integers')
  return JSON.stringify(value)
}

function decode(text: string): JsonMap {
  try {
    return readObject(JSON.parse(markFractions(text)))
  } catch (error) {
    throw error instanceof SyntaxError ? new PackageFormatError(error.message) : error
  }
}

/** What the app can do with the package, as far as its payload says. */
interface Capabilities {
  readonly isSchemaTwo: boolean
  readonly techniqueKeys: ReadonlySet<string>
}

export function parseFeatureSpeechPackage(text: string): FeatureSpeechPackage {
  demand(utf8ToBytes(text).length <= largestPackage, 'Package size')
  demand(!isNestedTooDeep(text), 'Package nesting')
  const document = decode(text)
  const schemaVersion = readText(document, 'schemaVersion')
  demand(schemaVersion === schemaOne || schemaVersion === schemaTwo, 'Package schema')
  const packageKey = readIdentifier(document, 'packageKey')
  const revision = readInteger(document, 'revision')
  const payload = readObject(document.payload)
  const contentSha256 = readText(document, 'contentSha256')
  demand(digestOf(canonicalPackageJson(payload)) === contentSha256, 'Package hash mismatch')

  const able = readCapabilities(payload, schemaVersion === schemaTwo)
  const keys = new Set<string>()
  const rules = readList(payload, 'rules', 1, 256).map((rule) => readRule(readObject(rule), able, keys))
  const inUse = new Set(rules.flatMap(({ binding }) => binding.techniqueKey ?? []))
  demand(inUse.size === able.techniqueKeys.size, 'techniqueKeys must list the keys in use')
  return { schemaVersion, packageKey, revision, contentSha256, rules, techniqueKeys: able.techniqueKeys }
}

function readCapabilities(payload: JsonMap, isSchemaTwo: boolean): Capabilities {
  const extractor = readText(payload, 'extractorRevision')
  const isAble =
    ['go-basic-rules/1', 'go-basic-rules/2'].includes(extractor) &&
    readText(payload, 'matcherRevision') === 'runtime-feature-matcher/1' &&
    readText(payload, 'qualityPolicyRevision') === 'runtime-rule-evidence/1' &&
    (isSchemaTwo
      ? readText(payload, 'selectionPolicyRevision') === 'runtime-selection/1'
      : !('selectionPolicyRevision' in payload))
  demand(isAble, 'UNSUPPORTED_CAPABILITY')
  if (!('techniqueKeys' in payload)) return { isSchemaTwo, techniqueKeys: new Set() }
  demand(extractor === 'go-basic-rules/2', 'UNSUPPORTED_CAPABILITY')
  const listed = readList(payload, 'techniqueKeys', 0, 64)
  const techniqueKeys = new Set(
    listed.filter((key): key is string => typeof key === 'string' && techniqueKeyPattern.test(key)),
  )
  demand(techniqueKeys.size === listed.length, 'Invalid techniqueKeys')
  return { isSchemaTwo, techniqueKeys }
}

function readRule(rule: JsonMap, able: Capabilities, keys: Set<string>): FeatureSpeechRule {
  const key = readIdentifier(rule, 'key')
  demand(!keys.has(key), 'Duplicate rule identity')
  keys.add(key)
  const binding = readBinding(readObject(rule.binding), able)
  const slots = new Set<string>()
  const variants = readList(rule, 'variants', 1, 80).map((variant) => readVariant(readObject(variant), able, slots))
  demand(able.isSchemaTwo || !('selection' in rule), 'UNSUPPORTED_CAPABILITY')
  return {
    key,
    binding,
    variants,
    revision: readInteger(rule, 'revision'),
    priority: readInteger(rule, 'priority', 0, 1000),
    selection: able.isSchemaTwo ? readSelection(readObject(rule.selection)) : defaultSelectionPolicy,
  }
}

function readBinding(map: JsonMap, { techniqueKeys }: Capabilities): FeatureRuntimeBinding {
  const binding = {
    scene: readText(map, 'scene'),
    event: readText(map, 'event'),
    phase: readText(map, 'phase'),
    intent: readWord(featureIntents, map.intent),
    exposure: readWord(featureExposures, map.exposure),
    perspective: readWord(featurePerspectives, map.perspective),
    conditions: readList(map, 'conditions', 1, 32).map((condition) => readCondition(readObject(condition))),
  }
  const { scene, event, phase, conditions } = binding
  const isKnown = ['aiGame', 'gameReview'].includes(scene) && event.trim() !== '' && phase.trim() !== ''
  demand(isKnown, 'Invalid runtime binding')
  validateConditions(conditions)
  let techniqueKey: string | undefined
  for (const { featureKey, revision, predicates } of conditions) {
    const isTechnique = techniqueKeys.has(featureKey)
    const isBasic =
      basicFeatureKeys.includes(featureKey) && predicates.every(({ field }) => basicFields.includes(field))
    demand((isTechnique || isBasic) && revision === 1, 'UNSUPPORTED_CAPABILITY')
    if (!isTechnique) continue
    demand((techniqueKey ?? featureKey) === featureKey, 'A rule may name one technique')
    techniqueKey = featureKey
  }
  return { ...binding, techniqueKey }
}

const readCondition = (map: JsonMap): FeatureCondition => ({
  key: readText(map, 'key'),
  featureKey: readText(map, 'featureKey'),
  revision: readInteger(map, 'revision'),
  quantifier: readWord(featureQuantifiers, map.quantifier),
  subjectVariable: readText(map, 'subjectVariable'),
  timing: readWord(featureTimings, map.timing),
  predicates: readList(map, 'predicates', 0, 16).map((predicate) => readPredicate(readObject(predicate))),
})

const readPredicate = (map: JsonMap): FeaturePredicate => ({
  field: readText(map, 'field'),
  operator: readWord(featureOperators, map.operator),
  value: readInteger(map, 'value', 0, 361),
})

function readVariant(map: JsonMap, { isSchemaTwo }: Capabilities, slots: Set<string>): FeatureSpeechVariant {
  const speechKey = readIdentifier(map, 'speechKey')
  const speechRevision = readInteger(map, 'speechRevision')
  const variantRevision = readInteger(map, 'variantRevision')
  const locale = readText(map, 'locale')
  const coachId = readIdentifier(map, 'coachId')
  const isSpoken = readText(map, 'audioMode') === 'AUDIO'
  const isSupported =
    ['zh-CN', 'en'].includes(locale) &&
    map.audioUrl == null &&
    (isSpoken ? isSchemaTwo : map.audioMode === 'TEXT_ONLY') &&
    isSpoken === (map.audio != null)
  demand(isSupported, 'Unsupported locale or audio')
  const slot = `${speechKey}:${locale}:${coachId}`
  demand(!slots.has(slot), 'Duplicate variant slot')
  slots.add(slot)

  const text = readText(map, 'text')
  const textSha256 = readText(map, 'textSha256')
  const isSame = text.trim() !== '' && text.length <= 3000 && digestOf(text) === textSha256
  demand(isSame, 'Speech hash mismatch')
  const sentences = readList(map, 'sentences', 1, 16).map((sentence) => {
    demand(typeof sentence === 'string' && sentence.trim() !== '' && sentence.length <= 240, 'Invalid sentence')
    return sentence
  })
  demand(sentences.join('') === text, 'Sentence text mismatch')
  const style = readStyle(readObject(map.style))
  const audio = isSpoken ? readAudio(readObject(map.audio)) : undefined
  return {
    speechKey,
    speechRevision,
    variantRevision,
    locale,
    coachId,
    text,
    textSha256,
    sentences,
    style,
    audio,
  }
}

function readStyle(map: JsonMap): FeatureSpeechStyle {
  const tags = readList(map, 'personalityTags', 0, 6).map((tag) => {
    demand(typeof tag === 'string', 'Invalid personality tag')
    return tag
  })
  const emotion = readText(map, 'emotion')
  const intensity = readInteger(map, 'intensity', 0, 3)
  const areKnown = new Set(tags).size === tags.length && tags.every((tag) => personalityTags.includes(tag))
  demand(areKnown && speechEmotions.includes(emotion), 'Invalid speech style')
  return { personalityTags: tags.sort(), emotion, intensity }
}

function readAudio(map: JsonMap): FeatureSpeechAudio {
  const url = readText(map, 'url')
  demand(url.startsWith('https://') && url.length <= 1024, 'Invalid audio url')
  const fileSha256 = readText(map, 'fileSha256')
  demand(digest.test(fileSha256), 'Invalid audio hash')
  return {
    url,
    fileSha256,
    voiceId: readIdentifier(map, 'voiceId'),
    durationMs: readInteger(map, 'durationMs', 1, 120_000),
  }
}

function readSelection(map: JsonMap): FeatureSelectionPolicy {
  const rotation = fromWireName(selectionRotations, readText(map, 'rotation'))
  demand(rotation !== undefined, 'Invalid rotation')
  const strength = (key: string) => (map[key] == null ? undefined : readInteger(map, key, 0, 38))
  const policy = {
    rotation,
    tier: readInteger(map, 'tier', 0, 2),
    cooldownMoves: readInteger(map, 'cooldownMoves', 0, 300),
    minStrengthIndex: strength('minStrengthIndex'),
    maxStrengthIndex: strength('maxStrengthIndex'),
  }
  const { tier, cooldownMoves, minStrengthIndex = 0, maxStrengthIndex = 38 } = policy
  demand(tier > 0 || cooldownMoves === 0, 'Tier 0 rules cannot cool down')
  demand(minStrengthIndex <= maxStrengthIndex, 'Invalid strength range')
  return policy
}
