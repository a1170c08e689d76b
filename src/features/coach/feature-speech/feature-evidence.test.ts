import { expect, test } from 'vitest'
import type { JsonMap } from '#core/json.ts'
import { featureEvidence, positionFeatures } from '#core/position-features/technique-features.ts'
import { parseFeatureEvidence } from './feature-evidence.ts'
import { testContext, testPosition } from './test-request.ts'

const found = featureEvidence(testPosition)
const analysis = found.analysis as JsonMap
const result = analysis.result as JsonMap
const [fact] = result.facts as [JsonMap]
const stone = { x: 4, y: 1 }

const withResult = (changed: JsonMap) => ({ ...found, analysis: { ...analysis, result: { ...result, ...changed } } })
const withFact = (changed: JsonMap) => withResult({ facts: [{ ...fact, ...changed }] })
const about = (...stones: JsonMap[]) => withFact({ subject: { kind: 'GROUP', color: 'BLACK', stones } })

test('what the device finds belongs to the position and the request', () => {
  const { facts } = parseFeatureEvidence(found, testPosition, testContext())
  expect(facts.some(({ featureKey }) => featureKey === 'go.tactic.can_extend')).toBe(true)
  expect(facts).toEqual(positionFeatures(testPosition).facts)
})

test.each([
  ['another position', found, { ...testPosition, komi: 0.5 }, 'Invalid or stale feature analysis'],
  ['words that came with it', { ...found, speech: {} }, testPosition, 'Invalid or stale feature analysis'],
  ['an unknown producer', withResult({ producerVersion: 'go-basic-rules/3' }), testPosition, 'Invalid feature result'],
  [
    'a technique from who knows none',
    withResult({ producerVersion: 'go-basic-rules/1' }),
    testPosition,
    /feature fact/,
  ],
  ['a newer fact', withFact({ featureRevision: 2 }), testPosition, 'Invalid feature fact'],
  ['no stones', about(), testPosition, 'Invalid feature subject'],
  ['a stone beside the board', about({ x: 9, y: 0 }), testPosition, 'Invalid feature target'],
  ['a stone twice', about(stone, stone), testPosition, 'Duplicate feature target'],
  ['small letters', withFact({ timing: 'before_move' }), testPosition, 'Unsupported feature enum'],
] as const)('refused: %s', (_, envelope, position, message) => {
  expect(() => parseFeatureEvidence(envelope, position, testContext())).toThrow(message)
})

test('before the move is shown, nothing may be known of it', () => {
  const early = testContext({ exposure: 'visible' })
  expect(() => parseFeatureEvidence(found, testPosition, early)).toThrow('Invalid or stale feature analysis')
})
