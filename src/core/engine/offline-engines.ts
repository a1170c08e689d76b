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
import type { EngineWish, FindEngine } from './table.ts'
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
  async openStrongest(wish: EngineWish): Promise<EngineSeat | undefined> {
    const weights = await this.listStrongest()
    return (await this.openFirst(weights, wish)) ?? (await this.openPracticeModel(weights[0]!.visits, wish))
  }

  private async openPracticeModel(visits: number, wish: EngineWish): Promise<EngineSeat | undefined> {
    const model = await this.practice.firstVerifiedPracticeModel()
    if (!model) return undefined
    try {
      const seat = await this.open(model.path, visits, wish)
      return { ...seat, release: () => seat.release().finally(model.giveFree) }
    } catch (error) {
      model.giveFree()
      if (error instanceof KatagoEngineException) return undefined
      throw error
    }
  }

  /** The strongest engine that can be had; weights are fetched when there are none. */
  async findStrongest(wish: EngineWish): Promise<EngineSeat> {
    return (await this.openStrongest(wish)) ?? this.fetchAndOpen(strongestManifestEntry, wish)
  }

  /**
   * An engine as strong as it was when a game began. Today's weights of that level stand in for lost ones, and whatever
   * is on the device where those can't be had.
   */
  async findGrade(level: OfflineAiLevel, grade: OfflineAiGrade, wish: EngineWish): Promise<EngineSeat> {
    const today = gradeOfLevel(await this.catalogue.loadOfflineAiGradeTable(), level)
    const seat = await this.openFirst([grade, today], wish)
    if (seat) return seat
    try {
      return await this.fetchAndOpen(({ grades }) => grades.find((entry) => entry.level === level), wish)
    } catch (error) {
      if (!(error instanceof KatagoUnavailableException)) throw error
      const others = (await this.listStrongest()).filter(({ file }) => file !== grade.file && file !== today.file)
      const other = await this.openFirst(
        others.map(({ file }) => ({ file, visits: today.visits })),
        wish,
      )
      if (other) return other
      throw error
    }
  }

  private async listStrongest(): Promise<Weights[]> {
    return Object.values(await this.catalogue.loadOfflineAiGradeTable()).sort((a, b) => b.elo - a.elo)
  }

  private async fetchAndOpen(
    choose: (manifest: OfflineWeightsManifest) => OfflineWeightsEntry | undefined,
    wish: EngineWish,
  ): Promise<EngineSeat> {
    const manifest = await this.catalogue.latest()
    const entry = manifest && choose(manifest)
    // What is there already has been tried.
    if (!entry || (await this.weights.offlineWeightState(entry)) === 'ready') throw unavailable()
    try {
      await this.weights.downloadOfflineWeights(entry, { signal: wish.signal })
    } catch (error) {
      throw error instanceof OfflineWeightException ? unavailable(error) : error
    }
    const seat = await this.openFirst([entry], wish)
    if (!seat) throw unavailable()
    return seat
  }

  /** An engine on the first of these weights that are there and that it can read. */
  private async openFirst(wanted: readonly Weights[], wish: EngineWish): Promise<EngineSeat | undefined> {
    const files = wanted.map(({ file }) => file)
    for (const { file, visits } of wanted.filter((_, index) => files.indexOf(files[index]!) === index)) {
      const path = await this.weights.existingWeightsPath(file)
      if (!path) continue
      try {
        return await this.open(path, visits, wish)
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
  private async open(path: string, visits: number, wish: EngineWish): Promise<EngineSeat> {
    const { signal, giveWay } = wish
    const turn = await this.lock.acquire(signal, giveWay)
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

const unavailable = (cause?: OfflineWeightException) =>
  new KatagoUnavailableException('没有可用的离线引擎或权重', { cause })

/** Whether an engine is missing only because its weights wait for Wi-Fi. */
export const waitsForWifi = (failure: unknown): boolean =>
  failure instanceof KatagoUnavailableException &&
  failure.cause instanceof OfflineWeightException &&
  failure.cause.kind === 'wifiRequired'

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
  (get) => (wish) => get(offlineEnginesProvider).findStrongest(wish),
)
