import { provider } from '../../container.ts'
import { type Connectivity, connectivityProvider, isUnmetered } from '../../platform/connectivity.ts'
import { type Files, filesProvider } from '../../platform/files.ts'
import { type Preferences, preferencesProvider } from '../../platform/preferences.ts'
import { OfflineWeightException } from './failure.ts'
import { type FileReceiver, fileReceiverProvider } from './file-receiver.ts'
import { JoinedRuns } from './joined-runs.ts'
import type { OfflineWeightsEntry } from './manifest.ts'
import type { ReceiveOptions } from './receive-file.ts'

export type OfflineWeightState = 'ready' | 'partial' | 'missing'

const folder = 'support/katago/models'

/** The switch in the settings writes the first; the second is its older name. */
const wifiOnlyKeys = ['ai_practice.resources.wifi_only.v1', 'offline_ai_wifi_only']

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

  /** Makes the file ready, or throws an `OfflineWeightException`. */
  async downloadOfflineWeights(entry: OfflineWeightsEntry, options: ReceiveOptions = {}): Promise<void> {
    if ((await this.offlineWeightState(entry)) === 'ready') return
    if ((await this.isWifiOnly()) && !isUnmetered(await this.connectivity.read())) {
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
    const path = `${folder}/${entry.file}`
    const part = `${path}.part`
    try {
      await this.receive(part, entry, options)
      await this.files.rename(part, path)
    } catch (error) {
      if (error instanceof OfflineWeightException && error.kind === 'corrupted') await this.files.remove(part)
      throw error
    }
  }

  private async isWifiOnly(): Promise<boolean> {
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
