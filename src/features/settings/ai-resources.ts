import { makeAutoObservable, runInAction } from 'mobx'
import type { InstalledModels } from '#core/engine/practice/installed-models.ts'
import type { PracticeResources, PreparationHindrance } from '#core/engine/practice/resources.ts'
import type { WeightsCatalogue } from '#core/engine/weights/catalogue.ts'
import { OfflineWeightException } from '#core/engine/weights/failure.ts'
import type { StoredWeights, WeightsFiles } from '#core/engine/weights/weights-files.ts'
import type { Sayable } from '#core/l10n/say.ts'
import { explain, SayableError } from '#core/net/explain.ts'
import { Task } from '#core/task.ts'
import { settingsTexts } from './texts.ts'

const hindrances: Readonly<Record<PreparationHindrance, Sayable>> = {
  wifiRequired: 'notOnWiFiTurnOff',
  network: 'networkConnectionFailedCheckYourConnection',
  storage: 'couldNotWriteTheFileCheck',
  corrupted: settingsTexts.engineFileDamaged,
  untrusted: settingsTexts.engineFilesUntrusted,
  tooSlow: settingsTexts.deviceTooSlowForModel,
}

/** What the app keeps on this device so that its engine can play: how much, and when it comes. */
export class AiResources {
  isAutomatic = true
  isWifiOnly = true
  stored: StoredWeights | undefined
  readonly work = new Task<'fetch' | 'remove'>()
  /** Why the last preparation came to less than it should. */
  hindrance: PreparationHindrance | 'unknown' | undefined

  constructor(
    private readonly catalogue: Pick<WeightsCatalogue, 'latest'>,
    private readonly files: WeightsFiles,
    private readonly practice: Pick<PracticeResources, 'prepareAiPracticeResources' | 'cleanUp' | 'removeAll'>,
    private readonly models: Pick<InstalledModels, 'stored'>,
  ) {
    makeAutoObservable(this, {}, { autoBind: true, deep: false })
  }

  start(): () => void {
    void this.load()
    return this.work.leave
  }

  private async load() {
    const [isAutomatic, isWifiOnly] = await Promise.all([this.files.isAutomatic(), this.files.isWifiOnly()])
    runInAction(() => {
      this.isAutomatic = isAutomatic
      this.isWifiOnly = isWifiOnly
    })
    await this.count()
  }

  private async count() {
    const [weights, models] = await Promise.all([this.files.stored(), this.models.stored()])
    runInAction(() => {
      this.stored = { count: weights.count + models.count, bytes: weights.bytes + models.bytes }
    })
  }

  get failure(): Sayable | undefined {
    const { error } = this.work
    if (error instanceof OfflineWeightException) return hindrances[error.kind]
    if (error !== undefined || this.hindrance === 'unknown') return explain(error)
    return this.hindrance && hindrances[this.hindrance]
  }

  setAutomatic(isAutomatic: boolean) {
    this.isAutomatic = isAutomatic
    return this.files.setAutomatic(isAutomatic)
  }

  setWifiOnly(isWifiOnly: boolean) {
    this.isWifiOnly = isWifiOnly
    return this.files.setWifiOnly(isWifiOnly)
  }

  fetchNow(playerId: string) {
    this.hindrance = undefined
    return this.work.run(async () => {
      try {
        for (const entry of await this.wanted()) {
          await this.files.downloadOfflineWeights(entry)
          await this.count()
        }
        const { status, hindrance } = await this.practice.prepareAiPracticeResources(playerId, true)
        runInAction(() => {
          this.hindrance = hindrance ?? (status === 'failed' ? 'unknown' : undefined)
        })
      } finally {
        await this.count()
      }
    }, 'fetch')
  }

  /** What comes by itself would come back: then only what has a successor goes. */
  remove() {
    this.hindrance = undefined
    return this.work.run(async () => {
      const { isAutomatic, files, practice } = this
      const kept = isAutomatic ? await this.wanted() : []
      await files.removeOthers(kept.map(({ file }) => file))
      await (isAutomatic ? practice.cleanUp() : practice.removeAll())
      await this.count()
    }, 'remove')
  }

  private async wanted() {
    const manifest = await this.catalogue.latest()
    if (!manifest) throw new SayableError('couldNotLoadTheResourceList')
    return manifest.grades
  }
}

export function byteSizeText(bytes: number): string {
  if (bytes < 1024) return `${bytes} B`
  const kilobytes = bytes / 1024
  return kilobytes < 1024 ? `${kilobytes.toFixed(1)} KB` : `${(kilobytes / 1024).toFixed(1)} MB`
}
