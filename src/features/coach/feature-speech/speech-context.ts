import { digestOf } from '#core/digest.ts'
import type { StoneColor } from '#core/go/stone.ts'
import { FormatError, type JsonMap } from '#core/json.ts'
import { enumWireName } from '#core/position-features/assertion.ts'

export const featureIntents = ['observe', 'explain', 'hint', 'recap'] as const
export type FeatureIntent = (typeof featureIntents)[number]

/** How much the learner has seen: the position, the move on the board, the answer. */
export const featureExposures = ['visible', 'played', 'revealed'] as const
export type FeatureExposure = (typeof featureExposures)[number]

export const showsAsMuchAs = (seen: FeatureExposure, needed: FeatureExposure): boolean =>
  featureExposures.indexOf(seen) >= featureExposures.indexOf(needed)

export type SpeechScene = 'aiGame' | 'gameReview'

/** Who asks for a line, about what, and what the learner knows already. The keys are digests or other opaque names. */
export interface RuntimeSpeechContext {
  readonly accountKey: string
  readonly sessionKey: string
  readonly recordKey: string
  readonly recordRevision: number
  readonly branchKey: string
  readonly moveNumber: number
  readonly generation: number
  readonly requestKey: string
  readonly positionKey: string
  readonly scene: SpeechScene
  /** The wire name of a `CoachEvent`. */
  readonly event: string
  readonly phase: string
  readonly intent: FeatureIntent
  readonly exposure: FeatureExposure
  readonly locale: 'zh-CN' | 'en'
  readonly coachId: string
  /** From whose side it is said. */
  readonly perspective: StoneColor
}

const identifier = /^[A-Za-z0-9_.:-]{1,128}$/
/** Before the learner has tried a move, the coach may only speak of what lies on the board. */
const openPhases = ['explaining', 'challenging']

export function makeRuntimeSpeechContext(context: RuntimeSpeechContext): RuntimeSpeechContext {
  const { accountKey, sessionKey, recordKey, branchKey, requestKey, scene, event, phase, coachId } = context
  const names = [accountKey, sessionKey, recordKey, branchKey, requestKey, event, phase, coachId]
  const isSound =
    names.every((name) => identifier.test(name)) &&
    [context.recordRevision, context.generation, context.moveNumber].every((count) => count >= 0) &&
    context.moveNumber <= 4096 &&
    /^[a-f0-9]{64}$/.test(context.positionKey) &&
    ['zh-CN', 'en'].includes(context.locale) &&
    ['aiGame', 'gameReview'].includes(scene)
  if (!isSound) throw new FormatError('Invalid runtime context')
  const isOpen = scene === 'gameReview' && openPhases.includes(phase)
  const tellsTooMuch = context.exposure !== 'visible' || !['observe', 'hint'].includes(context.intent)
  if (isOpen && tellsTooMuch) throw new FormatError('Pre-challenge exposure is restricted')
  return context
}

const fields = (context: RuntimeSpeechContext) => [
  context.accountKey,
  context.sessionKey,
  context.recordKey,
  context.recordRevision,
  context.branchKey,
  context.moveNumber,
  context.generation,
  context.requestKey,
  context.positionKey,
  context.scene,
  context.event,
  context.phase,
  context.intent,
  context.exposure,
  context.locale,
  context.coachId,
  context.perspective,
]

export function sameRuntimeContext(a: RuntimeSpeechContext, b: RuntimeSpeechContext): boolean {
  const others = fields(b)
  return fields(a).every((value, index) => value === others[index])
}

/** Gives the request's facts names under which they can be referred to later. */
export function occurrenceKeysOf(context: RuntimeSpeechContext): (index: number) => string {
  const { accountKey, sessionKey, recordKey, recordRevision, branchKey, generation, requestKey, positionKey } = context
  const parts = [accountKey, sessionKey, recordKey, recordRevision, branchKey, generation, requestKey, positionKey]
  const digest = digestOf(`runtime-occurrence/1|${parts.join('|')}`)
  return (index) => `${digest}:${`${index}`.padStart(4, '0')}`
}

/** Which of the facts a name stands for. */
export const factIndexOf = (occurrenceKey: string): number => Number(occurrenceKey.split(':').at(-1))

export const runtimeOccurrenceKey = (context: RuntimeSpeechContext, index: number): string =>
  occurrenceKeysOf(context)(index)

export const runtimeContextMap = (context: RuntimeSpeechContext): JsonMap => ({
  accountKey: context.accountKey,
  sessionKey: context.sessionKey,
  recordKey: context.recordKey,
  recordRevision: context.recordRevision,
  branchKey: context.branchKey,
  moveNumber: context.moveNumber,
  generation: context.generation,
  requestKey: context.requestKey,
  positionKey: context.positionKey,
  scene: context.scene,
  event: context.event,
  phase: context.phase,
  intent: enumWireName(context.intent),
  exposure: enumWireName(context.exposure),
  locale: context.locale,
  coachId: context.coachId,
  perspective: enumWireName(context.perspective),
})
