/** Plays one part of a match for the measurements, in a process of its own; see `matchInProcesses`. */
import { readFileSync } from 'node:fs'
import { currentWeights } from '../tools/engine-weights/current.ts'
import { Engine as EngineBefore } from './before/engine.ts'
import { readWeights as readWeightsBefore } from './before/weights.ts'
import { Engine } from './engine.ts'
import { LEVELS } from './levels.ts'
import { match, type Player, playerBefore, playerOf } from './match.ts'

/** Players are named by their rank; "before" is the engine without a network. */
export interface MatchOrder {
  readonly size: number
  readonly games: number
  readonly first: string
  readonly second: string
  /** How long they may think; 0 leaves it to their level. */
  readonly seconds: number
  readonly seed: number
}

// The machine does other things as well: only the time of this process counts.
performance.now = () => process.cpuUsage().user / 1000

async function load(name: string, { seconds, seed }: MatchOrder): Promise<Player> {
  if (name !== 'before') {
    return playerOf(await Engine.load(currentWeights(), seed), LEVELS.find(({ rank }) => rank === name)!, seconds)
  }
  const weights = await readWeightsBefore(readFileSync(new URL('./before/weights.gz', import.meta.url)))
  return playerBefore(new EngineBefore(weights, seed), seconds)
}

process.on('message', async (order: MatchOrder) => {
  const [first, second] = [await load(order.first, order), await load(order.second, { ...order, seed: -order.seed })]
  const referee = await Engine.load(currentWeights(), 1)
  process.send!(await match(order.size, order.games, first, second, referee))
  process.disconnect()
})
