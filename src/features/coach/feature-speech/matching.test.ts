import { expect, test } from 'vitest'
import { featureEvidence } from '#core/position-features/technique-features.ts'
import type { FeatureCondition } from './conditions.ts'
import { parseFeatureEvidence } from './feature-evidence.ts'
import { candidatesIn, matchRuleBinding } from './matching.ts'
import type { RuntimeSpeechContext } from './speech-context.ts'
import type { FeatureRuntimeBinding } from './speech-package.ts'
import { testContext, testPosition } from './test-request.ts'

const context = testContext()
const facts = candidatesIn(parseFeatureEvidence(featureEvidence(testPosition), testPosition, context))

const condition = (feature: string, changed: Partial<FeatureCondition> = {}): FeatureCondition => ({
  key: feature,
  featureKey: `go.${feature}`,
  revision: 1,
  quantifier: 'all',
  subjectVariable: 'group',
  timing: 'afterMove',
  predicates: [],
  ...changed,
})
const liberties = condition('group.liberties')
const inAtari = condition('group.in_atari')
const notInAtari = condition('group.in_atari', { quantifier: 'none' })
const twoOrMore = { ...liberties, predicates: [{ field: 'libertyCount', operator: 'gte', value: 2 }] } as const
const extend = condition('tactic.can_extend')

const match = (
  conditions: readonly FeatureCondition[],
  changed: Partial<FeatureRuntimeBinding> = {},
  asked: Partial<RuntimeSpeechContext> = {},
) => {
  const { scene, event, phase, intent, exposure } = context
  const binding = { scene, event, phase, intent, exposure, perspective: 'self', conditions, ...changed } as const
  const { reason, bindings } = matchRuleBinding(facts, { ...context, ...asked }, binding)
  return `${reason} ${bindings.length}`
}

test.each([
  ['every group of the player has liberties', match([liberties]), 'matched 3'],
  ['one of them has a single one', match([liberties, inAtari]), 'matched 1'],
  ['the others have more', match([liberties, notInAtari]), 'matched 2'],
  ['none has one and two', match([inAtari, twoOrMore]), 'noMatch 0'],
  ['a technique with the group that it is about', match([extend, inAtari]), 'matched 1'],
  ['no stone of the coach is in atari', match([inAtari], { perspective: 'opponent' }), 'noMatch 0'],
  [
    'the same reached in two ways',
    match([
      { ...inAtari, quantifier: 'any' },
      { ...extend, quantifier: 'any' },
    ]),
    'matched 2',
  ],
  ['another moment', match([liberties], { event: 'userMove' }), 'noMatch 0'],
  ['an answer not yet revealed', match([liberties], { exposure: 'revealed' }), 'exposureBlocked 0'],
])('%s', (_, found, expected) => expect(found).toBe(expected))
