import { expect, it } from 'vitest'
import { explain } from './explain.ts'
import { runGraphQlRequest } from './request.ts'
import { refusal, type TestAnswer, testBackend } from './test-backend.ts'
import { TransportFailure } from './transport.ts'

const refusals = { RATE_LIMITED: 'tooManyAttemptsTryAgainLater' } as const
const general = 'somethingWentWrongTryAgainLater'

it.each<[string, () => TestAnswer, string]>([
  ['a known refusal', () => refusal('RATE_LIMITED'), 'tooManyAttemptsTryAgainLater'],
  ['an unknown one', () => refusal('constructor'), general],
  ['a broken server', () => 503, general],
  [
    'no answer',
    () => {
      throw new TransportFailure('connectionError', 'No route')
    },
    'cantConnectCheckYourConnectionAnd',
  ],
])('explains %s', async (_, answer, text) => {
  const { api } = testBackend(answer)
  const error = await runGraphQlRequest(api, { name: 'hello', document: '' }, { parse: String }).catch((why) => why)
  expect(explain(error, refusals)).toBe(text)
})

it('knows the errors that features make of refusals', () => {
  expect(explain(Object.assign(new Error('No'), { code: 'RATE_LIMITED' }), refusals)).toBe(refusals.RATE_LIMITED)
})
