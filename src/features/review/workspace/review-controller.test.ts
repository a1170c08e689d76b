import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { EngineAnalysis } from '#core/engine/analysis.ts'
import { testTable } from '#core/engine/test-table.ts'
import { type BoardPoint, isSamePlace } from '#core/go/stone.ts'
import { en } from '#core/l10n/messages/en.ts'
import type { GameToReview } from '../reviewed-game.ts'
import { ReviewController } from './review-controller.ts'

beforeEach(() => {
  vi.useFakeTimers()
  vi.spyOn(console, 'debug').mockImplementation(() => {})
})
afterEach(() => void vi.useRealTimers())

const silentLifecycle = { state: 'resumed', listen: () => () => {} } as const

const at = (column: number, row: number): BoardPoint => ({ column, row })

/** Black's third move loses ten points; E3 with its answer would have been better. */
const judge = (played: readonly (BoardPoint | undefined)[]): Partial<EngineAnalysis> => {
  const includes = (point: BoardPoint) => played.some((stone) => isSamePlace(stone, point))
  const outlook = includes(at(0, 0))
    ? { winrateBlack: 0.3, scoreLeadBlack: -8 }
    : { winrateBlack: 0.6, scoreLeadBlack: 2 }
  return { ...outlook, moves: [{ ...outlook, points: [includes(at(4, 6)) ? at(4, 7) : at(4, 6)], visits: 90 }] }
}
const sgf = '(;SZ[9]KM[7.5]RE[W+R];B[cc];W[gg];B[gc];W[cg];B[aa];W[ee])'

async function reviewing(changes: Partial<GameToReview> = {}, firstMove?: number) {
  const { newTable, calls } = testTable({ judge })
  const keep = vi.fn(async () => {})
  const heard: string[] = []
  const review = new ReviewController(
    {
      load: async () => ({
        id: 'local-coach:1',
        sgf,
        names: { black: 'Anna', white: 'Mia' },
        viewer: 'black',
        ...changes,
      }),
      keeper: { takes: ({ point }) => point !== undefined, keep, said: 'savedToProblemReview', place: '/review/queue' },
      table: newTable(),
      estimator: { estimate: async () => Promise.reject(new Error('No engine')) },
      lifecycle: silentLifecycle,
      sounds: { play: async (sound) => void heard.push(sound) },
      haptics: { play: () => {} },
    },
    firstMove,
  )
  const leave = review.start()
  await vi.advanceTimersByTimeAsync(50)
  return { review, keep, heard, calls, leave }
}

test('a game of this device opens before the move that lost it', async () => {
  const { review } = await reviewing()
  expect(review.analysis?.state).toBe('ready')
  expect(review.found).toMatchObject({ by: 'device', isComplete: true, summary: { decidingMove: 5 } })
  expect([review.at, review.chosenNumber, review.turningPoint]).toEqual([4, 5, 5])
  expect(review.keyMove).toMatchObject({ scoreLoss: 10, why: { reason: expect.any(String) } })
})

test('who steps onto a mistake is told of it, and sees what there was to play in its place', async () => {
  const { review } = await reviewing({}, 4)
  expect(review.keyMove).toBeUndefined()
  review.go(5)
  expect([review.keyMove?.moveNumber, review.chosenNumber, review.neighbour(-1)]).toEqual([5, undefined, undefined])
  review.showLine(review.keyMove!.candidates[0]!)
  await vi.advanceTimersByTimeAsync(3000)
  expect(review.position?.moves).toHaveLength(6)
  expect(review.position?.moves[4]?.point).toEqual(at(4, 6))
  review.leave()
  expect([review.at, review.position?.move?.point]).toEqual([5, at(0, 0)])
})

test('an estimate holds only while the line stands where it was asked for', async () => {
  const { review } = await reviewing()
  review.showLine(review.keyMove!.candidates[0]!)
  await vi.advanceTimersByTimeAsync(3000)
  review.showEstimate()
  await vi.advanceTimersByTimeAsync(50)
  const isStale = [2, 1, 2].map((played) => {
    review.stepTo(played)
    return review.estimate?.isStale
  })
  expect(isStale).toEqual([false, true, false])
})

test('who follows a link to a move stays there', async () => {
  const { review } = await reviewing({}, 2)
  expect([review.at, review.chosenNumber]).toEqual([2, undefined])
})

test.each([
  ['empty', ' '],
  ['parseError', '(;SZ[9];B[cc];W[cc])'],
  ['parseError', 'no game'],
  ['parseError', '(;SZ[21];B[cc])'],
])('%s: %s', async (load, sgf) => {
  expect((await reviewing({ sgf })).review.load).toBe(load)
})

test('a better move is found, kept, and gone on with', async () => {
  const { review, keep, heard } = await reviewing()
  review.challengeAt(review.keyMove!)
  review.play(4, 6)
  expect([review.challenge?.found !== undefined, heard]).toEqual([true, ['stoneFirm', 'streakPop']])
  expect([review.canKeep, (await review.keep(en))?.place, review.isKept]).toEqual([true, '/review/queue', true])
  expect(await review.keep(en)).toBeUndefined()
  expect(keep).toHaveBeenCalledTimes(1)
  review.continueTry()
  await vi.advanceTimersByTimeAsync(3000)
  expect([review.triedMoves, review.isPlaying]).toEqual([2, false])
  review.stepOut()
  expect([review.mode, review.at]).toEqual(['browse', 4])
})

test('who misses it chooses between two, and sees how it goes on', async () => {
  const { review, heard } = await reviewing()
  review.challengeAt(review.keyMove!)
  review.play(0, 0)
  expect(heard).toContain('blunderAlert')
  const { challenge } = review
  expect([challenge?.mode, challenge?.isRepeated, review.triedMoves]).toEqual(['choice', true, 0])
  expect(review.play(1, 1)).toBeUndefined()
  review.chooseAnswer(challenge!.recommendedFirst)
  expect([challenge?.mode, challenge?.choseRecommended, review.triedMoves]).toEqual(['demo', true, 1])
})

test('free moves are taken back, by either side, up to 128', async () => {
  const { review } = await reviewing({}, 0)
  review.tryPlay()
  review.chooseSide('white')
  review.play(4, 4)
  expect(review.position?.stones).toEqual([{ ...at(4, 4), color: 'white' }])
  review.undo()
  expect(review.toPlay).toBe('black')
  for (let move = 0; move < 130; move++) review.pass()
  expect([review.triedMoves, review.isBranchFull]).toEqual([128, true])
  review.go(3)
  expect(review.at).toBe(0)
})

test('the list is filtered and sorted, and leads from one mistake to the next', async () => {
  const { review } = await reviewing()
  expect(review.keyMoves.map(({ moveNumber }) => moveNumber)).toEqual([5])
  review.setFilter({ side: 'white', includesInaccuracies: true, sort: 'scoreLoss' })
  expect(review.keyMoves).toEqual([])
  expect(review.neighbour(1)).toBeUndefined()
})

test('who wants to see what the engine would play sees it wherever they go, until they have seen enough', async () => {
  const { review } = await reviewing({}, 2)
  review.toggleSuggestions()
  await vi.advanceTimersByTimeAsync(50)
  expect(review.suggested?.[0]?.points[0]).toEqual(at(4, 6))
  review.go(3)
  expect(review.suggested).toBeUndefined()
  await vi.advanceTimersByTimeAsync(50)
  expect([review.wantsSuggestions, review.suggested?.length]).toEqual([true, 1])
  review.toggleSuggestions()
  review.go(4)
  await vi.advanceTimersByTimeAsync(50)
  expect([review.wantsSuggestions, review.suggested]).toEqual([false, undefined])
})

test('who goes through the game quickly waits for no positions that they have passed', async () => {
  const { review, calls } = await reviewing({}, 0)
  review.toggleSuggestions()
  await vi.advanceTimersByTimeAsync(50)
  calls.length = 0
  for (const move of [1, 2, 3, 4, 5]) review.go(move)
  await vi.advanceTimersByTimeAsync(50)
  expect(review.suggested).toHaveLength(1)
  expect(calls.filter((call) => call.startsWith('analyse'))).toHaveLength(2)
})
