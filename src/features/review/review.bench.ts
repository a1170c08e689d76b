import { judgeGame, lookAt } from '#core/engine/judge-game.ts'
import { isMistake, type JudgedGame, judgeMove, judgeTogether } from '#core/engine/judged-move.ts'
import { ownEngineTable } from '#core/engine/own-engine.ts'
import { leadFor } from '#core/engine/review-formulas.ts'
import type { EngineTable } from '#core/engine/table.ts'
import { decidedGames, realGames } from '#core/go/fixtures/records.ts'
import { positionsOf } from '#core/go/game-position.ts'
import type { GameRecord } from '#core/go/game-record.ts'
import { readSgf } from '#core/go/sgf-reader.ts'
import type { BoardPoint, StoneColor } from '#core/go/stone.ts'
import type { Figure, Figures } from '../../../tools/figure.ts'
import { reviewOnDevice } from './device-review.ts'
import { playThrough } from './reviewed-game.ts'
import { summarizeGameReview } from './summary.ts'

/** The same numbers each time. */
function dice(seed: number) {
  let state = seed
  return (below: number) => {
    state = (state * 48271) % 2147483647
    return state % below
  }
}

function anyLegalPoint(record: GameRecord, color: StoneColor, roll: (below: number) => number): BoardPoint {
  const { board } = positionsOf(record).at(-1)!
  for (;;) {
    const point = { column: roll(record.size), row: roll(record.size) }
    if (!board.checkMoveLegality(point.column, point.row, color)) return point
  }
}

/** Black puts stones anywhere, White plays as the coaches' middle level. */
async function randomGame(table: EngineTable, size: number, seed: number): Promise<GameRecord> {
  const roll = dice(seed)
  let record: GameRecord = { size, rules: 'chinese', komi: 7.5, firstStones: [], firstPlayer: 'black', moves: [] }
  while (record.moves.length < 5 * size) {
    const color = record.moves.length % 2 ? 'white' : 'black'
    const point =
      color === 'black'
        ? anyLegalPoint(record, color, roll)
        : (await table.ask(record, (engine) => engine.chooseMove(color, 24)))?.point
    record = { ...record, moves: [...record.moves, { color, ...(point && { point }) }] }
  }
  return record
}

const strongGames = [...realGames.values()].slice(0, 10).map((sgf): GameRecord => {
  const record = readSgf(sgf)
  return { ...record, moves: record.moves.slice(0, 100) }
})

async function accuracies(table: EngineTable, record: GameRecord): Promise<Record<StoneColor, number>> {
  const judged = await judgeGame(table, record)
  const moves = judgeTogether(judged!.moves)
  const { black, white } = summarizeGameReview({ ...judged!, moves } satisfies JudgedGame, record, undefined)
  return { black: black.accuracy!, white: white.accuracy! }
}

/** What somebody is told on average who puts stones anywhere. */
async function accuracyOfChance(): Promise<Figure> {
  const table = ownEngineTable()
  const told: number[] = []
  for (const [size, seed] of [
    [9, 1],
    [9, 2],
    [9, 3],
    [19, 4],
    [19, 5],
  ] as const) {
    told.push((await accuracies(table, await randomGame(table, size, seed))).black)
  }
  await table.close()
  return { value: told.reduce((sum, accuracy) => sum + accuracy) / told.length, unit: '%' }
}

async function accuracyOfStrongPlayers(): Promise<Figure> {
  const table = ownEngineTable()
  let sum = 0
  for (const record of strongGames) {
    const { black, white } = await accuracies(table, record)
    sum += black + white
  }
  await table.close()
  return { value: sum / strongGames.length / 2, unit: '%' }
}

const closeVisits = 400

/** Of passes put into strong games that lose five points or more on a close look, those that are named. */
async function namedMistakes(): Promise<Figure> {
  const table = ownEngineTable()
  let planted = 0
  let named = 0
  for (const game of strongGames) {
    for (const before of [20, 60, 99]) {
      const soFar = { ...game, moves: game.moves.slice(0, before) }
      const { color } = game.moves[before]!
      const record = { ...soFar, moves: [...soFar.moves, { color }] }
      const leadAt = async (moveNumber: number) =>
        leadFor(color, (await lookAt(table, record, moveNumber, closeVisits))!.scoreLeadBlack!)
      if ((await leadAt(before)) - (await leadAt(before + 1)) < 5) continue
      planted++
      const [was, is] = [await lookAt(table, record, before), await lookAt(table, record, before + 1)]
      if (isMistake(judgeMove(record.size, before + 1, { color }, was!, is!))) named++
    }
  }
  await table.close()
  return { value: (100 * named) / planted, unit: `% of ${planted}` }
}

/** Of the moves that threw a game away, those that a review on the device names. */
async function decidingMoves(): Promise<Figure> {
  const table = ownEngineTable()
  let named = 0
  for (const { sgf, decidedBy } of decidedGames) {
    const game = playThrough({ id: '', sgf, names: { black: '', white: '' } })!
    const review = await reviewOnDevice(table, game, { onProgress: () => {}, isWanted: () => true })
    const found = review!.keyMoves.some((move) => move.moveNumber === decidedBy && isMistake(move))
    if (found) named++
    else console.log(`  ${game.record.size} lines: move ${decidedBy} is not named`)
  }
  await table.close()
  return { value: (100 * named) / decidedGames.length, unit: `% of ${decidedGames.length}` }
}

export const figures: Figures = {
  'review.deciding-device': decidingMoves,
  'review.fair-chance': accuracyOfChance,
  'review.fair-strong': accuracyOfStrongPlayers,
  'review.fair-planted': namedMistakes,
}
