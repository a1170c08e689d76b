import { when } from 'mobx'
import { beforeEach, expect, test, vi } from 'vitest'
import type { EngineAnalysis } from '#core/engine/analysis.ts'
import type { JudgedGame } from '#core/engine/judged-move.ts'
import { candidate, type TestOpinion, testTable } from '#core/engine/test-table.ts'
import type { RecordMove } from '#core/go/game-record.ts'
import { type BoardPoint, isSamePlace } from '#core/go/stone.ts'
import { ulid } from '#core/ids.ts'
import { noAnswer, testBackend } from '#core/net/test-backend.ts'
import { memoryFiles } from '#core/platform/files.ts'
import { GameAnalyses } from '#features/review/analysis-service.ts'
import { usualTraining } from '../data/config.ts'
import { dueMistakeItems } from '../data/mistake-book.ts'
import { usualPreferences } from '../data/preferences.ts'
import type { TrainingReviewInput } from '../data/training-game.ts'
import { TrainingStore } from '../data/training-store.ts'
import { buildGameRecordInput, gameResultText, uploadGame, writeTrainingSgf } from './cloud-recheck.ts'
import { canBePractised } from './keep-mistake.ts'
import { practiceFromReviewMove, retryCheckpointFor } from './retry.ts'
import { TrainingReviewController } from './training-review.ts'

beforeEach(() => {
  vi.spyOn(console, 'debug').mockImplementation(() => {})
})

const at = (column: number, row: number): BoardPoint => ({ column, row })
const inTurn = (...points: readonly (BoardPoint | undefined)[]): RecordMove[] =>
  points.map((point, index) => ({ color: index % 2 ? 'white' : 'black', point }))

/** Black's move in the corner is a blunder that white's next one makes the most of. */
const moves = inTurn(at(4, 4), at(2, 2), at(0, 0), at(6, 6), at(6, 2), at(2, 6))
const input: TrainingReviewInput = {
  id: ulid(),
  config: usualTraining,
  human: 'black',
  moves,
  end: { endedBy: 'resign', winner: 'white' },
  copiedMoves: 0,
}

const opinion = (isLost: boolean): EngineAnalysis => {
  const best = candidate(7, 7, { winrateBlack: isLost ? 0.2 : 0.6, scoreLeadBlack: isLost ? -8 : 2 })
  return { visits: 50, winrateBlack: isLost ? 0.2 : 0.6, scoreLeadBlack: isLost ? -8 : 2, moves: [best] }
}
const judge: TestOpinion['judge'] = (played) => opinion(played.some((point) => isSamePlace(point, at(0, 0))))

interface Options {
  readonly hasConsent?: boolean
  /** What the server answers to each operation. */
  readonly server?: Readonly<Record<string, () => unknown>>
  readonly input?: TrainingReviewInput
  readonly judge?: TestOpinion['judge']
}

function reviewing({ hasConsent, server = {}, ...options }: Options = {}) {
  const store = new TrainingStore('anna', memoryFiles())
  if (hasConsent) void store.writePreferences({ ...usualPreferences, cloudConsent: true })
  const session = testTable({ judge, ...options })
  const { api, sent } = testBackend(({ operationName: name }) => ({ data: { [name]: server[name]!() } }))
  const review = new TrainingReviewController(
    { input: options.input ?? input },
    {
      engine: session.newTable(),
      store,
      analyses: new GameAnalyses(api),
      upload: (game) => uploadGame(api, game, 'Anna'),
    },
  )
  return { review, store, session, api, sent, leave: review.start() }
}

const finished = (review: TrainingReviewController) => expect.poll(() => review.isBusy).toBe(false)

test('a review finds the blunder, its better line and its punishment, and puts it into the mistake book', async () => {
  const { review, store, session } = reviewing()
  await finished(review)
  expect(review.ownMistakes).toMatchObject([
    { moveNumber: 3, grade: 'blunder', scoreLoss: 10, rechecked: true, punishment: [at(7, 7)] },
  ])
  expect(review.summary).toMatchObject({ decidingMove: 3, black: { counts: { blunder: 1 } } })
  expect(session.calls).toContain('black 7,7')
  expect(session.isOpen).toBe(false)
  const { items } = await store.readMistakeBookFile()
  expect(dueMistakeItems({ items, mastered: 0 }, Date.now())).toMatchObject([
    { number: 3, actual: at(0, 0), best: at(7, 7) },
  ])
  expect((await store.readLatestReview())?.analysis.settled).toBe(true)
})

test('a review that opened at a mistake does not stay there once a closer look has cleared it', async () => {
  const opened: number[] = []
  // The game was lost before, which only a closer look shows.
  const { review } = reviewing({ judge: (played, visits) => opinion(visits > 50 || played.length >= 3) })
  when(
    () => review.rechecking !== undefined,
    () => opened.push(review.selected),
  )
  await finished(review)
  expect([...opened, review.selected]).toEqual([3, 0])
})

test('the review of a game that began in the middle of another one blames nobody for that one', async () => {
  const { review, store } = reviewing({ input: { ...input, copiedMoves: 4 } })
  await finished(review)
  expect(review.ownMistakes).toEqual([])
  expect((await store.readMistakeBookFile()).items).toEqual([])
})

test('a review that is left ends, and gives the engine back', async () => {
  const { review, session, leave } = reviewing()
  leave()
  await expect.poll(() => session.isOpen).toBe(false)
  expect(review.phase).not.toBe('ready')
})

test('a review that is opened twice at once, as in development, is made once more', async () => {
  const { review, leave } = reviewing()
  leave()
  review.start()
  await finished(review)
  expect(review.phase).toBe('ready')
})

test('who leaves while the mistakes are looked at again keeps them all the same', async () => {
  const { review, store, leave } = reviewing()
  when(() => review.rechecking !== undefined, leave)
  await expect.poll(async () => (await store.readMistakeBookFile()).items).toHaveLength(1)
})

test('a game waits for its review until the mistakes are kept, also when somebody looks around in it before', async () => {
  const { review, store } = reviewing()
  await store.writeFinishedGame(input)
  await when(() => review.rechecking !== undefined)
  review.select(1)
  expect(await store.readFinishedGame()).toBeDefined()
  await finished(review)
  expect([await store.readFinishedGame(), (await store.readLatestReview())?.selectedMove]).toEqual([undefined, 1])
})

test('who leaves while the moves around a mistake get a glance fetches no engine for the rest of them', async () => {
  const { review, session, leave } = reviewing({
    judge: (played, visits, color) => {
      if (visits === 8) leave()
      return judge(played, visits, color)
    },
  })
  await expect.poll(() => review.analysis?.settled).toBe(true)
  expect(session.calls.filter((call) => call === 'analyse white 8')).toHaveLength(1)
  expect(session.isOpen).toBe(false)
})

const cloudResult = {
  moveAssessments: [
    {
      moveNumber: 3,
      evidenceStatus: 'VALID',
      winrateLoss: 0.5,
      scoreLoss: 12,
      before: { winrateBlack: 0.7 },
      after: {},
    },
    { moveNumber: 5, evidenceStatus: 'INSUFFICIENT', winrateLoss: 0.5, after: { winrateBlack: 0.1 } },
  ],
  keyMoves: [
    {
      moveNumber: 3,
      mistakeType: 'ONLY_MOVE',
      candidates: [{ row: 3, col: 5, pass: false, winrateBlack: 0.7, pv: [{ row: 3, col: 5 }, { pass: true }] }],
      punishLine: [{ row: 1, col: 1 }],
      marks: { endangered: [{ row: 0, col: 0 }] },
    },
  ],
}

test('with the consent of the player the server looks more closely', async () => {
  const jobs = [{ status: 'RUNNING', progress: 40 }]
  const server = {
    gameAnalysisCapabilities: () => [{ specKey: 'review-full-v1', enabled: true, maxMoves: moves.length }],
    updateGameRecord: () => ({ id: 'record' }),
    gameAnalysisForRecord: () => null,
    requestGameAnalysis: () => ({ analysisId: 'job', status: 'QUEUED' }),
    gameAnalysis: () => jobs.pop() ?? { status: 'SUCCEEDED', progress: 100, result: cloudResult },
  }
  const { review, sent } = reviewing({ server })
  await finished(review)
  expect([review.cloudStep, sent]).toEqual([undefined, []])

  const { review: allowed, session } = reviewing({ server, hasConsent: true })
  await expect.poll(() => allowed.cloudStep).toBe('running')
  expect(session.isOpen).toBe(false)
  await expect.poll(() => allowed.cloudStep).toBe('done')
  expect(allowed.analysis?.byServer).toBe(true)
  expect(allowed.analysis?.moves[2]).toMatchObject({
    winrateLoss: 0.5,
    scoreLoss: 12,
    candidates: [{ points: [at(5, 3), undefined] }],
    punishment: [at(1, 1)],
  })
  expect(allowed.analysis?.moves[4]).toMatchObject({ after: { winrateBlack: 0.1 }, winrateLoss: 0, grade: 'good' })
  expect(allowed.details.get(3)).toMatchObject({ kind: 'onlyMove', endangered: [at(0, 0)] })
})

test.each(['gameAnalysisForRecord', 'requestGameAnalysis'])(
  'the review goes on when the network is lost before %s, and nobody has to hear of it',
  async (lost) => {
    const server = {
      gameAnalysisCapabilities: () => [{ specKey: 'review-full-v1', enabled: true, maxMoves: moves.length }],
      updateGameRecord: () => ({ id: 'record' }),
      gameAnalysisForRecord: () => null,
      [lost]: () => {
        throw noAnswer
      },
    }
    const { review, api } = reviewing({ server, hasConsent: true })
    const heard = vi.fn()
    api.apiFailures.listen(heard)
    await expect.poll(() => review.cloudStep).toBe('fellBack')
    await finished(review)
    expect([review.phase, heard.mock.calls]).toEqual(['ready', []])
  },
)

test('a game is written as the server reads it', () => {
  const handicapped = {
    ...input,
    config: { ...usualTraining, handicap: 2, rules: 'japanese' as const },
    moves: [{ color: 'white' as const, point: at(2, 3) }, { color: 'black' as const }],
  }
  expect(writeTrainingSgf(handicapped)).toBe(
    '(;GM[1]FF[4]CA[UTF-8]SZ[9]KM[0.5]RU[Japanese]RE[W+R]HA[2]AB[gc]AB[cg];W[cd];B[])',
  )
  expect(buildGameRecordInput(input, 'Anna')).toMatchObject({ blackLabel: 'Anna', whiteLabel: 'AI', komi: 7.5 })
  expect(gameResultText({ endedBy: 'score', winner: 'black', black: 45, white: 42.5 })).toBe('B+2.5')
  expect(gameResultText({ endedBy: 'suddenDeath', winner: 'white' })).toBe('W+')
  expect(gameResultText({})).toBe('—')
})

test.each([
  [at(2, 2), at(0, 0), true],
  [undefined, at(0, 0), false],
  [at(2, 2), undefined, false],
])('who played %j in place of %j can practise it: %s', (point, best, expected) => {
  const move = { moveNumber: 1, color: 'black', before: {}, after: {}, winrateLoss: 0.4, grade: 'blunder' } as const
  const judged = { ...move, point, candidates: [{ points: [best], visits: 50 }], punishment: [], rechecked: true }
  expect(canBePractised(judged)).toBe(expected)
})

test('a second try is measured on the player’s turn, before the reviewed game ended', () => {
  const analysisOf = (count: number): JudgedGame => ({
    winRates: [],
    moves: Array.from({ length: count }, (_, index) => ({
      moveNumber: index + 1,
      color: 'black',
      point: at(0, 0),
      before: {},
      after: { scoreLeadBlack: index + 1 },
      winrateLoss: 0.4,
      grade: 'blunder',
      candidates: [],
      punishment: [],
      rechecked: true,
    })),
  })
  const checkpoint = (moveNumber: number, count: number) => {
    const analysis = analysisOf(count)
    return retryCheckpointFor(analysis, analysis.moves[moveNumber - 1]!, input)
  }
  expect(checkpoint(1, 44)).toEqual({ moveNumber: 1, targetMoveCount: 10, baselineLead: 10 })
  expect(checkpoint(40, 44)).toMatchObject({ targetMoveCount: 43 })
  expect(checkpoint(44, 44)).toBeUndefined()
  const launch = practiceFromReviewMove(input, analysisOf(6), { ...analysisOf(6).moves[2]! }, new Map())
  expect(launch).toMatchObject({ copiedMoves: 2, moves: moves.slice(0, 2), human: 'black' })
})
