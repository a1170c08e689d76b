import { expect, test } from 'vitest'
import { testBackend } from '#core/net/test-backend.ts'
import { runtimePositionKey } from '#core/position-features/runtime-position.ts'
import { positionFeatures } from '#core/position-features/technique-features.ts'
import { parseFeatureEvidence } from '#features/coach/feature-speech/feature-evidence.ts'
import { PositionEvidence } from '#features/coach/feature-speech/position-evidence.ts'
import { testContext, testPosition } from '#features/coach/feature-speech/test-request.ts'
import { queries } from '#server/coaches/speech.ts'
import type { Context } from '#server/context.ts'

test('the server finds in a position what the device finds', async () => {
  const context = { caller: { kind: 'guest', id: 'guest' } } as Context
  const { api, sent } = testBackend(({ variables }) => ({
    data: { runtimeRuleFeatures: queries.runtimeRuleFeatures(variables as never, context) },
  }))
  const server = new PositionEvidence(api)
  const [evidence] = await Promise.all([server.look(testPosition), server.look(testPosition)])
  expect(evidence).toMatchObject({ analysis: { positionKey: runtimePositionKey(testPosition) } })
  const { facts } = parseFeatureEvidence(evidence!, testPosition, testContext())
  expect(facts).toEqual(positionFeatures(testPosition).facts)
  await server.look(testPosition)
  expect(sent).toHaveLength(1)
})
