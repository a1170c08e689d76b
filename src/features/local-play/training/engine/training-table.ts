import type { Get } from '#core/container.ts'
import { strongestEngineProvider } from '#core/engine/offline-engines.ts'
import { EngineTable } from '#core/engine/table.ts'

/** For one screen of the training: its game, its review, or its mistakes. */
export const newTrainingTable = (get: Get) => new EngineTable(get(strongestEngineProvider), 'Training.engine')
