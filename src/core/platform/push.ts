import { provider } from '../container.ts'
import { Events } from '../events.ts'
import { isJsonMap, jsonMapOrEmpty, optionalTextForm } from '../json.ts'
import { ChannelUnavailable, type NativeChannel, nativeChannelsProvider } from './channels.ts'

/** What the device says about notifications that are pushed to it. */
export interface PushState {
  readonly supported: boolean
  readonly provider: string
  readonly environment: string
  readonly distributionChannel: string
  readonly authorizationStatus: string
  /** By this the provider finds the device. */
  readonly token: string | undefined
}

function parsePushState(value: unknown): PushState {
  const map = jsonMapOrEmpty(value)
  return {
    supported: map.supported === true,
    provider: optionalTextForm(map.provider) ?? 'FCM',
    environment: optionalTextForm(map.environment) ?? 'DEVELOPMENT',
    distributionChannel: optionalTextForm(map.distributionChannel) ?? 'WEBSITE',
    authorizationStatus: optionalTextForm(map.authorizationStatus) ?? 'NOT_DETERMINED',
    token: optionalTextForm(map.token) || undefined,
  }
}

export const isPushAuthorized = ({ authorizationStatus }: PushState): boolean =>
  authorizationStatus === 'AUTHORIZED' || authorizationStatus === 'PROVISIONAL'

/** What a tapped notification wants opened. */
export interface PushAction {
  readonly type: string
  readonly entityId: string | undefined
}

/** The device's side of notifications. A browser has none, and answers as a device that does not support them. */
export class PushBridge {
  /** The permission or the token has changed. */
  readonly stateChanges = new Events<void>()
  /** There is something new in the player's inbox. */
  readonly inboxInvalidations = new Events<void>()
  /** A notification was tapped while the app is open: its action is pending. */
  readonly taps = new Events<void>()

  constructor(private readonly channel: NativeChannel) {
    channel.listen((method, payload) => {
      if (method === 'stateChanged')
        (payload === 'INBOX_INVALIDATED' ? this.inboxInvalidations : this.stateChanges).emit()
      else if (method === 'tapped') this.taps.emit()
    })
  }

  getState = () => this.ask('getState')
  /** Gets a token, once notifications are allowed. */
  activateAuthorized = () => this.ask('activateAuthorized')
  requestPermission = () => this.ask('requestPermission')

  async disable(): Promise<void> {
    await this.invoke('disable')
  }

  async openSettings(): Promise<void> {
    await this.invoke('openSettings')
  }

  /** The device hands each action over once. */
  async takePendingAction(): Promise<PushAction | undefined> {
    const action = await this.invoke('takePendingAction')
    if (!isJsonMap(action)) return undefined
    return { type: optionalTextForm(action.type) ?? '', entityId: optionalTextForm(action.entityId) }
  }

  private async ask(method: string): Promise<PushState> {
    return parsePushState(await this.invoke(method))
  }

  private async invoke(method: string): Promise<unknown> {
    try {
      return await this.channel.invoke(method)
    } catch (error) {
      if (error instanceof ChannelUnavailable) return undefined
      throw error
    }
  }
}

export const pushBridgeProvider = provider(
  (get) => new PushBridge(get(nativeChannelsProvider).channel('net.kaloran.app/push')),
)
