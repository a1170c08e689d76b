import { digestOf } from '#core/digest.ts'
import type { JsonMap } from '#core/json.ts'
import { enumWireName } from '#core/position-features/assertion.ts'
import type { FeatureEvidence } from './feature-evidence.ts'
import {
  candidatesIn,
  type FeatureResolutionReason,
  isMomentOf,
  matchRuleBinding,
  type SubjectBinding,
} from './matching.ts'
import { type SelectionMemory, type SelectionResult, selectFeatureSpeech, variantStyleScore } from './selection.ts'
import {
  type RuntimeSpeechContext,
  runtimeContextMap,
  runtimeOccurrenceKey,
  sameRuntimeContext,
  showsAsMuchAs,
} from './speech-context.ts'
import {
  type FeatureSpeechAudio,
  type FeatureSpeechPackage,
  type FeatureSpeechRule,
  type FeatureSpeechVariant,
  isSchemaTwoPackage,
} from './speech-package.ts'

type SelectionTrace = Pick<SelectionResult, 'rotationIndex' | 'cooldownBlocked' | 'strengthFiltered'>

/** One line chosen for one request, with all that it takes to say why. */
export interface ResolvedFeatureSpeech {
  readonly resolutionId: string
  readonly packageKey: string
  readonly packageRevision: number
  readonly packageSha256: string
  readonly ruleKey: string
  readonly ruleRevision: number
  readonly variant: FeatureSpeechVariant
  readonly context: RuntimeSpeechContext
  readonly binding: SubjectBinding
  /** Packages of the first form have none. */
  readonly selection?: SelectionTrace | undefined
}

export interface SpeechResolution {
  readonly reason: FeatureResolutionReason
  readonly resolved?: ResolvedFeatureSpeech
}

interface SpeechCandidate {
  readonly rule: FeatureSpeechRule
  readonly binding: SubjectBinding
  readonly variants: readonly { readonly variant: FeatureSpeechVariant; readonly score: number }[]
}

const isFor =
  ({ coachId, locale }: RuntimeSpeechContext) =>
  (variant: FeatureSpeechVariant) =>
    variant.coachId === coachId && variant.locale === locale

/** Whether it is worth looking for evidence at all. */
export const hasApplicableRule = ({ rules }: FeatureSpeechPackage, context: RuntimeSpeechContext): boolean =>
  rules.some(
    ({ binding, variants }) =>
      isMomentOf(binding, context) &&
      showsAsMuchAs(context.exposure, binding.exposure) &&
      variants.some(isFor(context)),
  )

/** Decides whether the coach says anything about the position, and which line. */
export function resolveFeatureSpeech(
  speechPackage: FeatureSpeechPackage,
  evidence: FeatureEvidence,
  context: RuntimeSpeechContext,
  memory: SelectionMemory,
  strengthIndex?: number,
): SpeechResolution {
  if (!sameRuntimeContext(evidence.context, context)) return { reason: 'staleContext' }
  const facts = candidatesIn(evidence)
  const candidates: SpeechCandidate[] = []
  let isLocaleMissing = false
  let silence: FeatureResolutionReason = 'noMatch'
  for (const rule of speechPackage.rules) {
    const { reason, bindings } = matchRuleBinding(facts, context, rule.binding)
    if (reason !== 'matched') {
      if (reason !== 'noMatch') silence = reason
      continue
    }
    const own = rule.variants.filter(isFor(context))
    isLocaleMissing ||= own.length === 0
    const variants = own
      .map((variant) => ({ variant, score: variantStyleScore(variant.style) }))
      .filter(({ score }) => score >= 0)
    if (variants.length) candidates.push({ rule, binding: bindings[0]!, variants })
  }
  if (!candidates.length) return { reason: isLocaleMissing ? 'localeUnavailable' : silence }

  const selection = selectFeatureSpeech(
    {
      moveNumber: context.moveNumber,
      hint: context.intent === 'hint',
      strengthIndex,
      candidates: candidates.map(({ rule, variants }) => ({
        ruleKey: rule.key,
        priority: rule.priority,
        conditionCount: rule.binding.conditions.length,
        policy: rule.selection,
        variants: variants.map(({ variant, score }) => ({ speechKey: variant.speechKey, score })),
      })),
    },
    memory,
  )
  if (selection.outcome !== 'selected') {
    return { reason: selection.outcome === 'noCandidate' ? 'noMatch' : selection.outcome }
  }
  const { rule, binding, variants } = candidates.find((candidate) => candidate.rule.key === selection.ruleKey)!
  const { variant } = variants.find((candidate) => candidate.variant.speechKey === selection.speechKey)!
  return { reason: 'matched', resolved: resolvedSpeech(speechPackage, context, rule, variant, binding, selection) }
}

function resolvedSpeech(
  speechPackage: FeatureSpeechPackage,
  context: RuntimeSpeechContext,
  rule: FeatureSpeechRule,
  variant: FeatureSpeechVariant,
  binding: SubjectBinding,
  { rotationIndex, cooldownBlocked, strengthFiltered }: SelectionResult,
): ResolvedFeatureSpeech {
  const { packageKey, revision, contentSha256 } = speechPackage
  const names = [
    packageKey,
    revision,
    contentSha256,
    rule.key,
    rule.revision,
    variant.speechKey,
    variant.speechRevision,
    variant.variantRevision,
    variant.textSha256,
    runtimeOccurrenceKey(context, 0),
    context.scene,
    context.event,
    context.phase,
    enumWireName(context.intent),
    enumWireName(context.exposure),
    context.locale,
    context.coachId,
    enumWireName(context.perspective),
  ]
  return {
    resolutionId: digestOf(`runtime-resolution/1|${names.join('|')}`),
    packageKey,
    packageRevision: revision,
    packageSha256: contentSha256,
    ruleKey: rule.key,
    ruleRevision: rule.revision,
    variant,
    context,
    binding,
    selection: isSchemaTwoPackage(speechPackage) ? { rotationIndex, cooldownBlocked, strengthFiltered } : undefined,
  }
}

export const deliveryModeOf = ({ audio }: FeatureSpeechVariant): string => (audio ? 'AUDIO' : 'TEXT_ONLY')

const featureSpeechAudioMap = ({ voiceId, url, durationMs, fileSha256 }: FeatureSpeechAudio): JsonMap => ({
  voiceId,
  url,
  durationMs,
  fileSha256,
})

const selectionTraceMap = ({ rotationIndex, cooldownBlocked, strengthFiltered }: SelectionTrace): JsonMap => ({
  policy: 'runtime-selection/1',
  rotationIndex,
  cooldownBlocked,
  strengthFiltered,
})

/** The line as it is written down. */
export function resolvedFeatureSpeechMap(speech: ResolvedFeatureSpeech): JsonMap {
  const { variant, binding, selection } = speech
  const { audio } = variant
  return {
    schemaVersion: `resolved-feature-speech/${selection ? 2 : 1}`,
    resolutionId: speech.resolutionId,
    packageKey: speech.packageKey,
    packageRevision: speech.packageRevision,
    packageSha256: speech.packageSha256,
    ruleKey: speech.ruleKey,
    ruleRevision: speech.ruleRevision,
    variant: {
      speechKey: variant.speechKey,
      speechRevision: variant.speechRevision,
      variantRevision: variant.variantRevision,
      locale: variant.locale,
      coachId: variant.coachId,
      text: variant.text,
      sentences: variant.sentences,
      textSha256: variant.textSha256,
      style: variant.style,
      ...(audio && { audio: featureSpeechAudioMap(audio) }),
    },
    audioMode: deliveryModeOf(variant),
    context: runtimeContextMap(speech.context),
    subjects: binding.subjects,
    evidenceRefs: binding.evidence,
    ...(selection && { selection: selectionTraceMap(selection) }),
  }
}
