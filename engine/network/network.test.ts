import { readFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import { currentWeights } from '../../tools/engine-weights/current.ts'
import { readRecord } from '../../tools/engine-weights/records.ts'
import { Game } from '../game.ts'
import { BLACK, columnOf, PASS, pointAt, rowOf } from '../points.ts'
import { Random } from '../random.ts'
import { RULES } from '../rules.ts'
import { readWeights } from '../weights.ts'
import { KERNELS } from './kernels.ts'
import { Network } from './network.ts'

const weights = (await readWeights(currentWeights())).networks.at(-1)!

/** A position with all that a board can have: chains in danger, a ko, a pass. */
function someGame(size: number, count: number): Game {
  const game = new Game(size, 7, RULES.chinese!)
  const random = new Random(size)
  for (let colour = BLACK; game.moves.length < count; colour = 3 - colour) {
    const point = pointAt(random.below(size), random.below(size))
    game.play(game.refusal(point, colour) ? PASS : point, colour)
  }
  return game
}

/** Node.js knows fused multiplication only when it is told to; browsers have it. */
const [, ...ways] = Object.keys(KERNELS) as (keyof typeof KERNELS)[]

test.each([9, 13, 19])('sees the same in every way that it can calculate on %i lines', async (size) => {
  const game = someGame(size, size * 6)
  const views = await Promise.all(
    ways.map(async (way) => {
      const network = await Network.create(weights, KERNELS[way]())
      network.look(game.board, BLACK, game.lastPoints(3))
      return [...network.appeal, ...network.owners, network.lead, network.spread]
    }),
  )
  for (const [index, value] of views[0]!.entries()) expect(value).toBeCloseTo(views[1]![index]!, 3)
})

test('looking from all sides, it sees the same whichever way the board lies', async () => {
  const size = 9
  const network = await Network.create(weights)
  const turned = new Game(size, 7, RULES.chinese!)
  const game = someGame(size, 30)
  const turn = (point: number) => (point === PASS ? PASS : pointAt(size - 1 - rowOf(point), columnOf(point)))
  for (const { point, colour } of game.moves) turned.play(turn(point), colour)
  const look = (game: Game, placeOf: (point: number) => number) => {
    network.lookFromAllSides(game.board, BLACK, game.lastPoints(3))
    return Array.from(
      { length: size ** 2 },
      (_, i) => network.appeal[placeOf(pointAt(i % size, Math.floor(i / size)))]!,
    )
  }
  const before = look(game, (point) => point)
  for (const [index, value] of look(turned, turn).entries()) expect(value).toBeCloseTo(before[index]!, 3)
})

test('sees the same lead whoever is to move', async () => {
  const network = await Network.create(weights)
  const { moves } = readRecord(readFileSync('src/core/go/fixtures/records/game-003.sgf', 'utf8'))
  const game = new Game(19, 7.5, RULES.chinese!)
  const leads = moves.slice(0, 140).map(({ point, colour }) => {
    game.play(point, colour)
    const next = 3 - colour
    network.look(game.board, next, game.lastPoints(3), game.stonesAhead(next))
    return next === BLACK ? network.lead : -network.lead
  })
  const meanOf = (first: number) => leads.slice(60).reduce((sum, lead, i) => sum + (i % 2 === first ? lead : 0), 0) / 40
  expect(Math.abs(meanOf(0) - meanOf(1))).toBeLessThan(4)
})
