/** Plays one part of a match for the measurements, in a process of its own; see `matchInProcesses`. */
import { currentWeights } from '../tools/engine-weights/current.ts'
import { Engine } from './engine.ts'
import { LEVELS } from './levels.ts'
import { match, playerOf } from './match.ts'

/** Players are named by their rank. */
export interface MatchOrder {
  readonly size: number
  readonly games: number
  readonly first: string
  readonly second: string
  readonly seed: number
}

// The machine does other things as well: only the time of this process counts.
performance.now = () => process.cpuUsage().user / 1000

const load = async (name: string, seed: number) =>
  playerOf(await Engine.load(currentWeights(), seed), LEVELS.find(({ rank }) => rank === name)!)

process.on('message', async (order: MatchOrder) => {
  const [first, second] = [await load(order.first, order.seed), await load(order.second, -order.seed)]
  const referee = await Engine.load(currentWeights(), 1)
  process.send!(await match(order.size, order.games, first, second, referee))
  process.disconnect()
})
