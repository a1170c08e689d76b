import { provider } from '../../container.ts'
import { type Connectivity, connectivityProvider, isMetered } from '../../platform/connectivity.ts'
import { type Files, filesProvider } from '../../platform/files.ts'
import { type Preferences, preferencesProvider } from '../../platform/preferences.ts'
import { OfflineWeightException } from './failure.ts'
import { type FileReceiver, fileReceiverProvider } from './file-receiver.ts'
import { JoinedRuns } from './joined-runs.ts'
import type { OfflineWeightsEntry } from './manifest.ts'
import type { ReceiveOptions } from './receive-file.ts'
import { weightsFolder as folder, receiveOnce } from './receive-once.ts'

export type OfflineWeightState = 'ready' | 'partial' | 'missing'

/** The switch in the settings writes both; the second is its older name. */
const wifiOnlyKeys = ['ai_practice.resources.wifi_only.v1', 'offline_ai_wifi_only']
const automaticKey = 'ai_practice.resources.auto_prepare.v1'

export interface StoredWeights {
  readonly count: number
  readonly bytes: number
}

/** The weights files on the device. A file that stands under its own name has been checked. */
export class WeightsFiles {
  private readonly downloads = new JoinedRuns()

  constructor(
    private readonly files: Files,
    private readonly receive: FileReceiver,
    private readonly preferences: Preferences,
    private readonly connectivity: Connectivity,
  ) {}

  async existingWeightsPath(file: string): Promise<string | undefined> {
    const path = `${folder}/${file}`
    return (await this.files.size(path)) === undefined ? undefined : path
  }

  async offlineWeightState({ file, bytes }: OfflineWeightsEntry): Promise<OfflineWeightState> {
    const size = await this.files.size(`${folder}/${file}`)
    if (size !== undefined) return size === bytes ? 'ready' : 'missing'
    return (await this.files.size(`${folder}/${file}.part`)) === undefined ? 'missing' : 'partial'
  }

  /** What is ready on this device. */
  async stored(): Promise<StoredWeights> {
    const names = (await this.files.list(folder)).filter((name) => !name.endsWith('.part'))
    const sizes = await Promise.all(names.map((name) => this.files.size(`${folder}/${name}`)))
    return { count: names.length, bytes: sizes.reduce<number>((sum, size) => sum + (size ?? 0), 0) }
  }

  /** Removes everything but the files named, also what has come only in part. */
  async removeOthers(kept: readonly string[]): Promise<void> {
    for (const name of await this.files.list(folder)) {
      if (!kept.includes(name.replace(/\.part$/, ''))) await this.files.remove(`${folder}/${name}`)
    }
  }

  /** Makes the file ready, or throws an `OfflineWeightException`. */
  async downloadOfflineWeights(entry: OfflineWeightsEntry, options: ReceiveOptions = {}): Promise<void> {
    if ((await this.offlineWeightState(entry)) === 'ready') return
    if (await this.waitsForWifi()) {
      throw new OfflineWeightException('wifiRequired', '当前不在 WiFi 下，且已开启仅 WiFi 下载')
    }
    try {
      await this.downloads.join(entry.file, options, (joined) => this.download(entry, joined))
    } catch (error) {
      if (error instanceof OfflineWeightException || !options.signal?.aborted) throw error
      throw new OfflineWeightException('network', String(error))
    }
  }

  private async download(entry: OfflineWeightsEntry, options: ReceiveOptions): Promise<void> {
    // It may have come while this caller looked at the settings.
    if ((await this.offlineWeightState(entry)) === 'ready') return
    await receiveOnce(this.files, this.receive, `${folder}/${entry.file}`, entry, options)
  }

  /** Removes a file that is not what its maker has sent, so that it is fetched again. */
  async removeIfDamaged({ file, sha256 }: Pick<OfflineWeightsEntry, 'file' | 'sha256'>): Promise<void> {
    const path = `${folder}/${file}`
    const [content, { digestOf }] = await Promise.all([this.files.readBytes(path), import('../../digest.ts')])
    if (content && digestOf(content) !== sha256) await this.files.remove(path)
  }

  /** Whether files are fetched before anybody asks for them. */
  async isAutomatic(): Promise<boolean> {
    return (await this.preferences.readFlag(automaticKey)) ?? true
  }

  async setAutomatic(isAutomatic: boolean): Promise<void> {
    await this.preferences.write(automaticKey, isAutomatic)
  }

  async setWifiOnly(isWifiOnly: boolean): Promise<void> {
    for (const key of wifiOnlyKeys) await this.preferences.write(key, isWifiOnly)
  }

  /** Whether nothing comes because the player would pay for it. */
  async waitsForWifi(): Promise<boolean> {
    return isMetered(await this.connectivity.read()) && this.isWifiOnly()
  }

  async isWifiOnly(): Promise<boolean> {
    for (const key of wifiOnlyKeys) {
      const value = await this.preferences.readFlag(key)
      if (value !== undefined) return value
    }
    return true
  }
}

export const weightsFilesProvider = provider(
  (get) =>
    new WeightsFiles(
      get(filesProvider),
      get(fileReceiverProvider),
      get(preferencesProvider),
      get(connectivityProvider),
    ),
)
