import * as engineLibrary from '#engine/index.ts'
import { currentWeights } from '../../../../tools/engine-weights/current.ts'
import type { Figures } from '../../../../tools/figure.ts'
import { realGames } from '../../go/fixtures/records.ts'
import { readSgf } from '../../go/sgf-reader.ts'
import { spawnEngine } from '../spawn-engine.ts'
import { StandInWorker } from '../test-engine.ts'
import { estimatePositionOwnership } from './position-estimate.ts'

const weights = new Blob([currentWeights()])
const record = readSgf(realGames.get('game-001.sgf')!)

export const figures: Figures = {
  'engine.estimate': async () => {
    const engine = await spawnEngine(() => new StandInWorker(engineLibrary), weights)
    const state = {
      gameId: '',
      sourceKind: 'recordReview',
      positionHash: '',
      revision: '',
      finished: false,
      capturedBlack: 0,
      capturedWhite: 0,
      ...record,
      boardSize: record.size,
      initialStones: record.firstStones,
      moves: record.moves.slice(0, 150),
      moveNo: 150,
      toPlay: 'black',
    } as const
    await estimatePositionOwnership(engine, state)
    const start = performance.now()
    await estimatePositionOwnership(engine, state)
    const value = performance.now() - start
    await engine.dispose()
    return { value, unit: 'ms' }
  },
}
