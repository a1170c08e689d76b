import { type BoardPoint, type StoneColor, samePoint } from '#core/go/stone.ts'
import { FormatError, isJsonMap, type JsonMap } from '#core/json.ts'
import {
  type FeatureAssertionRecord,
  featureAssertions,
  featureTimings,
  fromWireName,
} from '#core/position-features/assertion.ts'
import { type RuntimePosition, runtimePositionKey } from '#core/position-features/runtime-position.ts'
import type { RuntimeSpeechContext } from './speech-context.ts'
import { basicFeatureKeys, techniqueKeyPattern } from './speech-package.ts'

/** Facts that were found to belong to this position and this request. */
export interface FeatureEvidence {
  readonly position: RuntimePosition
  readonly context: RuntimeSpeechContext
  readonly facts: readonly FeatureAssertionRecord[]
}

const colors: readonly StoneColor[] = ['black', 'white']
const mostFacts = 4096

function demand(holds: boolean, message: string): asserts holds {
  if (!holds) throw new FormatError(message)
}

/** What a server or the device has found. An analysis of another position must never make the coach speak. */
export function parseFeatureEvidence(
  envelope: JsonMap,
  position: RuntimePosition,
  context: RuntimeSpeechContext,
): FeatureEvidence {
  const { analysis } = envelope
  const positionKey = runtimePositionKey(position)
  const isOurs =
    !('speech' in envelope) &&
    envelope.schemaVersion === 'feature-evidence-service/1' &&
    isJsonMap(analysis) &&
    analysis.schemaVersion === 'runtime-rule-features/1' &&
    analysis.qualityPolicyRevision === 'runtime-rule-evidence/1' &&
    analysis.positionKey === positionKey &&
    context.positionKey === positionKey &&
    context.moveNumber === position.moves.length &&
    !(context.exposure === 'visible' && position.candidate)
  demand(isOurs, 'Invalid or stale feature analysis')

  const { result } = analysis
  const isKnown =
    isJsonMap(result) &&
    result.schemaVersion === 'go-step-features/1.0' &&
    (result.producerVersion === 'go-basic-rules/1' || result.producerVersion === 'go-basic-rules/2') &&
    (result.status === 'SUCCEEDED' || result.status === 'PARTIAL') &&
    Array.isArray(result.facts) &&
    result.facts.length <= mostFacts
  demand(isKnown, 'Invalid feature result')
  const knowsTechniques = result.producerVersion === 'go-basic-rules/2'
  const facts = (result.facts as readonly unknown[]).map((fact) => readFact(fact, position.size, knowsTechniques))
  return { position, context, facts }
}

function readFact(fact: unknown, size: number, knowsTechniques: boolean): FeatureAssertionRecord {
  demand(isJsonMap(fact) && typeof fact.featureKey === 'string', 'Invalid feature fact')
  const { featureKey, featureRevision, subject, parameters, evidence } = fact
  const isKnown =
    basicFeatureKeys.includes(featureKey as string) ||
    (knowsTechniques && techniqueKeyPattern.test(featureKey as string))
  demand(
    isKnown && featureRevision === 1 && isJsonMap(subject) && isJsonMap(parameters) && isJsonMap(evidence),
    'Invalid feature fact',
  )
  const stones = readStones(subject, size)
  const timing = fromWireName(featureTimings, fact.timing)
  const color = fromWireName(colors, subject.color)
  const assertion = fromWireName(featureAssertions, fact.assertion)
  demand(timing !== undefined && color !== undefined && assertion !== undefined, 'Unsupported feature enum')
  return {
    featureKey: featureKey as string,
    featureRevision: 1,
    timing,
    color,
    stones,
    assertion,
    parameters,
    evidence,
  }
}

function readStones({ kind, stones }: JsonMap, size: number): readonly BoardPoint[] {
  const isGroup = kind === 'GROUP' && Array.isArray(stones) && stones.length > 0 && stones.length <= size ** 2
  demand(isGroup, 'Invalid feature subject')
  const isLine = (value: unknown) => Number.isInteger(value) && (value as number) >= 0 && (value as number) < size
  const points = stones.map((stone): BoardPoint => {
    demand(isJsonMap(stone) && isLine(stone.x) && isLine(stone.y), 'Invalid feature target')
    return { column: stone.x as number, row: stone.y as number }
  })
  const isRepeated = points.some((point, index) => points.findIndex((other) => samePoint(other, point)) !== index)
  demand(!isRepeated, 'Duplicate feature target')
  return points
}
