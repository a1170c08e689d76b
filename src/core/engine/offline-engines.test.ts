import { expect, it, test } from 'vitest'
import { digestOf } from '../digest.ts'
import { testBackend } from '../net/test-backend.ts'
import type { ConnectivityKind } from '../platform/connectivity.ts'
import { memoryFiles } from '../platform/files.ts'
import { EngineLock } from './engine-lock.ts'
import { KatagoUnavailableException } from './exceptions.ts'
import { OfflineEngines, waitsForWifi } from './offline-engines.ts'
import { InstalledModels } from './practice/installed-models.ts'
import { PracticeModelStore } from './practice/model-store.ts'
import { ReleaseCatalogue } from './practice/release-catalogue.ts'
import { EngineTable } from './table.ts'
import { type StandInEngine, StandInWorker, standInEngine } from './test-engine.ts'
import { WeightsCatalogue } from './weights/catalogue.ts'
import { OfflineWeightException } from './weights/failure.ts'
import { WeightsFiles } from './weights/weights-files.ts'

const folder = 'support/katago/models'
const saved = { id: 'offline-beginner', file: 'old.gz', elo: 1, visits: 8 }
const offered = (level: string, elo: number, visits: number, file: string) => ({
  ...{ level, elo, visits, file, bytes: file.length, sha256: digestOf(file), url: `https://x/${file}` },
})

interface Device extends StandInEngine {
  /** What lies on it; a file holds its own name when it is whole. */
  readonly files: Readonly<Record<string, string>>
  readonly isFull?: boolean
  readonly network?: ConnectivityKind
}

/** A device for which the backend offers one file to beginners and another to everybody else. */
function device({ files: present, isFull, network = 'wifi', ...behaviour }: Device) {
  const files = memoryFiles(
    Object.fromEntries(Object.entries(present).map(([name, text]) => [`${folder}/${name}`, text])),
  )
  const grades = [offered('beginner', 10, 9, 'new.gz'), offered('advanced', 20, 64, 'best.gz')]
  const { api, preferences } = testBackend(() => ({ data: { offlineWeights: { version: '1', grades } } }))
  const fetched: string[] = []
  const receive = async (path: string, { file }: { file: string }) => {
    if (isFull) throw new OfflineWeightException('storage', 'No space left')
    fetched.push(file)
    await files.write(path, file)
  }
  const lock = new EngineLock()
  const connectivity = { read: async () => network, listen: () => () => {} }
  const weights = new WeightsFiles(files, receive, preferences, connectivity)
  const catalogue = new WeightsCatalogue(api, preferences)
  const { library } = standInEngine(behaviour)
  const models = new PracticeModelStore(files, receive, connectivity)
  const installed = new InstalledModels(new ReleaseCatalogue(preferences), models)
  const engines = new OfflineEngines(lock, files, () => new StandInWorker(library), weights, catalogue, installed)
  return { engines, fetched, lock, catalogue, names: async () => (await files.list(folder)).toSorted() }
}

const wish = { signal: new AbortController().signal, giveWay: () => {} }

test.each<[string, Device, number, readonly string[]]>([
  ['goes on with the engine that it began with', { files: { 'old.gz': 'old.gz', 'new.gz': 'new.gz' } }, 8, []],
  ["takes today's when that is gone", { files: { 'new.gz': 'new.gz' } }, 9, []],
  [
    "takes today's when that can't be read",
    { files: { 'old.gz': 'old.gz', 'new.gz': 'new.gz' }, refuses: 'old.gz' },
    9,
    [],
  ],
  ["fetches today's when there is none", { files: {} }, 9, ['new.gz']],
  ['fetches damaged weights again', { files: { 'new.gz': 'damage' }, refuses: 'damage' }, 9, ['new.gz']],
  ['plays with what is there when the device is full', { files: { 'best.gz': 'best.gz' }, isFull: true }, 9, []],
])('a game against a coach %s', async (_, given, visits, fetches) => {
  const { engines, fetched, catalogue, lock } = device(given)
  await catalogue.latest()
  const seat = await engines.findGrade('beginner', saved, wish)
  expect([seat.visits, fetched]).toEqual([visits, fetches])
  await seat.release()
  ;(await lock.acquire()).release()
})

it('says when only Wi-Fi is missing', async () => {
  const { engines } = device({ files: {}, network: 'mobile' })
  expect(await engines.findGrade('beginner', saved, wish).catch(waitsForWifi)).toBe(true)
  expect(await device({ files: {}, isFull: true }).engines.findStrongest(wish).catch(waitsForWifi)).toBe(false)
})

it('takes the strongest engine that works, and removes what is damaged', async () => {
  const { engines, names, catalogue, fetched } = device({
    files: { 'new.gz': 'new.gz', 'best.gz': 'damage' },
    refuses: 'damage',
  })
  await catalogue.latest()
  const seat = await engines.openStrongest(wish)
  expect([seat?.visits, await names(), fetched]).toEqual([9, ['new.gz'], []])
  await seat?.release()
})

it('keeps weights that are right, whatever the engine says of them', async () => {
  const { engines, names, catalogue } = device({
    files: { 'best.gz': 'best.gz' },
    refusal: 'out of memory',
    isFull: true,
  })
  await catalogue.latest()
  await expect(engines.findStrongest(wish)).rejects.toThrow(KatagoUnavailableException)
  expect(await names()).toEqual(['best.gz'])
})

it('lends the engine to whoever asks something, and back again', async () => {
  const { engines, catalogue } = device({ files: { 'best.gz': 'best.gz' }, searchMs: 5 })
  await catalogue.latest()
  const [game, review] = [1, 2].map(() => new EngineTable((wish) => engines.findStrongest(wish)))
  const record = { size: 9, rules: 'chinese', komi: 7.5, firstStones: [], firstPlayer: 'black', moves: [] } as const
  const ask = (table: EngineTable | undefined) => table!.ask(record, (engine) => engine.chooseMove('black', 8))
  const move = { point: { column: 3, row: 3 }, resign: false }
  expect(await ask(game)).toEqual(move)
  // Neither has left the table.
  expect(await ask(review)).toEqual(move)
  expect(await Promise.all([ask(review), ask(game), ask(review)])).toEqual([move, move, move])
  await Promise.all([game!.close(), review!.close()])
})
