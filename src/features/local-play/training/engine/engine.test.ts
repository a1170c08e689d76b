import { beforeEach, expect, test, vi } from 'vitest'
import type { Line } from '#core/engine/analysis.ts'
import { candidate, testTable } from '#core/engine/test-table.ts'
import { BoardPosition } from '#core/go/board-position.ts'
import { type TrainingConfig, type TrainingStyle, usualTraining } from '../data/config.ts'
import { TrainingGame } from '../data/training-game.ts'
import { chooseAiMove, pickStyledMove, standardStyleVisits } from './engine-turn.ts'

beforeEach(() => {
  vi.spyOn(console, 'debug').mockImplementation(() => {})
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
    return testTable({ judge: () => judged, choose })
      .newTable()
      .ask(game.record, (engine) => chooseAiMove(engine, game))
  }
  const lost = { winrateBlack: 0.01, moves: [candidate(8, 8)] }
  expect(await turn(38, lost)).toEqual({ point: { column: 7, row: 7 }, resign: false })
  expect(await turn(40, lost)).toEqual({ resign: true })
  expect(await turn(4, { winrateBlack: 0.5 })).toEqual({ point: undefined, resign: false })
})

test('a sparring partner sees no more than his level does, and lets go of a lead', async () => {
  const partner = async (winrates: readonly number[]) => {
    const game = new TrainingGame({ ...usualTraining, style: 'sparring' }, 'white')
    let ideas = 0
    // The best move does not come to his mind.
    const judged = [candidate(8, 8, { winrateBlack: 0.99 })]
    judged.push(...winrates.map((winrateBlack, x) => candidate(x, 2, { winrateBlack })))
    const choose = () => ({ x: ideas++ % winrates.length, y: 2 })
    const table = testTable({ judge: () => ({ winrateBlack: 0.5, moves: judged }), choose }).newTable()
    return (await table.ask(game.record, (engine) => chooseAiMove(engine, game)))?.point
  }
  expect(await partner([0.3, 0.4, 0.2])).toEqual({ column: 0, row: 2 })
  expect(await partner([0.9, 0.8, 0.6])).toEqual({ column: 2, row: 2 })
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
