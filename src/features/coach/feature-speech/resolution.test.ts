import { readFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import { featureEvidence } from '#core/position-features/technique-features.ts'
import { parseFeatureEvidence } from './feature-evidence.ts'
import { hasApplicableRule, resolvedFeatureSpeechMap, resolveFeatureSpeech } from './resolution.ts'
import { newSelectionMemory } from './selection.ts'
import type { RuntimeSpeechContext } from './speech-context.ts'
import { parseFeatureSpeechPackage } from './speech-package.ts'
import { testContext, testPosition } from './test-request.ts'

const speechPackage = parseFeatureSpeechPackage(readFileSync('public/assets/coach/feature_speech.json', 'utf8'))
const found = featureEvidence(testPosition)

function ask(changed: Partial<RuntimeSpeechContext>, strength?: number, rules = speechPackage.rules) {
  const context = testContext(changed)
  const evidence = parseFeatureEvidence(found, testPosition, context)
  return resolveFeatureSpeech({ ...speechPackage, rules }, evidence, context, newSelectionMemory(), strength)
}

test.each([
  ['atlas', 'en', undefined, 'atari_run'],
  ['atlas', 'en', 5, 'atari_run_beginner'],
  ['mia', 'zh-CN', 33, 'atari_run_strong'],
] as const)('%s in %s, to a player of strength %s', (coachId, locale, strength, ruleKey) => {
  const { resolved } = ask({ coachId, locale }, strength)
  expect(resolved).toMatchObject({ ruleKey: `${ruleKey}.can_extend1`, variant: { coachId, locale } })
})

test('silence has its reason', () => {
  expect(ask({ locale: 'zh-CN' }).reason).toBe('localeUnavailable')
  expect(ask({ event: 'userMove' }).reason).toBe('noMatch')
  expect(hasApplicableRule(speechPackage, testContext())).toBe(true)
  expect(hasApplicableRule(speechPackage, testContext({ event: 'userMove' }))).toBe(false)
  const loud = speechPackage.rules.map((rule) => ({
    ...rule,
    variants: rule.variants.map((variant) => ({ ...variant, style: { ...variant.style, intensity: 3 } })),
  }))
  expect(ask({}, undefined, loud).reason).toBe('noMatch')
})

test('evidence for an earlier request is worth nothing', () => {
  const evidence = parseFeatureEvidence(found, testPosition, testContext())
  const later = testContext({ generation: 2 })
  expect(resolveFeatureSpeech(speechPackage, evidence, later, newSelectionMemory()).reason).toBe('staleContext')
})

test('a line is written down with its proof', () => {
  const map = resolvedFeatureSpeechMap(ask({}).resolved!)
  expect(map).toMatchObject({
    resolutionId: expect.stringMatching(/^[0-9a-f]{64}$/),
    schemaVersion: 'resolved-feature-speech/2',
    audioMode: 'TEXT_ONLY',
    subjects: { after: 'AFTER_MOVE:BLACK:4,1' },
    selection: { policy: 'runtime-selection/1', rotationIndex: 0, cooldownBlocked: [] },
  })
  expect(map.variant).not.toHaveProperty('audio')
})
