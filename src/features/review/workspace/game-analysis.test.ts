import { when } from 'mobx'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { lookAt } from '#core/engine/judge-game.ts'
import { testTable } from '#core/engine/test-table.ts'
import { ApiRequestError } from '#core/net/failure.ts'
import { noAnswer } from '#core/net/test-backend.ts'
import { reviewGame } from '../../../../server/analysis/review.ts'
import { parseGameAnalysisResult } from '../analysis-result.ts'
import type { AnalysisJob, GameAnalyses } from '../analysis-service.ts'
import { readReview, writeReview } from '../kept-review.ts'
import { playThrough } from '../reviewed-game.ts'
import { GameAnalysis } from './game-analysis.ts'

beforeEach(() => {
  vi.useFakeTimers()
  vi.spyOn(console, 'debug').mockImplementation(() => {})
})
afterEach(() => void vi.useRealTimers())

const names = { black: 'Anna', white: 'Ben' }
const game = playThrough({ id: 'game', sgf: '(;SZ[9]KM[7.5]RE[W+R];B[ee];W[gg];B[aa];W[cc])', names, viewer: 'black' })!
const leads = [1, 1, 1.5, -4, -4]

const digest = 'a'.repeat(64)
async function resultOf(changes: object = {}) {
  const points = [
    { column: 6, row: 2 },
    { column: 6, row: 3 },
  ]
  const result = await reviewGame(
    game,
    async (position) => ({
      visits: 200,
      winrateBlack: 0.5 + leads[position]! / 20,
      scoreLeadBlack: leads[position],
      moves: [{ points, visits: 90, scoreLeadBlack: leads[position] }],
    }),
    async () => {},
  )
  const engineFingerprint = { engineName: 'An engine', modelSha256: digest, configSha256: digest, binarySha256: digest }
  const json = { ...result, gameRecordId: 'game', cached: false, engineFingerprint, ...changes }
  return parseGameAnalysisResult(JSON.parse(JSON.stringify(json)))
}

const job = (changes: Partial<AnalysisJob>): AnalysisJob => ({ id: 'job', status: 'queued', progress: 0, ...changes })

function analysing(analyses: Partial<GameAnalyses>, analysed = game) {
  const server = {
    findModes: async () => ['full'],
    find: async () => undefined,
    ...analyses,
  } as unknown as GameAnalyses
  const analysis = new GameAnalysis(analysed, { analyses: server, table: testTable().newTable() })
  return { analysis, leave: analysis.start() }
}

test('a game without moves is not offered for an analysis', async () => {
  const find = vi.fn(async () => undefined)
  const { analysis } = analysing({ find }, playThrough({ id: 'game', sgf: '(;SZ[9])', names })!)
  await vi.advanceTimersByTimeAsync(10)
  expect(analysis).toMatchObject({ state: 'idle', canRequest: false })
  expect(find).not.toHaveBeenCalled()
})

test('an analysis that the server has is shown as every review is', async () => {
  const { analysis } = analysing({ find: async () => job({ status: 'succeeded', result: await resultOf() }) })
  await vi.advanceTimersByTimeAsync(10)
  expect(analysis).toMatchObject({ state: 'ready', analysisId: 'job', modes: ['full'] })
  expect(analysis.found).toMatchObject({
    by: 'review',
    isComplete: true,
    keyMoves: [{ moveNumber: 3, grade: 'blunder', scoreLoss: 5.5, candidates: [{ points: [{ column: 6 }, {}] }] }],
    summary: { decidingMove: 3, black: { counts: { blunder: 1 } } },
  })
})

test('a hasty look of the server has a name, too, and one of this device has none', async () => {
  const hasty = { specKey: 'quick-v1', specRevision: 'quick-v1-r1', resultSchemaVersion: 1 }
  const result = { ...(await resultOf(hasty)), review: undefined }
  const { analysis } = analysing({ find: async () => job({ status: 'succeeded', result }) })
  await vi.advanceTimersByTimeAsync(10)
  expect(analysis).toMatchObject({ analysisId: 'job', own: { by: 'quick' } })
  await analysis.reviewHere()
  expect(analysis).toMatchObject({ analysisId: undefined, own: { by: 'device' } })
})

test('an analysis of another game is never shown', async () => {
  const result = await resultOf({ sourceHash: digest })
  const { analysis } = analysing({ find: async () => job({ status: 'succeeded', result }) })
  await vi.advanceTimersByTimeAsync(10)
  expect(analysis).toMatchObject({ state: 'error', failure: 'serviceUnavailable', found: undefined })
})

test('a new analysis is waited for as long as it comes further', async () => {
  const result = await resultOf()
  let polls = 0
  const fetch = async () =>
    ++polls < 80 ? job({ status: 'running', progress: Math.floor(polls / 20) }) : job({ status: 'succeeded', result })
  const { analysis } = analysing({ request: async () => job({}), fetch })
  await vi.advanceTimersByTimeAsync(10)
  expect(analysis.state).toBe('idle')
  void analysis.request('full')
  await vi.advanceTimersByTimeAsync(10)
  expect([analysis.state, polls]).toEqual(['running', 1])
  await vi.advanceTimersByTimeAsync(500_000)
  expect(analysis.state).toBe('ready')
})

test('a new analysis is waited for through a gap in the network', async () => {
  const result = await resultOf()
  const fetch = vi.fn(async () => job({ status: 'succeeded', result }))
  fetch.mockRejectedValueOnce(noAnswer)
  const { analysis } = analysing({ request: async () => job({}), fetch })
  await vi.advanceTimersByTimeAsync(10)
  void analysis.request('full')
  await vi.advanceTimersByTimeAsync(5000)
  expect(analysis.state).toBe('ready')
})

test('one that stands still is given up, and so is one that nobody waits for', async () => {
  const fetch = vi.fn(async () => job({ status: 'running' }))
  const { analysis, leave } = analysing({ request: async () => job({}), fetch })
  await vi.advanceTimersByTimeAsync(10)
  void analysis.request('full')
  await vi.advanceTimersByTimeAsync(250_000)
  expect(analysis).toMatchObject({ state: 'error', failure: 'timeout' })
  void analysis.request('full')
  await vi.advanceTimersByTimeAsync(10)
  leave()
  const { length } = fetch.mock.calls
  await vi.advanceTimersByTimeAsync(60_000)
  expect(fetch).toHaveBeenCalledTimes(length)
})

test('where the server gives no more today, the device has a look', async () => {
  const refusal = { errors: [{ extensions: { code: 'RESOURCE_QUOTA_EXHAUSTED' } }] }
  const request = async () => {
    const asked = { path: '', headers: {}, body: { operationName: '', query: '', variables: {} } }
    throw new ApiRequestError('badResponse', '', asked, {
      status: 429,
      headers: {},
      body: { code: 'RESOURCE_QUOTA_EXHAUSTED', ...refusal },
    })
  }
  const { analysis } = analysing({ request })
  await vi.advanceTimersByTimeAsync(10)
  await analysis.request()
  expect(analysis).toMatchObject({ state: 'error', failure: 'quotaExhausted' })
  await analysis.reviewHere()
  expect(analysis).toMatchObject({ state: 'ready', found: { by: 'device' } })
})

test('what is asked of the engine beside a review is answered, though the review ends meanwhile', async () => {
  const table = testTable().newTable()
  const analysis = new GameAnalysis(game, { table })
  let asked: Promise<unknown> | undefined
  when(
    () => analysis.progress === 80,
    () => {
      asked = lookAt(table, game.record, 2)
    },
  )
  analysis.start()
  await vi.advanceTimersByTimeAsync(10)
  expect([analysis.state, await asked]).toMatchObject(['ready', { moves: [] }])
})

test('once the server gives no more today, this device finds what cost the most', async () => {
  const request = async () => Promise.reject(Object.assign(new Error(), { code: 'RESOURCE_QUOTA_EXHAUSTED' }))
  const { analysis } = analysing({ request })
  await vi.advanceTimersByTimeAsync(10)
  await analysis.request('full')
  expect([analysis.state, analysis.isOutOfQuota]).toEqual(['error', true])
  await analysis.reviewHere()
  expect([analysis.own?.by, analysis.isOutOfQuota]).toEqual(['device', true])
})

test('a game from elsewhere is asked for only where the server has said what it can do', async () => {
  const find = vi.fn(async () => undefined)
  const { analysis } = analysing({ find, findModes: async () => [], hasModes: false }, { ...game, source: 'upload' })
  await vi.advanceTimersByTimeAsync(10)
  expect([analysis.state, analysis.canRequest, find.mock.calls.length]).toEqual(['idle', false, 0])
})

test('a game that only this device has is judged once', async () => {
  const answer = { points: [{ column: 6, row: 2 }, undefined], visits: 30 }
  const judge = ({ length }: readonly unknown[]) => {
    const scoreLeadBlack = leads[length]!
    return { winrateBlack: 0.5 + scoreLeadBlack / 20, scoreLeadBlack, moves: [answer] }
  }
  const engine = testTable({ judge })
  let file: string | undefined
  const shelf = {
    read: async () => (file === undefined ? undefined : readReview(file)),
    write: async (review: Parameters<typeof writeReview>[0]) => {
      file = writeReview(review)
    },
  }
  const findings = async () => {
    const analysis = new GameAnalysis(game, { table: engine.newTable(), shelf })
    analysis.start()
    await vi.advanceTimersByTimeAsync(10)
    return analysis.found
  }
  const first = await findings()
  const { length } = engine.calls
  expect(await findings()).toEqual(first)
  expect([first?.keyMoves.length, engine.calls.length]).toEqual([1, length])
})

test('other rules are tried, and the own ones bring back what was known', async () => {
  const { analysis } = analysing({ find: async () => job({ status: 'succeeded', result: await resultOf() }) })
  await vi.advanceTimersByTimeAsync(10)
  await analysis.tryRules('japanese', 6.5)
  // Nobody has made mistakes under rules that were not those of the game.
  expect(analysis.found).toMatchObject({ by: 'device', keyMoves: [], summary: { decidingMove: undefined } })
  await analysis.tryRules('chinese', 51)
  expect(analysis.found?.by).toBe('device')
  await analysis.tryRules('chinese', 7.5)
  expect(analysis.found?.by).toBe('review')
})
