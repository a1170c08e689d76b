import { provider } from '../container.ts'
import { type Files, filesProvider } from '../platform/files.ts'
import type { EngineClient } from './engine-client.ts'
import { type EngineLock, engineLockProvider } from './engine-lock.ts'
import {
  KatagoEngineException,
  KatagoUnavailableException,
  OfflineAiEngineLeaseCancelledException,
} from './exceptions.ts'
import { engineWorkerProvider, type StartWorker, spawnEngine } from './spawn-engine.ts'
import type { FindEngine } from './table.ts'
import { type WeightsCatalogue, weightsCatalogueProvider } from './weights/catalogue.ts'
import { defaultOfflineAiGrades, type OfflineAiGrade, type OfflineAiGradeTable } from './weights/grades.ts'
import { type WeightsFiles, weightsFilesProvider } from './weights/weights-files.ts'

/** An open engine. Nobody else on the device gets one until it is released. */
export interface OfflineEngineLease {
  readonly engine: EngineClient
  /** How long it thinks of a move, as its maker advises. */
  readonly visits: number
  release(): Promise<void>
}

/** Opens engines on the weights that lie on the device. */
export class OfflineEngines {
  constructor(
    private readonly lock: EngineLock,
    private readonly files: Files,
    private readonly startWorker: StartWorker,
    readonly weights: WeightsFiles,
    private readonly catalogue: WeightsCatalogue,
  ) {}

  /** What there is to play with today. */
  currentGrades(): Promise<OfflineAiGradeTable> {
    return this.catalogue.loadOfflineAiGradeTable().catch(() => defaultOfflineAiGrades)
  }

  /** The strongest engine whose weights are there and work; nothing when there is none. */
  async openBestOfflineEngine(signal?: AbortSignal): Promise<OfflineEngineLease | undefined> {
    for (const { file, visits } of strongestFirst(Object.values(await this.currentGrades()))) {
      const path = await this.weights.existingWeightsPath(file)
      if (!path) continue
      try {
        return await this.openOfflineEngine(path, visits, signal)
      } catch (error) {
        if (error instanceof KatagoUnavailableException) return undefined
        if (!(error instanceof KatagoEngineException)) throw error
      }
    }
    return undefined
  }

  /** Waits for its turn, then starts an engine. The lock is free again after every failure. */
  async openOfflineEngine(path: string, visits: number, signal?: AbortSignal): Promise<OfflineEngineLease> {
    const turn = await this.lock.acquire(signal)
    try {
      const weights = await this.files.open(path)
      if (!weights) throw new KatagoEngineException(`权重尚未下载: ${path}`)
      const engine = await spawnEngine(this.startWorker, weights, signal)
      return { engine, visits, release: () => engine.dispose().finally(turn.release) }
    } catch (error) {
      turn.release()
      throw signal?.aborted ? new OfflineAiEngineLeaseCancelledException() : error
    }
  }
}

/** One grade for each file. */
function strongestFirst(grades: readonly OfflineAiGrade[]): OfflineAiGrade[] {
  const sorted = [...grades].sort((a, b) => b.elo - a.elo)
  return sorted.filter(({ file }, index) => sorted.findIndex((grade) => grade.file === file) === index)
}

/** Releases the engine after the work, whatever becomes of it. An aborted signal ends the search that is running. */
export async function withEngine<T>(
  { engine, release }: OfflineEngineLease,
  signal: AbortSignal | undefined,
  work: (engine: EngineClient) => Promise<T>,
): Promise<T> {
  const interrupt = () => engine.interrupt()
  signal?.addEventListener('abort', interrupt)
  try {
    return await work(engine)
  } finally {
    signal?.removeEventListener('abort', interrupt)
    await release()
  }
}

export const offlineEnginesProvider = provider(
  (get) =>
    new OfflineEngines(
      get(engineLockProvider),
      get(filesProvider),
      get(engineWorkerProvider),
      get(weightsFilesProvider),
      get(weightsCatalogueProvider),
    ),
)

/** The strongest engine there is: for training, reviews, and whoever wants to know. */
export const strongestEngineProvider = provider<FindEngine>((get) => async (signal) => {
  const lease = await get(offlineEnginesProvider).openBestOfflineEngine(signal)
  if (!lease) throw new KatagoUnavailableException('没有可用的离线引擎或权重')
  return lease
})
