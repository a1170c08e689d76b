import { readFileSync } from 'node:fs'
import type { Figure, Figures } from '../tools/figure.ts'
import { Engine, type Limits } from './engine.ts'
import { Game } from './game.ts'
import { PlainSearch } from './plain-search.ts'
import { BLACK, columnOf, PASS, pointAt, rowOf, WHITE } from './points.ts'
import { Random } from './random.ts'
import { RULES } from './rules.ts'
import { Search } from './search.ts'
import { readWeights } from './weights.ts'

const BOARD = 9
const KOMI = 7

/** What a player is asked on each turn: a point, a pass, or nothing when it resigns. */
type Player = (game: Game, colour: number) => Promise<number | undefined>

const grades = {
  beginner: { file: 'ELO1056.txt.gz', visits: 8 },
  intermediate: { file: 'ELO6204.txt.gz', visits: 24 },
  advanced: { file: 'ELO7741.txt.gz', visits: 64 },
} as const
type Grade = keyof typeof grades

const weightsOf = (grade: Grade) => readWeights(readFileSync(`content/engine/${grades[grade].file}`))

const referee = new Search(await weightsOf('advanced'))

export const figures: Figures = {
  'engine.playouts-9': () => playoutsPerSecond(9),
  'engine.playouts-19': () => playoutsPerSecond(19),
  'engine.grades': async () => {
    const lower = await winShare('intermediate', 'beginner')
    const higher = await winShare('advanced', 'intermediate')
    return { value: 100 * Math.min(lower, higher), unit: '%' }
  },
  'engine.strength': async () => {
    const engine = await enginePlayer('advanced', { visits: 0, seconds: 0.02 })
    return { value: 100 * (await match(engine, plainPlayer(20), 50)), unit: '%' }
  },
}

async function playoutsPerSecond(size: number): Promise<Figure> {
  const search = new Search(await weightsOf('advanced'))
  const game = new Game(size, 7.5, RULES.chinese!)
  const run = (milliseconds: number) => {
    search.start(game, BLACK, 1)
    const start = performance.now()
    while (performance.now() - start < milliseconds) search.playOnce()
    return (1000 * search.playouts) / (performance.now() - start)
  }
  run(1000)
  return { value: run(3000), unit: 'playouts/s' }
}

/** Both grades think for an eighth of the playouts that they have in the app, to end in minutes. */
async function winShare(higher: Grade, lower: Grade): Promise<number> {
  const player = (grade: Grade) => enginePlayer(grade, { visits: grades[grade].visits / 8, seconds: 0 })
  return match(await player(higher), await player(lower), 100)
}

/** The share of games that the first player wins; each has black in every other game. */
async function match(first: Player, second: Player, games: number): Promise<number> {
  let wins = 0
  for (let count = 0; count < games; count++) {
    const firstIsBlack = count % 2 === 0
    const winner = firstIsBlack ? await play(first, second) : await play(second, first)
    if (winner === (firstIsBlack ? BLACK : WHITE)) wins++
    else if (winner === undefined) wins += 0.5
  }
  return wins / games
}

async function play(black: Player, white: Player): Promise<number | undefined> {
  const game = new Game(BOARD, KOMI, RULES.chinese!)
  let passes = 0
  for (let colour = BLACK; passes < 2 && game.moves.length < 2 * BOARD ** 2; colour = BLACK + WHITE - colour) {
    const point = await (colour === BLACK ? black : white)(game, colour)
    if (point === undefined) return BLACK + WHITE - colour
    game.play(point, colour)
    passes = point === PASS ? passes + 1 : 0
  }
  const lead = judge(game)
  return lead === 0 ? undefined : lead > 0 ? BLACK : WHITE
}

/** Counts a game that has ended, dead stones included. */
function judge(game: Game): number {
  referee.start(game, BLACK, 1)
  while (referee.playouts < 500) referee.playOnce()
  return referee.ownership.reduce((lead, held) => lead + Math.sign(held), -game.komi)
}

async function enginePlayer(grade: Grade, limits: Limits): Promise<Player> {
  const engine = new Engine(await weightsOf(grade), 1)
  return async (game, colour) => {
    const last = game.lastMove
    if (game.moves.length < 2) engine.reset(game.size, game.komi, 'chinese')
    if (last) engine.play(last.colour, last.point === PASS ? -1 : columnOf(last.point), rowOf(last.point))
    const { x, y, resign } = await engine.chooseMove(colour, limits)
    if (resign) return undefined
    return x < 0 ? PASS : pointAt(x, y)
  }
}

function plainPlayer(milliseconds: number): Player {
  const random = new Random(1)
  return async (game, colour) => {
    const search = new PlainSearch(game, colour, random)
    const start = performance.now()
    while (performance.now() - start < milliseconds) search.playOnce()
    return search.best
  }
}
