import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { refusal, testBackend } from '#core/net/test-backend.ts'
import { GameAnalyses } from '#features/review/analysis-service.ts'
import { QuickReport } from './quick-report.ts'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

const result = { gameRecordId: 'game', resultSummary: 'W+R', winrateCurve: [], keyMoves: [], cached: false }

test.each([
  ['comes when the server has looked', [{ status: 'RUNNING' }, { status: 'SUCCEEDED', result }], 'W+R', false],
  ['is given up when the server has', [{ status: 'FAILED' }], undefined, false],
  ['has to wait until tomorrow', undefined, undefined, true],
])('a report %s', async (_, jobs, summary, isOutOfQuota) => {
  const { api } = testBackend(({ operationName }) => {
    if (operationName === 'gameAnalysis') return { data: { gameAnalysis: jobs!.shift()! } }
    if (!jobs) return refusal('RESOURCE_QUOTA_EXHAUSTED')
    return { data: { requestQuickAnalysis: { analysisId: 'job', status: 'QUEUED' } } }
  })
  const report = new QuickReport('game', new GameAnalyses(api))
  report.start()
  await vi.advanceTimersByTimeAsync(1100)
  expect([report.result?.resultSummary, report.isOutOfQuota]).toEqual([summary, isOutOfQuota])
  expect(report.failure === undefined).toBe(summary !== undefined)
})
