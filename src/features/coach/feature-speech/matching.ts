import { FormatError, type JsonMap } from '#core/json.ts'
import {
  type FeatureAssertion,
  type FeatureAssertionRecord,
  featureSubjectKey,
} from '#core/position-features/assertion.ts'
import { type FeatureCondition, type FeaturePredicate, validateConditions } from './conditions.ts'
import type { FeatureEvidence } from './feature-evidence.ts'
import { occurrenceKeysOf, type RuntimeSpeechContext, showsAsMuchAs } from './speech-context.ts'
import type { FeatureRuntimeBinding } from './speech-package.ts'

/** Why the coach speaks, or does not. */
export type FeatureResolutionReason =
  | 'matched'
  | 'noMatch'
  | 'staleContext'
  | 'exposureBlocked'
  | 'insufficientEvidence'
  | 'localeUnavailable'
  | 'cooldown'
  | 'strengthFiltered'

/** One way in which the conditions hold: which group each variable stands for, and which fact proves each condition. */
export interface SubjectBinding {
  readonly subjects: Readonly<Record<string, string>>
  readonly evidence: Readonly<Record<string, string>>
}

export interface ConditionMatch {
  readonly reason: FeatureResolutionReason
  readonly bindings: readonly SubjectBinding[]
}

/** A fact under the names of the request. */
export interface EvidenceCandidate {
  readonly evidenceRef: string
  readonly subjectKey: string
  readonly fact: FeatureAssertionRecord
}

/** All rules are held against the same candidates. */
export function candidatesIn({ facts, context }: FeatureEvidence): readonly EvidenceCandidate[] {
  demand(facts.length <= mostCandidates, 'Too many candidates')
  const referenceOf = occurrenceKeysOf(context)
  return facts.map((fact, index) => ({
    evidenceRef: referenceOf(index),
    subjectKey: featureSubjectKey(fact),
    fact,
  }))
}

const mostBindings = 256
const mostCandidates = 4096

function demand(holds: boolean, message: string) {
  if (!holds) throw new FormatError(message)
}

export function mapsEqual(a: JsonMap, b: JsonMap): boolean {
  const keys = Object.keys(a)
  return keys.length === Object.keys(b).length && keys.every((key) => Object.hasOwn(b, key) && a[key] === b[key])
}

export function matchRuleBinding(
  candidates: readonly EvidenceCandidate[],
  context: RuntimeSpeechContext,
  binding: FeatureRuntimeBinding,
): ConditionMatch {
  const { perspective, exposure, conditions } = binding
  const without = (reason: FeatureResolutionReason): ConditionMatch => ({ reason, bindings: [] })
  if (!isMomentOf(binding, context)) return without('noMatch')
  const tellsMove = context.exposure === 'visible' && conditions.some(({ timing }) => timing === 'afterMove')
  if (!showsAsMuchAs(context.exposure, exposure) || tellsMove) return without('exposureBlocked')

  const own = candidates.filter(
    ({ fact }) => perspective === 'any' || perspective === (fact.color === context.perspective ? 'self' : 'opponent'),
  )
  const bindings = bindConditions(conditions, own)
  return bindings.length ? { reason: 'matched', bindings } : without('noMatch')
}

export const isMomentOf = (binding: FeatureRuntimeBinding, context: RuntimeSpeechContext): boolean =>
  binding.scene === context.scene &&
  binding.event === context.event &&
  binding.phase === context.phase &&
  binding.intent === context.intent

export function bindConditions(
  conditions: readonly FeatureCondition[],
  pool: readonly EvidenceCandidate[],
): readonly SubjectBinding[] {
  validateConditions(conditions)
  const of = (quantifier: string) => conditions.filter((condition) => condition.quantifier === quantifier)
  const whereAllHold = of('all').reduce<readonly SubjectBinding[]>(
    (bindings, condition) => extendBindings(bindings, condition, pool, 'present'),
    [{ subjects: {}, evidence: {} }],
  )
  const choices = of('any')
  const bindings = choices.length
    ? choices.flatMap((condition) => extendBindings(whereAllHold, condition, pool, 'present'))
    : whereAllHold
  demand(bindings.length <= mostBindings, 'More than 256 subject combinations')
  return of('none')
    .reduce((left, condition) => extendBindings(left, condition, pool, 'absent'), bindings)
    .filter((binding, index, all) => all.findIndex((other) => isSame(other, binding)) === index)
}

const isSame = (a: SubjectBinding, b: SubjectBinding) =>
  mapsEqual(a.subjects, b.subjects) && mapsEqual(a.evidence, b.evidence)

/** Each binding with every fact that proves the condition for it. Only what is bound already can lack something. */
export function extendBindings(
  bindings: readonly SubjectBinding[],
  { key, featureKey, revision, timing, predicates, subjectVariable }: FeatureCondition,
  pool: readonly EvidenceCandidate[],
  required: FeatureAssertion,
): readonly SubjectBinding[] {
  const about = pool.filter(({ fact }) => fact.featureKey === featureKey && fact.timing === timing)
  const proofs = about.filter(
    ({ fact, subjectKey }) =>
      fact.featureRevision === revision &&
      fact.assertion === required &&
      predicates.every((predicate) => holdsFor(predicate, fact.parameters)) &&
      !about.some((other) => other.subjectKey === subjectKey && contradicts(other.fact, fact)),
  )
  const extended = bindings.flatMap(({ subjects, evidence }) => {
    const bound = subjects[subjectVariable]
    if (bound === undefined && required === 'absent') return []
    return proofs
      .filter(({ subjectKey }) => (bound ?? subjectKey) === subjectKey)
      .map(({ subjectKey, evidenceRef }) => ({
        subjects: { ...subjects, [subjectVariable]: subjectKey },
        evidence: { ...evidence, [key]: evidenceRef },
      }))
  })
  demand(extended.length <= mostBindings, 'More than 256 subject combinations')
  return extended
}

function holdsFor({ field, operator, value }: FeaturePredicate, parameters: JsonMap): boolean {
  const number = parameters[field]
  if (typeof number !== 'number' || !Number.isFinite(number)) return false
  if (operator === 'eq') return number === value
  return operator === 'gte' ? number >= value : number <= value
}

const contradicts = (other: FeatureAssertionRecord, fact: FeatureAssertionRecord): boolean =>
  other.assertion !== 'unknown' && (other.assertion !== fact.assertion || !mapsEqual(other.parameters, fact.parameters))
