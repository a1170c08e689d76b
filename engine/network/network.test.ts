import { expect, test } from 'vitest'
import { currentWeights } from '../../tools/engine-weights/current.ts'
import { Game } from '../game.ts'
import { BLACK, PASS, pointAt } from '../points.ts'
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
