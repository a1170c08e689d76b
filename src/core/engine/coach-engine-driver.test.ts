import { expect, it } from 'vitest'
import type { RecordMove } from '../go/game-record.ts'
import { memoryFiles } from '../platform/files.ts'
import { CoachEngineDriver, type EngineGame } from './coach-engine-driver.ts'
import { EngineLock } from './engine-lock.ts'
import { OfflineEngines } from './offline-engines.ts'
import { type StandInEngine, StandInWorker, standInEngine } from './test-engine.ts'
import type { WeightsCatalogue } from './weights/catalogue.ts'
import { defaultOfflineAiGrades, type OfflineAiGradeTable } from './weights/grades.ts'
import type { WeightsFiles } from './weights/weights-files.ts'

const game: EngineGame = { size: 9, handicap: 0, rules: 'chinese', komi: 7.5 }
const black: RecordMove = { color: 'black', point: { column: 2, row: 2 } }
const answer: RecordMove = { color: 'white', point: { column: 3, row: 3 } }
const next: RecordMove = { color: 'black', point: { column: 4, row: 4 } }

interface Device {
  readonly present?: readonly string[]
  /** What the backend offers by now. */
  readonly today?: OfflineAiGradeTable
}

function coach(behaviour: StandInEngine = {}, device: Device = {}) {
  const { present = ['ELO1056.txt.gz', 'ELO7741.txt.gz'], today = defaultOfflineAiGrades } = device
  const { library, calls } = standInEngine(behaviour)
  const workers: StandInWorker[] = []
  const start = () => {
    workers.push(new StandInWorker(library))
    return workers.at(-1)!
  }
  const weights = {
    existingWeightsPath: async (file: string) => (present.includes(file) ? file : undefined),
  } as unknown as WeightsFiles
  const lock = new EngineLock()
  const files = memoryFiles(Object.fromEntries(present.map((file) => [file, file])))
  const engines = new OfflineEngines(lock, files, start, weights, {
    loadOfflineAiGradeTable: async () => today,
  } as WeightsCatalogue)
  const names = () => calls.splice(0).map(([name]) => name)
  return { driver: new CoachEngineDriver(engines), lock, workers, names, calls }
}

it('tells the engine only what is new', async () => {
  const { driver, names, calls, workers } = coach()
  expect(await driver.engineMove('white', 'beginner', game, [black])).toEqual({ x: 3, y: 3, resign: false })
  expect(calls.at(-1)).toEqual(['genmove', 2, defaultOfflineAiGrades.beginner.visits, 0])
  expect(names()).toEqual(['reset', 'play', 'genmove'])
  await driver.engineMove('white', 'beginner', game, [black, answer, next])
  expect(names()).toEqual(['play', 'genmove'])
  // A move taken back, and another komi: the engine's board is of no use any more.
  await driver.engineMove('white', 'beginner', game, [next])
  expect(names()).toEqual(['reset', 'play', 'genmove'])
  await driver.engineMove('white', 'beginner', { ...game, komi: 0.5, handicap: 2 }, [next])
  expect(names()).toEqual(['reset', 'play', 'play', 'play', 'genmove'])
  expect(workers).toHaveLength(1)
})

it('remembers that the engine passed', async () => {
  const { driver, names } = coach({ move: [-1, -1, 0] })
  await driver.engineMove('white', 'beginner', game, [black])
  names()
  await driver.engineMove('white', 'beginner', game, [black, { color: 'white' }, next])
  expect(names()).toEqual(['play', 'genmove'])
})

it('keeps one engine, and changes it with the strength', async () => {
  const { driver, workers, lock } = coach()
  const ready = await Promise.all([driver.ensureEngine('beginner'), driver.ensureEngine('beginner')])
  expect([ready, workers.length]).toEqual([[true, true], 1])
  expect(await driver.ensureEngine('advanced')).toBe(true)
  expect([workers.length, workers[0]!.terminations]).toEqual([2, 1])
  await driver.discardEngine()
  await lock.acquire()
})

it.each([
  ['is gone', ['new.gz'], {}],
  ['is none that the engine can read', ['ELO1056.txt.gz', 'new.gz'], { refuses: 'ELO1056.txt.gz' }],
])("goes on with today's weights when the file of a saved game %s", async (_, present, behaviour) => {
  const today = { beginner: { ...defaultOfflineAiGrades.beginner, file: 'new.gz', visits: 9 } }
  const { driver, calls } = coach(behaviour, { present, today })
  expect(await driver.engineMove('white', 'beginner', game, [black])).toBeDefined()
  expect(calls.at(-1)).toEqual(['genmove', 2, 9, 0])
  expect(await driver.ensureEngine('beginner')).toBe(true)
  expect([driver.weightsMissing, driver.lastError]).toEqual([false, undefined])
})

it('says why it has no engine, and starts anew after a failure', async () => {
  const { driver, lock, workers, calls } = coach({ searchMs: 50 })
  expect(await driver.ensureEngine('intermediate')).toBe(false)
  expect([driver.weightsMissing, driver.lastError]).toEqual([true, '权重尚未下载: ELO6204.txt.gz'])
  const move = driver.engineMove('white', 'beginner', game, [black])
  await expect.poll(() => calls).toHaveLength(3)
  workers[0]!.crash('out of memory')
  expect(await move).toBeUndefined()
  expect(driver.lastError).toBe('引擎已停止: out of memory')
  ;(await lock.acquire()).release()
  expect(await driver.engineMove('white', 'beginner', game, [black])).toBeDefined()
  expect([driver.weightsMissing, driver.lastError, workers.length]).toEqual([false, undefined, 2])
  workers[1]!.crash('ended by the system')
  expect(await driver.engineMove('white', 'beginner', game, [black])).toBeDefined()
})
