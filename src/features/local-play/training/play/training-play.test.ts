import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { Line } from '#core/engine/analysis.ts'
import { candidate, type TestOpinion, testTable } from '#core/engine/test-table.ts'
import type { RecordMove } from '#core/go/game-record.ts'
import type { BoardPoint } from '#core/go/stone.ts'
import { memoryFiles } from '#core/platform/files.ts'
import { type TrainingConfig, type TrainingMistakeMode, usualTraining } from '../data/config.ts'
import type { TrainingReviewInput } from '../data/training-game.ts'
import { TrainingStore } from '../data/training-store.ts'
import type { TrainingSnapshot } from './launch.ts'
import { bestPointOverPass } from './pass-check.ts'
import { StandingTracker, standingOf } from './standing.ts'
import { TrainingGameController } from './training-play.ts'

beforeEach(() => {
  vi.useFakeTimers()
  vi.spyOn(console, 'debug').mockImplementation(() => {})
})
afterEach(() => {
  vi.useRealTimers()
})

/** Black's corner moves are his mistakes: each costs him four points. */
const judge = (moves: readonly (BoardPoint | undefined)[]) => {
  const mistakes = moves.filter((point, index) => index % 2 === 0 && point?.column === 0 && point.row === 0).length
  return { winrateBlack: 0.5 - 0.125 * mistakes, scoreLeadBlack: -4 * mistakes, moves: [candidate(6, 6)] }
}
/** The first free point of the sixth row and below. */
const choose = (moves: readonly (BoardPoint | undefined)[]) => ({ x: moves.length % 9, y: 7 })

async function playing(launch: Partial<TrainingSnapshot> = {}, opinion: TestOpinion = { judge, choose }) {
  const session = testTable(opinion)
  const store = new TrainingStore('anna', memoryFiles())
  const openInstead = vi.fn()
  const open = async (more: Partial<TrainingSnapshot> = {}) => {
    const engine = session.newTable()
    const play = new TrainingGameController(
      { config: usualTraining, human: 'black', ...launch, ...more },
      engine,
      store,
      openInstead,
    )
    const leave = play.start()
    await settle()
    return { play, leave }
  }
  return { session, store, open, openInstead, ...(await open()) }
}
/** Until the engine has answered. */
const settle = () => vi.advanceTimersByTimeAsync(2000)
const mode = (mistakeMode: TrainingMistakeMode): { config: TrainingConfig } => ({
  config: { ...usualTraining, mistakeMode },
})

test('the engine answers after a moment, and two moves can be taken back', async () => {
  const { play, session } = await playing()
  expect(play.play(4, 4)).toBe(true)
  expect(play.canMove).toBe(false)
  await vi.advanceTimersByTimeAsync(1100)
  expect(play.game.moves).toHaveLength(1)
  await settle()
  expect(play.game.moves).toHaveLength(2)
  expect(play.standing).toBe('even')
  play.undo()
  expect(play.game.moves).toEqual([])
  expect(play.canMove).toBe(true)
  expect(session.isOpen).toBe(true)
})

test('who plays without haste waits longer, the more the stronger the engine is', async () => {
  const { play } = await playing({ isUnhurried: true, config: { ...usualTraining, level: 'advanced' } })
  play.play(4, 4)
  await vi.advanceTimersByTimeAsync(4900)
  expect(play.game.moves).toHaveLength(1)
  await settle()
  await settle()
  expect(play.game.moves).toHaveLength(2)
})

test('a warned player takes the mistake back, or plays on', async () => {
  const { play } = await playing(mode(1))
  play.play(0, 0)
  await settle()
  expect(play.mistake).toEqual({ moveNumber: 1, pointsLost: 4, winRateLoss: 0.125, better: { column: 6, row: 6 } })
  expect(play.game.moves).toHaveLength(1)
  play.takeBackMistake()
  expect(play.canMove).toBe(true)
  play.play(0, 0)
  await settle()
  play.continueAfterMistake()
  await settle()
  expect(play.game.moves).toHaveLength(2)
  play.play(4, 4)
  await settle()
  expect(play.mistake).toBeUndefined()
})

test.each([
  ['a quick look that errs is corrected by a closer one', 6, undefined],
  ['a plain blunder needs no second look', 9, 9],
])('%s', async (_, seen, pointsLost) => {
  const { play, session } = await playing(mode(1), {
    choose,
    judge: (moves, visits) => ({ winrateBlack: 0.5, scoreLeadBlack: moves.length % 2 && visits < 400 ? -seen : 0 }),
  })
  play.play(4, 4)
  await settle()
  expect(session.calls.includes('analyse white 400')).toBe(!pointsLost)
  expect(play.mistake?.pointsLost).toBe(pointsLost)
})

test('the move that the engine would have played is no mistake, whatever it thinks afterwards', async () => {
  const { play } = await playing(mode(1), {
    choose,
    judge: (moves) => ({ winrateBlack: 0.5, scoreLeadBlack: moves.length % 2 ? -9 : 0, moves: [candidate(6, 6)] }),
  })
  play.play(6, 6)
  await settle()
  expect(play.mistake).toBeUndefined()
  expect(play.game.moves).toHaveLength(2)
})

test('sudden death ends the game; after the retry nobody watches any more', async () => {
  const { play, store } = await playing(mode(3))
  play.play(0, 0)
  await settle()
  expect(play.game.end).toEqual({ endedBy: 'suddenDeath', winner: 'white' })
  expect(await store.readSavedGameFile()).toBeUndefined()
  play.retryAfterSuddenDeath()
  await settle()
  play.play(0, 0)
  await settle()
  expect(play.game.isOver).toBe(false)
  expect(play.game.moves).toHaveLength(2)
})

test('a game is there again after the app was closed', async () => {
  const { play, leave, store, open } = await playing()
  play.play(4, 4)
  await settle()
  leave()
  const saved = await store.readSavedGameFile()
  expect(saved?.moves).toHaveLength(2)
  const { play: resumed } = await open(saved)
  expect(resumed.canMove).toBe(true)
  expect(resumed.game.moves).toHaveLength(2)
})

test('a finished game waits for its review, and is the same game however often it is reviewed', async () => {
  const { play, store } = await playing()
  for (let column = 0; column < 6; column++) {
    play.play(column, 2)
    await settle()
  }
  play.resign()
  await settle()
  const finished = (await store.readFinishedGame())!
  expect(finished).toEqual(play.game.reviewInput)
  expect(finished).toMatchObject({ human: 'black', end: { endedBy: 'resign', winner: 'white' } })
  play.restart()
  await settle()
  expect(await store.readFinishedGame()).toEqual(finished)
  const analysis = { winRates: [], moves: [], settled: true }
  const reviewOf = (input: TrainingReviewInput) =>
    store.writeLatestReview({ input, analysis, selectedMove: 0, savedAt: new Date() })
  await reviewOf({ ...finished, id: 'an earlier one' })
  expect(await store.readFinishedGame()).toBeDefined()
  await reviewOf(finished)
  expect(await store.readFinishedGame()).toBeUndefined()
})

test('a game that went on in another window is found here as it stands there', async () => {
  const { play, store, open, openInstead } = await playing()
  play.play(4, 4)
  await settle()
  const there = await open(await store.readSavedGameFile())
  there.play.play(6, 6)
  await settle()
  play.play(2, 2)
  await settle()
  const stored = await store.readSavedGameFile()
  expect(stored?.moves).toHaveLength(4)
  expect(openInstead).toHaveBeenCalledWith(stored)
})

test('a second try leaves the game that waits alone, and leaves nothing behind', async () => {
  const moves: RecordMove[] = [
    { color: 'black', point: { column: 2, row: 2 } },
    { color: 'white', point: { column: 6, row: 2 } },
  ]
  const { play, leave, store, open } = await playing({ moves, copiedMoves: 2 })
  play.play(4, 4)
  await settle()
  expect((await store.readSavedGameFile())?.moves).toHaveLength(4)
  leave()
  await settle()
  expect(await store.readSavedGameFile()).toBeUndefined()

  const other = { config: usualTraining, human: 'white' as const, moves, practice: false, copiedMoves: 0 }
  await store.writeCurrentGame({ ...other, savedAt: new Date() })
  const again = await open()
  again.play.play(4, 4)
  await settle()
  again.leave()
  await settle()
  expect(await store.readSavedGameFile()).toMatchObject(other)
})

test('a second try is measured against the first, and its best result is kept', async () => {
  const bestRetryResults = new Map<number, number>()
  const checkpoint = { moveNumber: 1, targetMoveCount: 2, baselineLead: -6 }
  const moves: RecordMove[] = []
  const { play } = await playing({ checkpoint, bestRetryResults, moves })
  expect(play.movesUntilCheck).toBe(2)
  play.play(4, 4)
  await settle()
  expect([play.retryResult, play.isRetryShown, play.canMove]).toEqual([6, true, false])
  play.retryFromCheckpoint()
  expect(play.movesUntilCheck).toBe(2)
  play.play(0, 0)
  await settle()
  expect(play.retryResult).toBe(2)
  expect(bestRetryResults.get(1)).toBe(6)
  play.playOnAfterRetry()
  expect([play.canMove, play.movesUntilCheck]).toEqual([true, undefined])
})

test('a new game after a second try is compared with nothing', async () => {
  const moves: RecordMove[] = [
    { color: 'black', point: { column: 2, row: 2 } },
    { color: 'white', point: { column: 6, row: 2 } },
  ]
  const checkpoint = { moveNumber: 3, targetMoveCount: 4, baselineLead: -6 }
  const { play } = await playing({ checkpoint, moves, copiedMoves: 2 })
  expect(play.movesUntilCheck).toBe(2)
  play.resign()
  play.restart()
  for (const row of [2, 4]) {
    play.play(4, row)
    await settle()
  }
  expect([play.game.moves.length, play.movesUntilCheck, play.isRetryShown]).toEqual([4, undefined, false])
})

test('an engine that fails can be started again', async () => {
  let isBroken = true
  const { play } = await playing(
    {},
    {
      judge,
      choose: (moves) => {
        if (isBroken) throw new Error('The engine is gone')
        return choose(moves)
      },
    },
  )
  play.play(4, 4)
  await settle()
  expect(play.phase).toBe('engineFailed')
  isBroken = false
  void play.startEngine()
  await settle()
  expect(play.game.moves).toHaveLength(2)
})

test('a pass is questioned once in a position, and again after a move was taken back', async () => {
  const { play } = await playing()
  void play.pass()
  await settle()
  expect(play.passWarning).toEqual({ reasons: ['movesLeft'], suggestion: { column: 6, row: 6 } })
  expect(play.canMove).toBe(false)
  play.dismissPassWarning()
  void play.pass()
  await settle()
  expect(play.game.moves[0]?.point).toBeUndefined()
  expect(play.game.moves).toHaveLength(2)
  play.undo()
  void play.pass()
  await settle()
  expect(play.passWarning).toBeDefined()
})

test('a game is counted without the dead stones that nobody took off the board', async () => {
  const point = (column: number, row: number) => ({ column, row })
  const stones = Array.from({ length: 5 }, (_, row) => [point(4, row), point(8, row)]).flat()
  const moves = [...stones, undefined].map(
    (at, index): RecordMove => ({ color: index % 2 ? 'white' : 'black', point: at }),
  )
  const { play } = await playing({ moves, human: 'white' }, { owner: 1, judge: () => ({ moves: [candidate(-1, -1)] }) })
  void play.pass()
  await settle()
  expect(play.game.end).toEqual({ endedBy: 'score', winner: 'black', black: 81, white: 7.5 })
})

test('stones in atari, stones to take and an open ko speak against a pass', async () => {
  const at = (column: number, row: number) => ({ column, row })
  // White takes a ko with the last move; a black stone in the corner is in atari too.
  const points = [at(3, 2), at(4, 2), at(2, 3), at(5, 3), at(3, 4), at(4, 4), at(4, 3), at(8, 7), at(8, 8), at(3, 3)]
  const moves = points.map((point, index): RecordMove => ({ color: index % 2 ? 'white' : 'black', point }))
  const ask = async (...candidates: Line[]) => {
    const { play } = await playing({ moves }, { judge: () => ({ moves: candidates }), choose })
    void play.pass()
    await settle()
    return play.passWarning
  }
  const suggestion = at(7, 8)
  expect(await ask(candidate(7, 8))).toEqual({ reasons: ['ownAtari', 'ko', 'movesLeft'], suggestion })
  // The engine may have nothing better: the player decides what to do about stones in atari.
  expect(await ask(candidate(-1, -1))).toEqual({ reasons: ['ownAtari', 'ko'], suggestion: undefined })
})

test('the engine speaks against a pass when a move gains enough', () => {
  const gaining = (points: number, size: number) =>
    bestPointOverPass(
      [
        { points: [{ column: 2, row: 2 }], scoreLeadBlack: -points, visits: 9 },
        { points: [undefined], scoreLeadBlack: 0, visits: 9 },
      ],
      'white',
      size,
    )
  expect(gaining(0.5, 9)).toEqual({ column: 2, row: 2 })
  expect(gaining(0.4, 9)).toBeUndefined()
  expect(gaining(0.9, 13)).toBeUndefined()
})

test('the standing changes one step at a time, at every second look', () => {
  const tracker = new StandingTracker(9)
  const follow = [0.5, 0.7, 0.7, 0.7, 0.98, 0.98, 0.98].map((rate) => tracker.follow(rate, 3))
  expect(follow).toEqual(['even', 'even', 'ahead', 'ahead', 'big', 'big', 'peak'])
  expect(standingOf(0.62, 'even', true)).toBe('even')
  expect(standingOf(0.62, 'even', false)).toBe('ahead')
  expect(standingOf(0.15, 'collapse', false)).toBe('collapse')
})

test('an engine that resigns early leaves no winner', async () => {
  const { play } = await playing({}, { judge, choose: () => ({ resign: true }) })
  play.play(4, 4)
  await settle()
  expect(play.game.end).toEqual({ endedBy: 'resign', winner: undefined })
})
