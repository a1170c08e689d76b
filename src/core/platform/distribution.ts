import { provider } from '../container.ts'
import { jsonMapOrEmpty, optionalInt, optionalList, optionalText, textForm } from '../json.ts'
import { ChannelUnavailable, type NativeChannel, nativeChannelsProvider } from './channels.ts'

/** Which build of the app runs and how it came onto the device. */
export interface DistributionInfo {
  readonly channel: string
  readonly isTestFlight: boolean
  /** 0 when the shell does not tell. */
  readonly versionCode: number
  readonly versionName: string
  readonly installerPackageName?: string
  readonly initiatingPackageName?: string
  readonly supportedAbis: readonly string[]
}

export interface Distribution {
  read(): Promise<DistributionInfo>
}

function parseDistributionInfo(value: unknown): DistributionInfo {
  const json = jsonMapOrEmpty(value)
  const installerPackageName = optionalText(json.installerPackageName)
  const initiatingPackageName = optionalText(json.initiatingPackageName)
  return {
    channel: optionalText(json.channel) ?? '',
    isTestFlight: json.isTestFlight === true,
    versionCode: optionalInt(json.versionCode) ?? 0,
    versionName: optionalText(json.versionName) ?? '',
    ...(installerPackageName !== undefined && { installerPackageName }),
    ...(initiatingPackageName !== undefined && { initiatingPackageName }),
    supportedAbis: (optionalList(json.supportedAbis) ?? []).map(textForm),
  }
}

/** A page in a browser was not installed from anywhere. */
class ChannelDistribution implements Distribution {
  constructor(private readonly channel: NativeChannel) {}

  async read() {
    try {
      return parseDistributionInfo(await this.channel.invoke('getDistributionInfo'))
    } catch (error) {
      if (error instanceof ChannelUnavailable) return parseDistributionInfo(undefined)
      throw error
    }
  }
}

export const distributionProvider = provider<Distribution>(
  (get) => new ChannelDistribution(get(nativeChannelsProvider).channel('net.kaloran.app/update')),
)
