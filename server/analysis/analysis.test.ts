import { beforeAll, expect, test, vi } from 'vitest'
import { EngineClient } from '#core/engine/engine-client.ts'
import { ulid } from '#core/ids.ts'
import { findRecord } from '../records/records.ts'
import { ask, newPlayer } from '../testing/server.ts'
import { testServer } from '../testing/test-server.ts'
import { keepLooks } from './looks.ts'

const server = testServer({ engineThreads: 1 })
let player: Awaited<ReturnType<typeof newPlayer>>
beforeAll(async () => {
  player = await newPlayer(server.home)
})

const upload = `mutation updateGameRecord($id: ID!, $input: GameRecordUpdateInput!) { updateGameRecord(id: $id, input: $input) { id } }`
const request = `mutation requestGameAnalysis($id: ID!, $spec: GameAnalysisSpec!, $confirm: Boolean!) {
  requestGameAnalysis(id: $id, spec: $spec, confirmQuotaCharge: $confirm) { analysisId status quota { used } } }`
const everything = `gameRecordId resultSummary finalWinrateBlack finalScoreLeadBlack
  winrateCurve { moveNumber winrateBlack scoreLeadBlack }
  keyMoves { moveNumber color row col pass winrateLoss scoreLoss severity reasonCode suggestedAction mistakeType
    candidates { row col pass winrateBlack scoreLeadBlack prior pv { color row col pass } } punishLine { row col pass }
    marks { capturable { row col } savable { row col } endangered { row col } }
    keyPoints { code exposure evidence stones { row col } count } }
  generatedAt cached specKey specRevision resultSchemaVersion sourceHash
  intervalSwings { fromMoveNumber toMoveNumber } engineFingerprint { engineName modelSha256 configSha256 binarySha256 }
  reviewIdentity { branchKey boardSize rules komi initialPositionIdentity analysisRevision
    reportPerspective positionHashScheme }
  coverage { state totalMoves evaluatedMoveCount targetMoveRanges { fromMoveNumber toMoveNumber }
    evaluatedMoveRanges { fromMoveNumber toMoveNumber } missingMoveRanges { fromMoveNumber toMoveNumber }
    unresolvedMoveRanges { fromMoveNumber toMoveNumber } }
  resultCompleteness totalDetectedProblemMoves warnings terminationReason
  moveAssessments { moveNumber color row col pass beforePositionHash afterPositionHash metricMethod signedWinrateDelta
    signedScoreDelta winrateLoss scoreLoss gradePolicyRevision severity evidenceStatus warnings
    before { positionNumber winrateBlack scoreLeadBlack visits } after { positionNumber winrateBlack scoreLeadBlack visits } }`
const poll = `query gameAnalysis($id: ID!) { gameAnalysis(id: $id) { status progress errorCode result { ${everything} } } }`

/** White's second move leaves four stones in atari for a corner point. */
const sgf = '(;GM[1]FF[4]CA[UTF-8]SZ[9]KM[7.5]RU[Chinese]RE[B+R];B[ee];W[ed];B[dd];W[ec];B[fd];W[aa];B[eb];W[])'

const at = (column: number, row: number) => String.fromCharCode(97 + column, 97 + row)

async function uploaded(input: object = {}) {
  const id = ulid()
  const metadata = { origin: 'LOCAL_AI', playerColor: 'W' }
  const answer = await ask(server.home, upload, { id, input: { sgf, boardSize: 9, metadata, ...input } }, player)
  return { id, code: answer.code }
}

const quick = `mutation requestQuickAnalysis($id: ID!) { requestQuickAnalysis(id: $id) { analysisId status } }`
const full = (id: string) => ({ id, spec: 'REVIEW_FULL_V1', confirm: true })

test('the engine of the server judges every move of a game, once', { timeout: 120_000 }, async () => {
  const { id } = await uploaded()
  const { data: receipt } = await ask(server.home, request, full(id), player)
  expect(receipt).toMatchObject({ status: 'QUEUED', quota: { used: 1 } })
  const { code } = await ask(server.home, request, full((await uploaded()).id), player)
  expect(code).toBe('ANALYSIS_CONCURRENCY_LIMIT')

  const job = await vi.waitFor(
    async () => {
      const { data } = await ask(server.home, poll, { id: receipt.analysisId }, player)
      expect(data.status).toBe('SUCCEEDED')
      return data
    },
    { timeout: 100_000, interval: 300 },
  )
  const { keyMoves, coverage, winrateCurve } = job.result
  expect([coverage.evaluatedMoveCount, winrateCurve.length]).toEqual([8, 9])
  expect(keyMoves.find(({ moveNumber }: { moveNumber: number }) => moveNumber === 6)).toMatchObject({
    color: 'W',
    severity: 'BLUNDER',
  })

  // Asked again it is there at once, and nothing is counted.
  expect((await ask(server.home, request, full(id), player)).data).toMatchObject({
    analysisId: receipt.analysisId,
    status: 'SUCCEEDED',
    quota: { used: 1 },
  })
})

test('a quick analysis of a long game takes a few looks', { timeout: 120_000 }, async () => {
  const owner = await newPlayer(server.home)
  const quiet = Array.from(
    { length: 50 },
    (_, n) => `;B[${at(n % 19, 10 + Math.floor(n / 19))}];W[${at(n % 19, 15 + Math.floor(n / 19))}]`,
  )
  const id = ulid()
  await ask(server.home, upload, { id, input: { sgf: `(;SZ[19]KM[7.5]${quiet.join('')})`, boardSize: 19 } }, owner)
  const looks = vi.spyOn(EngineClient.prototype, 'analyse')
  const { data: receipt } = await ask(server.home, quick, { id }, owner)
  const done = async () => (await ask(server.home, poll, { id: receipt.analysisId }, owner)).data
  await expect.poll(async () => (await done()).status, { timeout: 100_000, interval: 300 }).toBe('SUCCEEDED')
  const { result } = await done()
  expect(result).toMatchObject({ specKey: 'quick-v2', resultSchemaVersion: 2, moveAssessments: [] })
  expect(looks.mock.calls.length).toBeLessThanOrEqual(64)
  expect(result.winrateCurve.at(-1).moveNumber).toBe(100)
  looks.mockRestore()
})

test('records and analyses are their owner’s', async () => {
  const { id } = await uploaded()
  const stranger = await newPlayer(server.home)
  expect((await ask(server.home, request, full(id), stranger)).code).toBe('GAME_RECORD_NOT_FOUND')
})

test.each([
  ['an illegal move', { sgf: '(;SZ[9];B[ee];W[ee])' }],
  ['another board than it says', { boardSize: 19 }],
  ['no game', { sgf: 'hello' }],
  ['more text than any game has', { sgf: `(;SZ[9]C[${'x'.repeat(30_000)}];B[ee])` }],
])('a record with %s is refused', async (_, input) => {
  expect((await uploaded(input)).code).toBe('INVALID_GAME_RECORD')
})

test.each(['+275760-09-13T00:00:00Z', '-000001-01-01T00:00:00Z'])(
  'a device whose clock says %s still keeps its game',
  async (playedAt) => {
    const { id, code } = await uploaded({ playedAt })
    expect(code).toBeUndefined()
    const { played_at: kept } = (await findRecord(server.home, player.id, id))!
    expect(kept.getTime()).toSatisfy((time: number) => time >= 0 && time <= Date.now())
    expect((await uploaded({ playedAt: 'yesterday' })).code).toBe('INVALID_REQUEST')
  },
)

test('a game that the engine refuses to play to its end fails before it costs anything', async () => {
  const { id } = await uploaded()
  const playing = vi.spyOn(EngineClient.prototype, 'play').mockRejectedValue(new Error('Illegal move'))
  const analysing = vi.spyOn(EngineClient.prototype, 'analyse')
  const { analysisId } = (await ask(server.home, request, full(id), player)).data
  const status = async () => (await ask(server.home, poll, { id: analysisId }, player)).data.status
  await expect.poll(status).toBe('FAILED')
  expect(analysing).not.toHaveBeenCalled()
  playing.mockRestore()
  analysing.mockRestore()
})

test('an analysis that waits for an engine stays with the process that has begun it', async () => {
  const { engines, database } = server.home
  const ends: (() => void)[] = []
  const game = engines.run('game', () => new Promise<void>((end) => ends.push(end)))
  await expect.poll(() => ends.length).toBe(1)
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] })
  const { analysisId } = (await ask(server.home, request, full((await uploaded()).id), player)).data
  await expect.poll(() => engines.waiting).toBe(1)
  await database.query(`update game_analyses set worked_at = now() - interval '2 minutes' where id = $1`, [analysisId])
  vi.advanceTimersByTime(20_000)
  vi.useRealTimers()
  const isAbandoned = `select worked_at < now() - interval '1 minute' as answer from game_analyses where id = $1`
  await expect.poll(() => database.query(isAbandoned, [analysisId])).toEqual([{ answer: false }])
  ends[0]!()
  await game
})

test('a short game need not wait for the long one before it', { timeout: 120_000 }, async () => {
  const [first, second] = await Promise.all([newPlayer(server.home), newPlayer(server.home)])
  const moves = Array.from({ length: 40 }, (_, n) => `;${n % 2 ? 'W' : 'B'}[${at(n % 9, 2 * Math.floor(n / 9))}]`)
  const ask1 = async (owner: typeof first, sgf: string) => {
    const id = ulid()
    await ask(server.home, upload, { id, input: { sgf, boardSize: 9 } }, owner)
    const { data } = await ask(server.home, request, full(id), owner)
    return async () => (await ask(server.home, poll, { id: data.analysisId }, owner)).data
  }
  const long = await ask1(first!, `(;SZ[9]KM[7.5]${moves.join('')})`)
  const short = await ask1(second!, '(;SZ[9]KM[7.5];B[ee];W[gc])')
  await expect.poll(async () => (await short()).status, { timeout: 60_000, interval: 100 }).toBe('SUCCEEDED')
  expect((await long()).progress).toBeLessThan(70)
  await server.home.database.query('delete from game_analyses where player_id = $1', [first!.id])
})

test('a restart costs an analysis no try and nothing that was found', { timeout: 120_000 }, async () => {
  const owner = await newPlayer(server.home)
  const id = ulid()
  const moves = Array.from({ length: 16 }, (_, n) => `;${n % 2 ? 'W' : 'B'}[${at(n % 8, 2 + 3 * Math.floor(n / 8))}]`)
  await ask(server.home, upload, { id, input: { sgf: `(;SZ[9]KM[7.5]${moves.join('')})`, boardSize: 9 } }, owner)
  const faults = vi.spyOn(console, 'error').mockImplementation(() => {})
  const { analysisId } = (await ask(server.home, quick, { id }, owner)).data
  const read = (what: string) => server.home.database.query(what, [analysisId])
  const looks = () => read('select move_number, xmin::text as written from analysis_looks where analysis_id = $1')
  await expect.poll(async () => (await looks()).length, { interval: 50 }).toBeGreaterThan(5)
  await server.restart()
  const before = await looks()
  await expect
    .poll(() => read('select status, attempts from game_analyses where id = $1'), { timeout: 100_000 })
    .toEqual([{ status: 'SUCCEEDED', attempts: 0 }])
  const all = await looks()
  expect(all).toHaveLength(moves.length + 1)
  expect(all).toEqual(expect.arrayContaining(before))
  expect(faults).not.toHaveBeenCalled()
  faults.mockRestore()

  const found = { visits: 80, moves: [{ visits: 80, points: [undefined, { column: 2, row: 3 }] }] }
  const look = vi.fn(async () => found)
  for (const engine of ['old', 'new', 'new']) {
    const keptLook = await keepLooks(server.home.database, analysisId, engine, look)
    expect(await keptLook(99, 80)).toEqual(found)
  }
  expect(look).toHaveBeenCalledTimes(2)
})
