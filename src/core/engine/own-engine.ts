import * as engineLibrary from '#engine/index.ts'
import { currentWeights } from '../../../tools/engine-weights/current.ts'
import { spawnEngine } from './spawn-engine.ts'
import { EngineTable } from './table.ts'
import { StandInWorker } from './test-engine.ts'

/** Our own engine in the thread of a test or a measurement. */
export const ownEngineTable = () =>
  new EngineTable(async () => {
    const engine = await spawnEngine(() => new StandInWorker(engineLibrary), new Blob([currentWeights()]))
    return { engine, visits: 64, release: () => engine.dispose() }
  })
