import { makeAutoObservable, runInAction } from 'mobx'
import type { OfflineWeightFailure } from '#core/engine/weights/failure.ts'
import { OfflineWeightException } from '#core/engine/weights/failure.ts'
import type { OfflineWeightsEntry } from '#core/engine/weights/manifest.ts'
import type { TrainingModelStatus, TrainingModels } from '#core/engine/weights/training-model.ts'
import type { WeightsFiles } from '#core/engine/weights/weights-files.ts'
import { defaultKomiFor, type GameRule } from '#core/go/rules.ts'
import type { PlainTextId } from '#core/l10n/table.ts'
import { Task } from '#core/task.ts'
import type { TrainingConfig, TrainingSide } from '../data/config.ts'
import {
  dueMistakeItems,
  emptyMistakeCollection,
  type MistakeCollection,
  type MistakeItem,
} from '../data/mistake-book.ts'
import { type LocalPlayPrefs, usualPreferences } from '../data/preferences.ts'
import type { SavedTrainingGame } from '../data/stored-game.ts'
import { logFailure, type TrainingStore } from '../data/training-store.ts'
import type { TrainingSnapshot } from '../play/launch.ts'
import type { ReviewLaunch } from '../review/training-review.ts'

const downloadFailures: Readonly<Record<OfflineWeightFailure, PlainTextId>> = {
  wifiRequired: 'notOnWiFiTurnOff',
  network: 'downloadInterruptedProgressKeptTapAgain',
  corrupted: 'checksumFailedFileClearedPleaseDownload',
  storage: 'couldNotWriteTheFileCheck',
}

/** So many bytes come without asking: who wants to play need not know of them. */
const unasked = 1_000_000

/** Where a game against the engine is set up, and where the player comes back to. */
export class TrainingHome {
  isLoading = true
  preferences: LocalPlayPrefs = usualPreferences
  saved: SavedTrainingGame | undefined
  /** That of the last game, which may still have to be made. */
  latestReview: ReviewLaunch | undefined
  mistakes: MistakeCollection = emptyMistakeCollection
  /** What games are played with. */
  model: OfflineWeightsEntry | undefined
  modelStatus: TrainingModelStatus = 'unavailable'
  /** How much of the model has come, from 0 to 1. */
  progress = 0
  readonly downloading = new Task()

  private leaving: AbortController | undefined

  constructor(
    private readonly store: TrainingStore,
    private readonly models: TrainingModels,
    private readonly weights: WeightsFiles,
    /** What the player was led here to play. */
    private readonly side?: TrainingSide,
  ) {
    makeAutoObservable(this, {}, { autoBind: true, deep: false })
  }

  start() {
    const leaving = new AbortController()
    this.leaving = leaving
    void this.load()
    return () => {
      leaving.abort()
      this.downloading.leave()
    }
  }

  get config(): TrainingConfig {
    return this.preferences.config
  }

  get canPlay(): boolean {
    return this.modelStatus === 'ready'
  }

  get downloadFailure(): PlainTextId | undefined {
    const { error } = this.downloading
    if (error === undefined) return undefined
    return error instanceof OfflineWeightException ? downloadFailures[error.kind] : 'somethingWentWrongTryAgainLater'
  }

  choose(changes: Partial<TrainingConfig>) {
    this.preferences = { ...this.preferences, config: { ...this.config, ...changes } }
  }

  chooseRules(rules: GameRule) {
    this.choose({ rules, komi: defaultKomiFor(rules) })
  }

  showStanding(standingBar: boolean) {
    this.preferences = { ...this.preferences, standingBar }
  }

  allowCloud(cloudConsent: boolean) {
    this.preferences = { ...this.preferences, cloudConsent }
    void this.keepPreferences()
  }

  /** What the game page is opened with. */
  async begin(): Promise<TrainingSnapshot> {
    if (this.saved) await this.discard()
    await this.keepPreferences()
    return { config: this.config }
  }

  async discard() {
    this.saved = undefined
    await this.store.writeCurrentGame(undefined).catch(logFailure('Training.snapshot'))
  }

  dueNow(): MistakeItem[] {
    return dueMistakeItems(this.mistakes, Date.now())
  }

  download() {
    const { model } = this
    if (!model) return
    this.progress = 0
    return this.downloading.run(async () => {
      try {
        await this.weights.downloadOfflineWeights(model, { signal: this.leaving?.signal, onProgress: this.follow })
      } finally {
        await this.readStatus(model)
      }
    })
  }

  /** What games and reviews have left on the disk meanwhile. */
  async reload() {
    const { store } = this
    // What the disk won't give just now is missing, and the rest is there.
    const orNothing = <T>(reading: Promise<T>) =>
      reading.catch((error) => {
        logFailure('TrainingStore.read')(error)
        return undefined
      })
    const [saved, finished, latestReview, mistakes, stored] = await Promise.all([
      orNothing(store.readSavedGameFile()),
      orNothing(store.readFinishedGame()),
      orNothing(store.readLatestReview()),
      orNothing(store.readMistakeBookFile()),
      orNothing(store.readPreferences()),
    ])
    runInAction(() => {
      // The game page lets the player choose it.
      if (stored) this.preferences = { ...this.preferences, directPlay: stored.directPlay }
      this.saved = saved
      this.latestReview = finished ? { input: finished } : latestReview
      this.mistakes = mistakes ?? emptyMistakeCollection
    })
  }

  private async load() {
    const preferences = await this.store.readPreferences().catch(() => usualPreferences)
    await this.reload()
    // Who has a model plays with it, without waiting for the network; to get one takes what is offered now.
    let model = await this.models.strongestOfflineEntry(false)
    await this.readStatus(model)
    if (!this.canPlay) {
      model = (await this.models.strongestOfflineEntry().catch(() => undefined)) ?? model
      await this.readStatus(model)
    }
    runInAction(() => {
      this.preferences = preferences
      if (this.side) this.choose({ side: this.side })
      this.model = model
      this.isLoading = false
    })
    if (this.modelStatus === 'needsDownload' && model && model.bytes <= unasked) void this.download()
  }

  private async readStatus(model: OfflineWeightsEntry | undefined) {
    const status = await this.models.trainingModelStatus(model).catch(() => 'unavailable' as const)
    runInAction(() => {
      this.modelStatus = status
    })
  }

  private follow(share: number) {
    this.progress = share
  }

  private async keepPreferences() {
    await this.store.writePreferences(this.preferences).catch(logFailure('Training.preferences'))
  }
}
