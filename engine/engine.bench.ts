import { fork } from 'node:child_process'
import { readFileSync } from 'node:fs'
import { availableParallelism } from 'node:os'
import { fileURLToPath } from 'node:url'
import { gunzipSync } from 'node:zlib'
import { currentWeights } from '../tools/engine-weights/current.ts'
import { type GameRecord, readRecord } from '../tools/engine-weights/records.ts'
import type { Figure, Figures } from '../tools/figure.ts'
import { Engine } from './engine.ts'
import { Game } from './game.ts'
import { LEVELS } from './levels.ts'
import type { MatchOrder } from './match-process.ts'
import { Network } from './network/network.ts'
import { BLACK, columnOf, PASS, rowOf, WHITE } from './points.ts'
import { RULES } from './rules.ts'
import { EYES } from './surroundings.ts'
import { readWeights } from './weights.ts'

const fixture = (name: string): string[] =>
  gunzipSync(readFileSync(new URL(`./fixtures/${name}.sgf.gz`, import.meta.url)))
    .toString()
    .trim()
    .split('\n')

/** Games of strong amateurs that were played to the end and counted; the engine has not learnt from them. */
const records = fixture('counted-games')

export const figures: Figures = {
  'engine.steps-lowest-9': async () => percent(Math.min(...(await steps(9, 200)))),
  'engine.steps-highest-9': async () => percent(Math.max(...(await steps(9, 200)))),
  'engine.steps-13': async () => percent(mean(await steps(13, 24))),
  'engine.steps-19': async () => percent(mean(await steps(19, 16))),
  'engine.human-move': humanMoves,
  'engine.lead-error': () => leadError([100, 125, 150, 175, 200]),
  'engine.lead-error-at-end': () => leadError([Number.POSITIVE_INFINITY]),
  'engine.chances-9': () => chances(9),
  'engine.chances-13': () => chances(13),
  'engine.chances-19': () => chances(19),
  'engine.passes-at-end': () => passes(0),
  'engine.passes-40-moves-before': () => passes(40),
  'engine.look': lookTime,
}

const percent = (share: number): Figure => ({ value: 100 * share, unit: '%' })

const mean = (values: readonly number[]): number => values.reduce((sum, value) => sum + value, 0) / values.length

const known = new Map<number, Promise<number[]>>()

/** The share of games that each level wins against the one below. */
function steps(size: number, games: number): Promise<number[]> {
  const play = async () => {
    const shares: number[] = []
    for (const [index, { rank }] of LEVELS.slice(1).entries()) {
      const share = await matchInProcesses({ size, games, first: rank, second: LEVELS[index]!.rank })
      console.log(`  ${rank} wins ${Math.round(100 * share)} % against ${LEVELS[index]!.rank} on ${size} lines`)
      shares.push(share)
    }
    return shares
  }
  if (!known.has(size)) known.set(size, play())
  return known.get(size)!
}

/** Divides a match among all cores. */
async function matchInProcesses(order: Omit<MatchOrder, 'seed'>): Promise<number> {
  const processes = availableParallelism()
  const games = 2 * Math.ceil(order.games / processes / 2)
  const play = (seed: number) =>
    new Promise<number>((resolve, reject) => {
      const player = fork(fileURLToPath(new URL('./match-process.ts', import.meta.url)), {
        execArgv: ['--import', 'tsx'],
      })
      player.on('message', (share: number) => resolve(share))
      player.on('exit', () => reject(new Error('A match has ended early')))
      player.send({ ...order, games, seed })
    })
  return mean(await Promise.all(Array.from({ length: processes }, (_, index) => play(index + 1))))
}

/** How often the move that comes to the engine's mind first is the one that was played. */
async function humanMoves(): Promise<Figure> {
  const network = await Network.create((await readWeights(currentWeights())).networks.at(-1)!)
  let right = 0
  let asked = 0
  for (const record of records) {
    const game = new Game(19, 6.5, RULES.chinese!)
    for (const [index, { colour, point }] of readRecord(record).moves.entries()) {
      if (index % 10 === 5) {
        const { board } = game
        network.lookFromAllSides(board, colour, game.lastPoints(3))
        const moves = Array.from(board.empty.subarray(0, board.emptyCount)).filter(
          (move) => !(EYES[board.around[move]!]! & colour) && !game.refusal(move, colour),
        )
        // The records hold no passes, though some players would have passed by then.
        const first = moves.reduce((best, move) => (network.appeal[move]! > network.appeal[best]! ? move : best))
        asked++
        if (first === point) right++
      }
      game.play(point, colour)
    }
  }
  return percent(right / asked)
}

/** The median difference, in points, between the lead that the engine sees after so many moves and the counted one. */
async function leadError(moments: readonly number[]): Promise<Figure> {
  const engine = await Engine.load(currentWeights(), 1)
  const errors: number[] = []
  for (const record of records.slice(0, 60)) {
    const { moves } = readRecord(record)
    for (const moment of moments) {
      errors.push(Math.abs((await leadAfter(engine, moves.slice(0, moment))) - leadIn(record)))
    }
  }
  errors.sort((a, b) => a - b)
  return { value: errors[Math.floor(errors.length / 2)]!, unit: 'points' }
}

/** How far the chance that is told to who is ahead lies from how often he wins, on average over the stages of a game. */
async function chances(size: number): Promise<Figure> {
  const engine = await Engine.load(currentWeights(), 1)
  // Even games of the engine's own levels from 13k to 6k.
  const games = size < 19 ? fixture('own-games').filter((game) => game.includes(`SZ[${size}]`)) : records.slice(-40)
  const errors: number[] = []
  for (const stage of [1, 2, 3, 4]) {
    const told: number[] = []
    const won: number[] = []
    for (const game of games) {
      const winner = /RE\[([BW])/.exec(game)?.[1]
      const { moves } = readRecord(game)
      for (const moment of winner ? [stage - 0.5, stage] : []) {
        const played = moves.slice(0, Math.round((moves.length * moment) / 4))
        show(engine, played, 'chinese', size)
        const { winrateBlack } = await engine.analyse(
          BLACK + WHITE - played.at(-1)!.colour,
          { visits: 50, seconds: 0 },
          1,
        )
        told.push(100 * Math.max(winrateBlack, 1 - winrateBlack))
        won.push(winrateBlack > 0.5 === (winner === 'B') ? 100 : 0)
      }
    }
    console.log(
      `  ${size} lines, quarter ${stage}: told ${mean(told).toFixed()} %, won ${mean(won).toFixed()} % of ${won.length}`,
    )
    errors.push(Math.abs(mean(told) - mean(won)))
  }
  return percent(mean(errors) / 100)
}

/** How often a weak player passes at once when his opponent has passed so many moves before the end of a game. */
async function passes(movesBefore: number): Promise<Figure> {
  const engine = await Engine.load(currentWeights(), 1)
  const games = records.slice(0, 40)
  let passed = 0
  for (const record of games) {
    const moves = readRecord(record).moves.slice(0, -movesBefore || undefined)
    show(engine, moves, 'japanese')
    const { colour } = moves.at(-1)!
    engine.play(BLACK + WHITE - colour, -1, -1)
    if ((await engine.chooseMove(colour, { visits: 20, seconds: 0 })).x < 0) passed++
  }
  return percent(passed / games.length)
}

function show(engine: Engine, moves: GameRecord['moves'], rules: string, size = 19): void {
  engine.reset(size, size < 19 ? 7 : 6.5, rules)
  for (const { colour, point } of moves) engine.play(colour, point === PASS ? -1 : columnOf(point), rowOf(point))
}

async function leadAfter(engine: Engine, moves: GameRecord['moves']): Promise<number> {
  show(engine, moves, 'chinese')
  const colour = moves.length % 2 === 0 ? BLACK : WHITE
  return (await engine.estimate(colour, { visits: 80, seconds: 8 })).scoreLeadBlack
}

function leadIn(record: string): number {
  const [, winner, points] = /RE\[([BW])\+([\d.]+)\]/.exec(record)!
  return winner === 'B' ? Number(points) : -Number(points)
}

/** How long the network looks at a position on 19 lines. */
async function lookTime(): Promise<Figure> {
  const network = await Network.create((await readWeights(currentWeights())).networks.at(-1)!)
  const game = new Game(19, 7, RULES.chinese!)
  for (const { point, colour } of readRecord(records[0]!).moves.slice(0, 120)) game.play(point, colour)
  const looks = 200
  const run = () => {
    const start = process.cpuUsage().user
    for (let i = 0; i < looks; i++) network.look(game.board, BLACK, game.lastPoints(3))
    return (process.cpuUsage().user - start) / 1000 / looks
  }
  run()
  return { value: run(), unit: 'ms' }
}
