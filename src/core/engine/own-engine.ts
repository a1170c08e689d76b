import * as engineLibrary from '#engine/index.ts'
import { currentWeights } from '../../../tools/engine-weights/current.ts'
import type { EngineLibrary } from './serve-engine.ts'
import { spawnEngine } from './spawn-engine.ts'
import { EngineTable } from './table.ts'
import { StandInWorker } from './test-engine.ts'

const library: EngineLibrary = {
  ...engineLibrary,
  kg_create: (weights, configuration, first, second, error) =>
    engineLibrary.kg_create(weights, configuration, first, second, error, 1),
}

/** Our own engine in the thread of a test or a measurement, without luck: it thinks the same each time. */
export const ownEngineTable = () =>
  new EngineTable(async () => {
    const engine = await spawnEngine(() => new StandInWorker(library), new Blob([currentWeights()]))
    return { engine, visits: 64, release: () => engine.dispose() }
  })
