import { observable, runInAction } from 'mobx'
import { afterEach, beforeEach, describe, expect, it, test, vi } from 'vitest'
import { Events } from '../../events.ts'
import type { Move, StoneColor } from '../../go/stone.ts'
import { type ApiRequest, ApiRequestError } from '../../net/failure.ts'
import { memoryFiles } from '../../platform/files.ts'
import type { LifecycleState } from '../../platform/lifecycle.ts'
import { EngineLock } from '../engine-lock.ts'
import { OfflineEngines } from '../offline-engines.ts'
import { ownEngineTable } from '../own-engine.ts'
import type { InstalledModels } from '../practice/installed-models.ts'
import type { EngineTable } from '../table.ts'
import { type StandInEngine, StandInWorker, standInEngine } from '../test-engine.ts'
import type { WeightsCatalogue } from '../weights/catalogue.ts'
import { OfflineWeightException } from '../weights/failure.ts'
import { defaultOfflineAiGrades } from '../weights/grades.ts'
import type { OfflineWeightsEntry, OfflineWeightsManifest } from '../weights/manifest.ts'
import type { ReceiveOptions } from '../weights/receive-file.ts'
import type { WeightsFiles } from '../weights/weights-files.ts'
import { PositionEstimateController } from './controller.ts'
import { PositionEstimator } from './estimator.ts'
import { type AuthoritativeGameState, positionReached } from './game-state.ts'
import { estimatePositionOwnership } from './position-estimate.ts'

const game: AuthoritativeGameState = {
  positionHash: 'h3',
  revision: 'r',
  size: 9,
  rules: 'chinese',
  komi: 7.5,
  firstStones: [{ column: 6, row: 2, color: 'black' }],
  firstPlayer: 'white',
  moves: [{ color: 'white', point: { column: 4, row: 4 } }, { color: 'black' }, { color: 'white' }],
}
const later: AuthoritativeGameState = {
  ...game,
  positionHash: 'h4',
  moves: [...game.moves, { color: 'black' }],
}

interface Device extends StandInEngine {
  readonly hasWeights?: boolean
  readonly isOffline?: boolean
  readonly manifest?: OfflineWeightsManifest
  readonly download?: (options: ReceiveOptions) => Promise<void>
}

const grade = { file: 'a.gz', elo: 1 } as OfflineWeightsEntry

type Screen = ReturnType<typeof open>

/** A screen that shows the estimate of a game, on a device with a stand-in for an engine. */
function open(
  { hasWeights = true, isOffline = false, manifest, download, ...behaviour }: Device = {},
  current = () => game,
) {
  const { library, calls } = standInEngine(behaviour)
  const workers: StandInWorker[] = []
  const startWorker = () => {
    workers.push(new StandInWorker(library))
    return workers.at(-1)!
  }
  let isReady = hasWeights
  const weights = {
    existingWeightsPath: async (file: string) => (isReady ? file : undefined),
    isWifiOnly: async () => true,
    offlineWeightState: async () => (isReady ? 'ready' : 'missing'),
    async downloadOfflineWeights(_: OfflineWeightsEntry, options: ReceiveOptions) {
      await download?.(options)
      isReady = true
    },
  } as unknown as WeightsFiles
  const catalogue = {
    latest: async () => manifest,
    loadStoredOfflineWeightsManifest: async () => manifest,
    loadOfflineAiGradeTable: async () => defaultOfflineAiGrades,
  } as unknown as WeightsCatalogue
  const files = memoryFiles({ 'ELO7741.txt.gz': 'strong', 'ELO1056.txt.gz': 'weak' })
  const lock = new EngineLock()
  const installed = { firstVerifiedPracticeModel: async () => undefined } as unknown as InstalledModels
  const engines = new OfflineEngines(lock, files, startWorker, weights, catalogue, installed)
  const estimator = new PositionEstimator(engines, catalogue, async () => {
    if (isOffline) throw new ApiRequestError('connectionError', '', {} as ApiRequest)
    return false
  })
  const states = new Events<LifecycleState>()
  const lifecycle = { state: 'resumed' as const, listen: states.listen.bind(states) }
  const controller = new PositionEstimateController(estimator, lifecycle, game, current)
  /** Whether somebody else gets the engine within so many seconds. */
  const isFree = async (seconds: number) => {
    let isMine = false
    void lock.acquire().then(() => {
      isMine = true
    })
    await vi.advanceTimersByTimeAsync(seconds * 1000)
    return isMine
  }
  return { controller, calls, workers, lock, isFree, leaveApp: () => states.emit('paused') }
}

beforeEach(() => {
  vi.useFakeTimers()
  vi.spyOn(console, 'debug').mockImplementation(() => {})
})
afterEach(() => void vi.useRealTimers())

describe('an estimate', () => {
  it('shows the engine the game without its last passes', async () => {
    const { controller, calls, isFree } = open({ ownership: (size) => Array(size * size).fill(-1) })
    controller.start()
    await vi.advanceTimersByTimeAsync(10)
    expect(controller.load).toBe('ready')
    expect(controller.result).toMatchObject({
      deadStones: [{ column: 6, row: 2, color: 'black' }],
      blackScore: 0,
      whiteScore: 88.5,
      blackWinRate: 0.625,
      lead: 2.5,
    })
    expect(calls.slice(0, 4)).toEqual([
      ['reset', 9, 7.5, 'chinese'],
      ['play', 1, 6, 2],
      ['play', 2, 4, 4],
      ['ownership', 1, 80, 8, 81],
    ])
    expect(await isFree(0)).toBe(true)
  })

  it.each<[string, Device, (screen: Screen) => void, string, number]>([
    ['searches too long', { searchMs: 60_000 }, () => {}, 'timedOut', 14],
    ['starts too late', { startMs: 60_000 }, () => {}, 'timedOut', 30],
    ['is refused', { refusal: 'damaged' }, () => {}, 'unavailable', 1],
    ['makes no sense', { ownership: (size) => Array(size * size).fill(7) }, () => {}, 'failed', 1],
    ['cannot replay the game', { lastError: 'occupied' }, () => {}, 'failed', 1],
    ['crashes', { searchMs: 5000 }, ({ workers }) => workers[0]!.crash('out of memory'), 'failed', 1],
    [
      'hangs',
      { searchMs: 5000 },
      ({ workers }) => {
        workers[0]!.isSilent = true
      },
      'failed',
      8,
    ],
    ['is left by the app', { searchMs: 5000 }, ({ leaveApp }) => leaveApp(), 'cancelled', 1],
    ['is cancelled', { searchMs: 5000 }, ({ controller }) => controller.cancel(), 'cancelled', 1],
    ['is cancelled while it starts', { startMs: 9000 }, ({ controller }) => controller.cancel(), 'cancelled', 1],
  ])('that %s ends, with the engine free for others', async (_, device, happen, load, seconds) => {
    const shown = open(device)
    shown.controller.start()
    await vi.advanceTimersByTimeAsync(10)
    happen(shown)
    await vi.advanceTimersByTimeAsync(seconds * 1000)
    expect(shown.controller.load).toBe(load)
    expect(await shown.isFree(2)).toBe(true)
  })

  it('gives up its place when somebody else keeps the engine', async () => {
    const { controller, lock, isFree } = open()
    const other = await lock.acquire()
    controller.start()
    await vi.advanceTimersByTimeAsync(30_000)
    expect(controller.load).toBe('timedOut')
    other.release()
    expect(await isFree(0)).toBe(true)
  })

  it('of the last request is the one that shows', async () => {
    const { controller, calls } = open({ searchMs: 100 })
    controller.start()
    await vi.advanceTimersByTimeAsync(10)
    void controller.retry()
    await vi.advanceTimersByTimeAsync(50)
    expect(controller.load).toBe('running')
    await vi.advanceTimersByTimeAsync(100)
    expect(controller.load).toBe('ready')
    expect(calls.filter(([name]) => name === 'ownership')).toHaveLength(2)
    controller.cancel()
    expect(controller.load).toBe('ready')
  })
})

it('follows a game that goes on', async () => {
  const reached = observable.box<AuthoritativeGameState | undefined>(game, { deep: false })
  const { controller, isFree } = open({ searchMs: 1000 }, () => {
    const state = reached.get()
    if (!state) throw new Error('Position estimate is not available')
    return state
  })
  const reach = (state: AuthoritativeGameState | undefined) => runInAction(() => reached.set(state))
  controller.start()
  await vi.advanceTimersByTimeAsync(2000)
  reach({ ...game })
  expect([controller.load, controller.isStale]).toEqual(['ready', false])
  reach(later)
  expect([controller.load, controller.isStale]).toEqual(['ready', true])

  void controller.refresh()
  expect([controller.load, controller.isStale, controller.request]).toEqual(['running', false, later])
  reach(undefined)
  expect([controller.load, controller.isStale]).toEqual(['running', true])
  await controller.refresh()
  expect([controller.load, controller.hasNoPosition, controller.request]).toEqual(['running', true, later])
  reach(game)
  expect(controller.load).toBe('stale')
  expect(await isFree(1)).toBe(true)
})

describe('without weights', () => {
  const manifest = { version: '1', grades: [grade, { ...grade, elo: 9 }] }
  it('fetches them and estimates', async () => {
    const { controller } = open({
      hasWeights: false,
      manifest,
      async download({ onProgress }) {
        await new Promise((resolve) => setTimeout(resolve, 1000))
        onProgress?.(0.456)
        await new Promise((resolve) => setTimeout(resolve, 1000))
      },
    })
    controller.start()
    await vi.advanceTimersByTimeAsync(500)
    expect(controller.preparation).toEqual({ isPreparing: true, progress: 0 })
    await vi.advanceTimersByTimeAsync(1000)
    expect(controller.preparation.progress).toBe(0.456)
    await vi.advanceTimersByTimeAsync(1000)
    expect([controller.load, controller.preparation]).toEqual(['ready', { isPreparing: false }])
  })

  it.each(['wifiRequired', 'network', 'corrupted', 'storage', 'manifestUnavailable'] as const)(
    'says why there are none: %s',
    async (failure) => {
      const { controller } = open({
        hasWeights: false,
        manifest: failure === 'manifestUnavailable' ? undefined : manifest,
        async download() {
          if (failure !== 'manifestUnavailable') throw new OfflineWeightException(failure, '')
        },
      })
      controller.start()
      await vi.advanceTimersByTimeAsync(10)
      expect([controller.load, controller.preparation]).toEqual(['unavailable', { isPreparing: false, failure }])
    },
  )

  it('tells of a missing network when nobody could be asked for any', async () => {
    const { controller } = open({ hasWeights: false, isOffline: true })
    controller.start()
    await vi.advanceTimersByTimeAsync(10)
    expect(controller.preparation).toEqual({ isPreparing: false, failure: 'network' })
  })

  it('cancelling ends the download too', async () => {
    let download: AbortSignal | undefined
    const { controller } = open({
      hasWeights: false,
      manifest,
      download: ({ signal }) => {
        download = signal
        return new Promise(() => {})
      },
    })
    controller.start()
    await vi.advanceTimersByTimeAsync(10)
    controller.cancel()
    expect([controller.load, controller.preparation.isPreparing, download?.aborted]).toEqual(['cancelled', false, true])
  })
})

it('does not wait for ever until the engine has seen the game', async () => {
  const table = { ask: () => new Promise(() => {}) } as unknown as EngineTable
  const estimate = expect(estimatePositionOwnership(table, game)).rejects.toThrow('Position estimate replay timed out')
  await vi.advanceTimersByTimeAsync(8020)
  await estimate
})

it('estimates no game that the rules refuse', () => {
  expect(positionReached(game).toPlay).toBe('black')
  const firstStones = [{ column: 4, row: 4, color: 'black' }] as const
  expect(() => positionReached({ ...game, firstStones })).toThrow('Move history cannot be replayed')
})

test('our own engine tells dead stones from living ones', async () => {
  vi.useRealTimers()
  const column = (at: number, rows: readonly number[], color: StoneColor) =>
    rows.map((row): Move => ({ column: at, row, color }))
  const lost = [...column(1, [4], 'white'), ...column(7, [4, 5], 'black')]
  const firstStones = [
    ...column(3, [0, 1, 2, 3, 4, 5, 6, 7, 8], 'black'),
    ...column(1, [2, 6], 'black'),
    ...column(4, [0, 1, 2, 3, 4, 5, 6, 7, 8], 'white'),
    ...column(6, [2, 4, 7], 'white'),
    ...lost,
  ]
  const table = ownEngineTable()
  const estimate = await estimatePositionOwnership(table, { ...game, firstStones, firstPlayer: 'black', moves: [] })
  await table.close()
  expect(estimate).toMatchObject({ deadStones: lost, blackScore: 36, whiteScore: 45 + 7.5 })
  expect(estimate.lead).toBeLessThan(0)
})
