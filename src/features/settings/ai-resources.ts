import { makeAutoObservable, runInAction } from 'mobx'
import type { WeightsCatalogue } from '#core/engine/weights/catalogue.ts'
import { OfflineWeightException } from '#core/engine/weights/failure.ts'
import type { StoredWeights, WeightsFiles } from '#core/engine/weights/weights-files.ts'
import type { Sayable } from '#core/l10n/say.ts'
import { Task } from '#core/task.ts'

/** What the app keeps on this device so that its engine can play: how much, and when it comes. */
export class AiResources {
  isAutomatic = true
  isWifiOnly = true
  stored: StoredWeights | undefined
  readonly work = new Task<'fetch' | 'remove'>()

  constructor(
    private readonly catalogue: Pick<WeightsCatalogue, 'latest'>,
    private readonly files: WeightsFiles,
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
    const stored = await this.files.stored()
    runInAction(() => {
      this.stored = stored
    })
  }

  get failure(): Sayable | undefined {
    const { error } = this.work
    if (error === undefined) return undefined
    const isWaitingForWifi = error instanceof OfflineWeightException && error.kind === 'wifiRequired'
    return isWaitingForWifi ? 'notOnWiFiTurnOff' : 'resourcePreparationIsUnavailable'
  }

  setAutomatic(isAutomatic: boolean) {
    this.isAutomatic = isAutomatic
    return this.files.setAutomatic(isAutomatic)
  }

  setWifiOnly(isWifiOnly: boolean) {
    this.isWifiOnly = isWifiOnly
    return this.files.setWifiOnly(isWifiOnly)
  }

  fetchNow() {
    return this.work.run(async () => {
      try {
        for (const entry of await this.wanted()) {
          await this.files.downloadOfflineWeights(entry)
          await this.count()
        }
      } finally {
        await this.count()
      }
    }, 'fetch')
  }

  /** What comes by itself would come back: then only what has a successor goes. */
  remove() {
    return this.work.run(async () => {
      const kept = this.isAutomatic ? await this.wanted() : []
      await this.files.removeOthers(kept.map(({ file }) => file))
      await this.count()
    }, 'remove')
  }

  private async wanted() {
    const manifest = await this.catalogue.latest()
    if (!manifest) throw new Error('Nobody tells which files there are')
    return manifest.grades
  }
}

export function byteSizeText(bytes: number): string {
  if (bytes < 1024) return `${bytes} B`
  const kilobytes = bytes / 1024
  return kilobytes < 1024 ? `${kilobytes.toFixed(1)} KB` : `${(kilobytes / 1024).toFixed(1)} MB`
}
