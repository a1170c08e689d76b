import { provider } from '../container.ts'
import { type Files, filesProvider } from '../platform/files.ts'
import { type EngineLock, engineLockProvider } from './engine-lock.ts'
import {
  KatagoEngineException,
  KatagoUnavailableException,
  OfflineAiEngineLeaseCancelledException,
} from './exceptions.ts'
import { type InstalledModels, installedModelsProvider } from './practice/installed-models.ts'
import type { EngineSeat } from './seated-engine.ts'
import { engineWorkerProvider, type StartWorker, spawnEngine } from './spawn-engine.ts'
import type { FindEngine } from './table.ts'
import { type WeightsCatalogue, weightsCatalogueProvider } from './weights/catalogue.ts'
import { OfflineWeightException } from './weights/failure.ts'
import { gradeOfLevel, type OfflineAiGrade, type OfflineAiLevel } from './weights/grades.ts'
import { type OfflineWeightsEntry, type OfflineWeightsManifest, strongestManifestEntry } from './weights/manifest.ts'
import { type WeightsFiles, weightsFilesProvider } from './weights/weights-files.ts'

type Weights = Pick<OfflineAiGrade, 'file' | 'visits'>

/** Opens engines on the weights that lie on the device. Nobody else gets one until it is released. */
export class OfflineEngines {
  constructor(
    private readonly lock: EngineLock,
    private readonly files: Files,
    private readonly startWorker: StartWorker,
    readonly weights: WeightsFiles,
    private readonly catalogue: WeightsCatalogue,
    private readonly practice: InstalledModels,
  ) {}

  /** The strongest engine whose weights are there and work, else one on a practice model; nothing when there is none. */
  async openStrongest(signal: AbortSignal): Promise<EngineSeat | undefined> {
    const weights = await this.listStrongest()
    return (await this.openFirst(weights, signal)) ?? (await this.openPracticeModel(weights[0]!.visits, signal))
  }

  private async openPracticeModel(visits: number, signal: AbortSignal): Promise<EngineSeat | undefined> {
    const model = await this.practice.firstVerifiedPracticeModel()
    if (!model) return undefined
    try {
      const seat = await this.open(model.path, visits, signal)
      return { ...seat, release: () => seat.release().finally(model.giveFree) }
    } catch (error) {
      model.giveFree()
      if (error instanceof KatagoEngineException) return undefined
      throw error
    }
  }

  /** The strongest engine that can be had; weights are fetched when there are none. */
  async findStrongest(signal: AbortSignal): Promise<EngineSeat> {
    return (
      (await this.openStrongest(signal)) ??
      (await this.fetchAndOpen(strongestManifestEntry, signal)) ??
      throwUnavailable()
    )
  }

  /**
   * An engine as strong as it was when a game began. Today's weights of that level stand in for lost ones, and whatever
   * is on the device where those can't be had.
   */
  async findGrade(level: OfflineAiLevel, grade: OfflineAiGrade, signal: AbortSignal): Promise<EngineSeat> {
    const today = gradeOfLevel(await this.catalogue.loadOfflineAiGradeTable(), level)
    const others = (await this.listStrongest()).filter(({ file }) => file !== grade.file && file !== today.file)
    return (
      (await this.openFirst([grade, today], signal)) ??
      (await this.fetchAndOpen(({ grades }) => grades.find((entry) => entry.level === level), signal)) ??
      (await this.openFirst(
        others.map(({ file }) => ({ file, visits: today.visits })),
        signal,
      )) ??
      throwUnavailable()
    )
  }

  private async listStrongest(): Promise<Weights[]> {
    return Object.values(await this.catalogue.loadOfflineAiGradeTable()).sort((a, b) => b.elo - a.elo)
  }

  private async fetchAndOpen(
    choose: (manifest: OfflineWeightsManifest) => OfflineWeightsEntry | undefined,
    signal: AbortSignal,
  ): Promise<EngineSeat | undefined> {
    const manifest = await this.catalogue.latest()
    const entry = manifest && choose(manifest)
    // What is there already has been tried.
    if (!entry || (await this.weights.offlineWeightState(entry)) === 'ready') return undefined
    try {
      await this.weights.downloadOfflineWeights(entry, { signal })
    } catch (error) {
      if (error instanceof OfflineWeightException) return undefined
      throw error
    }
    return this.openFirst([entry], signal)
  }

  /** An engine on the first of these weights that are there and that it can read. */
  private async openFirst(wanted: readonly Weights[], signal: AbortSignal): Promise<EngineSeat | undefined> {
    const files = wanted.map(({ file }) => file)
    for (const { file, visits } of wanted.filter((_, index) => files.indexOf(files[index]!) === index)) {
      const path = await this.weights.existingWeightsPath(file)
      if (!path) continue
      try {
        return await this.open(path, visits, signal)
      } catch (error) {
        if (!(error instanceof KatagoEngineException)) throw error
        // What is damaged would be refused for ever.
        const manifest = await this.catalogue.loadStoredOfflineWeightsManifest()
        const entry = manifest?.grades.find((grade) => grade.file === file)
        if (entry) await this.weights.removeIfDamaged(entry)
      }
    }
    return undefined
  }

  /** Waits for its turn, then starts an engine. The lock is free again after every failure. */
  private async open(path: string, visits: number, signal: AbortSignal): Promise<EngineSeat> {
    const turn = await this.lock.acquire(signal)
    try {
      const weights = await this.files.open(path)
      if (!weights) throw new KatagoEngineException(`权重尚未下载: ${path}`)
      const engine = await spawnEngine(this.startWorker, weights, signal)
      return { engine, visits, release: () => engine.dispose().finally(turn.release) }
    } catch (error) {
      turn.release()
      throw signal.aborted ? new OfflineAiEngineLeaseCancelledException() : error
    }
  }
}

function throwUnavailable(): never {
  throw new KatagoUnavailableException('没有可用的离线引擎或权重')
}

export const offlineEnginesProvider = provider(
  (get) =>
    new OfflineEngines(
      get(engineLockProvider),
      get(filesProvider),
      get(engineWorkerProvider),
      get(weightsFilesProvider),
      get(weightsCatalogueProvider),
      get(installedModelsProvider),
    ),
)

/** The strongest engine there is: for training, reviews, and whoever wants to know. */
export const strongestEngineProvider = provider<FindEngine>(
  (get) => (signal) => get(offlineEnginesProvider).findStrongest(signal),
)
