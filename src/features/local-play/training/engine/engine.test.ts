import { beforeEach, expect, test, vi } from 'vitest'
import type { Line } from '#core/engine/analysis.ts'
import { BoardPosition } from '#core/go/board-position.ts'
import type { RecordMove } from '#core/go/game-record.ts'
import { type TrainingConfig, type TrainingStyle, usualTraining } from '../data/config.ts'
import { TrainingGame } from '../data/training-game.ts'
import { chooseAiMove, pickStyledMove, standardStyleVisits } from './engine-turn.ts'
import { candidate, testSession } from './test-session.ts'
import { TrainingEngine } from './training-engine.ts'

beforeEach(() => {
  vi.spyOn(console, 'debug').mockImplementation(() => {})
})

const moves = Array.from(
  { length: 12 },
  (_, index): RecordMove => ({
    color: index % 2 ? 'white' : 'black',
    point: { column: index % 9, row: Math.floor(index / 9) * 3 + 1 },
  }),
)

test('the engine is told only what it does not know of a game', async () => {
  const { calls, openSession } = testSession()
  const session = await openSession()
  const told = async (count: number, config: TrainingConfig = usualTraining) => {
    calls.length = 0
    await session.show(config, moves.slice(0, count))
    return calls
  }
  expect(await told(2)).toEqual(['reset 9 chinese 7.5', 'black 0,1', 'white 1,1'])
  expect(await told(3)).toEqual(['black 2,1'])
  expect(await told(2)).toEqual(['undo'])
  await told(12)
  expect(await told(4)).toEqual(Array(8).fill('undo'))
  await told(12)
  expect((await told(3))[0]).toBe('reset 9 chinese 7.5')
  const handicap = { ...usualTraining, handicap: 2 }
  expect(await told(0, handicap)).toEqual(['reset 9 chinese 0.5', 'black 6,2', 'black 2,6'])
})

test('a task that fails is tried once more with a new engine; what is abandoned comes to nothing', async () => {
  const { openSession } = testSession()
  let opened = 0
  const engine = new TrainingEngine(() => {
    opened++
    return openSession()
  })
  let tries = 0
  const fail = async () => {
    tries++
    throw new Error('The engine is gone')
  }
  expect(await engine.run(fail)).toBeUndefined()
  expect([tries, opened]).toEqual([2, 2])
  expect(await engine.run(fail, { attempts: 1 })).toBeUndefined()
  expect(tries).toBe(3)

  const waiting = engine.run(async () => 'too late')
  engine.abandon()
  expect(await waiting).toBeUndefined()
  expect(await engine.run(async () => 'in time')).toBe('in time')
})

test('without its model the engine is not there', async () => {
  const engine = new TrainingEngine(() => Promise.reject(new Error('Training model is not ready')))
  expect(await engine.prepare()).toBe(false)
})

test('levels are visits of the engine', () => {
  expect(
    (['beginner', 'elementary', 'intermediate', 'advanced'] as const).map((level) => standardStyleVisits(level, 64)),
  ).toEqual([8, 20, 40, 64])
})

test('a styled engine resigns only late, and passes when it has no idea', async () => {
  const config = { ...usualTraining, style: 'fighting' as const }
  const turn = async (count: number, judged: object) => {
    const points = Array.from({ length: count }, (_, index) => ({ column: index % 9, row: 2 * Math.floor(index / 9) }))
    const game = new TrainingGame(
      config,
      count % 2 ? 'black' : 'white',
      points.map((point, index) => ({ color: index % 2 ? 'white' : 'black', point })),
    )
    // Whatever its judgement lists, it plays what comes to the mind of a beginner.
    const choose = () => ({ x: 7, y: 7 })
    return chooseAiMove(await testSession({ judge: () => judged, choose }).openSession(), game)
  }
  const lost = { winrateBlack: 0.01, moves: [candidate(8, 8)] }
  expect(await turn(38, lost)).toEqual({ point: { column: 7, row: 7 }, resign: false })
  expect(await turn(40, lost)).toEqual({ resign: true })
  expect(await turn(4, { winrateBlack: 0.5 })).toEqual({ point: undefined, resign: false })
})

test('each style has its taste among moves that are good enough', () => {
  const stones = [{ column: 15, row: 15, color: 'black' as const }]
  const board = new BoardPosition(19, { stones })
  const move = (column: number, row: number, visits: number, winrateBlack: number, scoreLeadBlack: number): Line => ({
    points: [{ column, row }],
    visits,
    winrateBlack,
    scoreLeadBlack,
  })
  // White's view: 0.7, 0.62, 0.58, 0.5.
  const candidates = [
    move(3, 3, 40, 0.3, -5),
    move(2, 9, 20, 0.38, -4),
    move(13, 13, 10, 0.42, -3.5),
    move(9, 9, 5, 0.5, -3),
  ]
  const choose = (style: TrainingStyle, moveNumber = 10, level: TrainingConfig['level'] = 'beginner') =>
    pickStyledMove(candidates, { style, level, moveNumber, color: 'white', board })
  expect(choose('standard')).toBeUndefined()
  expect(choose('territory')).toMatchObject({ column: 2, row: 9 })
  expect(choose('center')).toMatchObject({ column: 9, row: 9 })
  expect(choose('fighting')).toMatchObject({ column: 13, row: 13 })
  expect(choose('sparring')).toMatchObject({ column: 2, row: 9 })
  expect(choose('center', 10, 'advanced')).toMatchObject({ column: 3, row: 3 })
  expect(choose('fighting', 181)).toBeUndefined()
})
