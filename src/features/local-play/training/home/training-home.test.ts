import { expect, test, vi } from 'vitest'
import { OfflineWeightException } from '#core/engine/weights/failure.ts'
import type { OfflineWeightsEntry } from '#core/engine/weights/manifest.ts'
import type { TrainingModelStatus, TrainingModels } from '#core/engine/weights/training-model.ts'
import type { WeightsFiles } from '#core/engine/weights/weights-files.ts'
import { memoryFiles } from '#core/platform/files.ts'
import { usualTraining } from '../data/config.ts'
import { TrainingStore } from '../data/training-store.ts'
import { TrainingHome } from './training-home.ts'

const entry = { file: 'engine.gz', bytes: 5_000_000 } as OfflineWeightsEntry

async function opened({ status = 'ready' as TrainingModelStatus, download = async () => {}, model = entry } = {}) {
  const disk = memoryFiles()
  const store = new TrainingStore('anna', disk)
  const models = { strongestOfflineEntry: async () => model, trainingModelStatus: async () => status }
  const weights = { downloadOfflineWeights: download }
  const home = new TrainingHome(store, models as unknown as TrainingModels, weights as unknown as WeightsFiles)
  home.start()
  await expect.poll(() => home.isLoading).toBe(false)
  return { home, store, disk }
}

test('the komi follows the rules, and a game is set up as the last one', async () => {
  const { home, store } = await opened()
  home.chooseRules('japanese')
  home.choose({ boardSize: 13 })
  expect(await home.begin()).toEqual({ config: { ...usualTraining, boardSize: 13, rules: 'japanese', komi: 6.5 } })
  expect((await store.readPreferences()).config.komi).toBe(6.5)
})

test('what the player chose during a game is not forgotten with the next one', async () => {
  const { home, store } = await opened()
  await store.writePreferences({ ...home.preferences, directPlay: { 9: true } })
  await home.reload()
  await home.begin()
  expect((await store.readPreferences()).directPlay).toEqual({ 9: true })
})

test('a new game takes the place of the one that waited', async () => {
  const { home, store } = await opened()
  const moves = [{ color: 'black' as const, point: { column: 4, row: 4 } }]
  const game = { config: usualTraining, human: 'black' as const, moves, practice: false, copiedMoves: 0 }
  await store.writeCurrentGame({ ...game, savedAt: new Date() })
  await home.reload()
  expect(home.saved?.moves).toHaveLength(1)
  await home.begin()
  expect(await store.readSavedGameFile()).toBeUndefined()
})

test.each([
  [300_000, 1],
  [5_000_000, 0],
])('a model of %i bytes is fetched without asking %i times', async (bytes, times) => {
  const download = vi.fn(async () => {})
  const { home } = await opened({ status: 'needsDownload', download, model: { ...entry, bytes } })
  await expect.poll(() => home.downloading.isRunning).toBe(false)
  expect(download).toHaveBeenCalledTimes(times)
})

test('in place of a model that is not on the device, the newest is fetched', async () => {
  const download = vi.fn(async () => {})
  const newest = { ...entry, file: 'newer.gz', bytes: 300_000 }
  const models = {
    strongestOfflineEntry: async (fresh = true) => (fresh ? newest : entry),
    trainingModelStatus: async () => 'needsDownload',
  }
  const home = new TrainingHome(
    new TrainingStore('anna', memoryFiles()),
    models as unknown as TrainingModels,
    { downloadOfflineWeights: download } as unknown as WeightsFiles,
  )
  home.start()
  await expect.poll(() => download).toHaveBeenCalledWith(newest, expect.anything())
})

test('a download that failed can be tried again', async () => {
  const failures: unknown[] = [
    new Error('Something strange'),
    new OfflineWeightException('storage', 'The disk is full'),
  ]
  const { home } = await opened({
    status: 'needsDownload',
    download: async () => {
      if (failures.length) throw failures.shift()
    },
  })
  await home.download()
  expect([home.downloadFailure, home.downloading.isRunning]).toEqual(['somethingWentWrongTryAgainLater', false])
  await home.download()
  expect(home.downloadFailure).toBe('couldNotWriteTheFileCheck')
  await home.download()
  expect(home.downloadFailure).toBeUndefined()
})

test('a disk that gives nothing keeps nobody waiting', async () => {
  vi.spyOn(console, 'debug').mockImplementation(() => {})
  const disk = memoryFiles()
  vi.spyOn(disk, 'readText').mockRejectedValue(new Error('The disk is busy'))
  const models = { strongestOfflineEntry: async () => entry, trainingModelStatus: async () => 'ready' }
  const home = new TrainingHome(
    new TrainingStore('anna', disk),
    models as unknown as TrainingModels,
    {} as unknown as WeightsFiles,
  )
  home.start()
  await expect.poll(() => home.isLoading).toBe(false)
  expect(home.canPlay).toBe(true)
})
