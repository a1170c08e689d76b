import { afterEach, expect, it, vi } from 'vitest'
import { type TestAnswer, testBackend } from '../../net/test-backend.ts'
import { WeightsCatalogue } from './catalogue.ts'
import { defaultOfflineAiGrades } from './grades.ts'

const entry = { level: 'BEGINNER', elo: 1, visits: 2, file: 'b.gz', bytes: 3, sha256: 'ab', url: 'https://x/b.gz' }
const answerOf = (version: string) => ({ data: { offlineWeights: { version, grades: [entry] } } })

function catalogue(...answers: TestAnswer[]) {
  const backend = testBackend(() => answers.shift() ?? 500)
  return { ...backend, catalogue: new WeightsCatalogue(backend.api, backend.preferences) }
}

afterEach(() => void vi.useRealTimers())

it('asks the backend once in ten minutes, and as nobody', async () => {
  vi.useFakeTimers()
  const { catalogue: weights, sent } = catalogue(answerOf('1'), answerOf('2'))
  const [first, second] = await Promise.all([weights.latest(), weights.latest()])
  expect([first?.version, second?.version]).toEqual(['1', '1'])
  vi.advanceTimersByTime(599_999)
  expect((await weights.latest())?.version).toBe('1')
  vi.advanceTimersByTime(1)
  expect((await weights.latest())?.version).toBe('2')
  expect(sent).toHaveLength(2)
  expect(sent[0]!.headers.Authorization).toBeUndefined()
  expect(sent[0]!.query).toBe(
    '    query offlineWeights {\n      offlineWeights {\n        version\n        grades { level elo visits file bytes sha256 url }\n      }\n    }\n  ',
  )
})

it('remembers the last answer when none comes', async () => {
  const { api, preferences, catalogue: online } = catalogue(answerOf('1'), { data: { offlineWeights: { grades: [] } } })
  const manifest = await online.latest()
  const offline = new WeightsCatalogue(api, preferences)
  expect(await offline.getOfflineWeightsManifest()).toBeUndefined()
  expect(await offline.latest()).toEqual(manifest)
  expect((await offline.loadOfflineAiGradeTable()).beginner).toMatchObject({ file: 'b.gz', visits: 2 })
})

it('knows the answer also when the device has no room to keep it', async () => {
  const { preferences, catalogue: weights } = catalogue(answerOf('1'))
  vi.spyOn(preferences, 'write').mockRejectedValue(new DOMException('', 'QuotaExceededError'))
  expect((await weights.latest())?.version).toBe('1')
  expect((await weights.loadOfflineAiGradeTable()).beginner.file).toBe('b.gz')
})

it.each(['no JSON', '[]', '{"grades":[{}]}'])('takes a stored manifest for none when it reads: %s', async (text) => {
  const { preferences, catalogue: weights } = catalogue()
  await preferences.write('offline_ai_manifest', text)
  expect(await weights.latest()).toBeUndefined()
  expect(await weights.loadOfflineAiGradeTable()).toBe(defaultOfflineAiGrades)
})
