import type { Figures } from '../../../../tools/figure.ts'
import { realGames } from '../../go/fixtures/records.ts'
import { readSgf } from '../../go/sgf-reader.ts'
import { ownEngineTable } from '../own-engine.ts'
import { estimatePositionOwnership } from './position-estimate.ts'

const record = readSgf(realGames.get('game-001.sgf')!)

export const figures: Figures = {
  'engine.estimate': async () => {
    const table = ownEngineTable()
    const state = { ...record, moves: record.moves.slice(0, 150), positionHash: '', revision: '' }
    await estimatePositionOwnership(table, state)
    const start = performance.now()
    await estimatePositionOwnership(table, state)
    const value = performance.now() - start
    await table.close()
    return { value, unit: 'ms' }
  },
}
