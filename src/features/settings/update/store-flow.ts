import { jsonMapOrEmpty, optionalInt } from '#core/json.ts'
import { parseUrl } from '#core/net/hosts.ts'
import { ChannelFailure, ChannelUnavailable, type NativeChannel } from '#core/platform/channels.ts'
import type { DistributionInfo } from '#core/platform/distribution.ts'
import type { OpenOutside } from '#core/platform/outside.ts'
import type { StoreRelease } from './releases.ts'

/** How an update is got from the store that the app came from. */
export type StoreAction =
  'playImmediate' | 'playFlexible' | 'playStorePage' | 'appStorePage' | 'testFlight' | 'microsoftStorePage'

/** What Google Play says about an update within the app. */
export interface PlayUpdate {
  readonly availability: string
  readonly availableVersionCode: number
  readonly immediateAllowed: boolean
  readonly flexibleAllowed: boolean
  readonly installStatus: string
}

export interface StoreUpdate {
  readonly channel: string
  readonly isForced: boolean
  /** Undefined when the player has to find the way to the store alone. */
  readonly action: StoreAction | undefined
  readonly release: StoreRelease
  readonly play?: PlayUpdate | undefined
}

export function parsePlayUpdate(value: unknown): PlayUpdate {
  const map = jsonMapOrEmpty(value)
  return {
    availability: String(map.updateAvailability ?? ''),
    availableVersionCode: optionalInt(map.availableVersionCode) ?? 0,
    immediateAllowed: map.immediateAllowed === true,
    flexibleAllowed: map.flexibleAllowed === true,
    installStatus: String(map.installStatus ?? ''),
  }
}

type Decision = Pick<StoreUpdate, 'isForced' | 'action'> | undefined

/** Whether and how to update from a store; undefined when there is nothing to say. */
export function decideStoreUpdate(
  { channel, isTestFlight }: Pick<DistributionInfo, 'channel' | 'isTestFlight'>,
  release: StoreRelease,
  isUpgradeRequired: boolean,
  play?: PlayUpdate,
): Decision {
  const isForced = (release.isAvailable && release.isForced) || isUpgradeRequired
  if (channel === 'GOOGLE_PLAY') return decidePlay(isForced, play)
  if (channel === 'MICROSOFT_STORE') {
    return isForced ? { isForced, action: microsoftProductId(release) ? 'microsoftStorePage' : undefined } : undefined
  }
  if (isTestFlight) return isForced ? { isForced, action: 'testFlight' } : undefined
  const action = release.appStoreId ? 'appStorePage' : undefined
  return isForced || (release.isAvailable && action) ? { isForced, action } : undefined
}

function decidePlay(isForced: boolean, play: PlayUpdate | undefined): Decision {
  if (play?.availability === 'DEVELOPER_TRIGGERED_UPDATE_IN_PROGRESS') {
    return { isForced: true, action: 'playImmediate' }
  }
  const isOffered = play?.availability === 'UPDATE_AVAILABLE'
  if (isForced) return { isForced, action: isOffered && play.immediateAllowed ? 'playImmediate' : 'playStorePage' }
  return isOffered && play.flexibleAllowed ? { isForced, action: 'playFlexible' } : undefined
}

export function microsoftProductId({ storeUrl }: StoreRelease): string | undefined {
  const url = parseUrl(storeUrl ?? '')
  const [, id] = (url?.hostname === 'apps.microsoft.com' && /^\/detail\/([0-9a-z]{12})\/?$/i.exec(url.pathname)) || []
  return id?.toUpperCase()
}

export type FlowOutcome = 'accepted' | 'canceled' | 'notAvailable' | 'failed'

const outcomes: Readonly<Record<string, FlowOutcome>> = {
  ACCEPTED: 'accepted',
  CANCELED: 'canceled',
  NOT_AVAILABLE: 'notAvailable',
}

/** Hands the player over to the store. */
export class StoreFlow {
  constructor(
    private readonly store: NativeChannel,
    private readonly app: NativeChannel,
    private readonly openOutside: OpenOutside,
  ) {}

  async playUpdate(): Promise<PlayUpdate | undefined> {
    return this.store.invoke('getUpdateInfo').then(parsePlayUpdate, () => undefined)
  }

  async launch({ action, release }: StoreUpdate): Promise<FlowOutcome> {
    switch (action) {
      case 'playImmediate': {
        const outcome = await this.attempt(this.store, 'startImmediate')
        if (outcome === 'notAvailable' || outcome === 'failed') await this.openStorePage()
        return outcome
      }
      case 'playFlexible':
        return this.attempt(this.store, 'startFlexible')
      case 'playStorePage':
        await this.openStorePage()
        return 'accepted'
      case 'appStorePage':
        return this.attempt(this.app, 'openAppStore', { appStoreId: release.appStoreId }, 'accepted')
      case 'testFlight':
        return this.attempt(this.app, 'openTestFlight', undefined, 'accepted')
      case 'microsoftStorePage':
        return this.openOutside(`ms-windows-store://pdp/?productid=${microsoftProductId(release)}`) ||
          this.openOutside(release.storeUrl ?? '')
          ? 'accepted'
          : 'failed'
      default:
        return 'notAvailable'
    }
  }

  /** Installs what has been loaded; the app starts anew. */
  async complete(): Promise<void> {
    await this.store.invoke('completeFlexible')
  }

  private async openStorePage() {
    await this.store.invoke('openStorePage').catch(() => {})
  }

  private async attempt(
    channel: NativeChannel,
    method: string,
    payload?: unknown,
    done?: FlowOutcome,
  ): Promise<FlowOutcome> {
    try {
      const outcome = await channel.invoke(method, payload)
      return done ?? outcomes[String(outcome)] ?? 'failed'
    } catch (error) {
      if (error instanceof ChannelUnavailable) return 'notAvailable'
      if (error instanceof ChannelFailure) return 'failed'
      throw error
    }
  }
}
