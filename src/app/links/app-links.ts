import { Capacitor } from '@capacitor/core'
import { provider } from '#core/container.ts'
import { parseUrl } from '#core/net/hosts.ts'
import { defaultWebHost } from '#core/net/web-origin.ts'
import { type NativeChannel, nativeChannelsProvider } from '#core/platform/channels.ts'

/** The links that brought somebody here. Each is handed over once. */
export interface AppLinks {
  takeLink(): Promise<string | undefined>
  takeInviteLink(): Promise<string | undefined>
  /** What the store says about the way to it. */
  takeInstallReferrer(): Promise<string | undefined>
  /** Calls when one has come while the app is open. */
  listen(handler: () => void): () => void
}

class ShellLinks implements AppLinks {
  constructor(private readonly channel: NativeChannel) {}

  takeLink = () => this.take('takePendingLink')
  takeInviteLink = () => this.take('takePendingInviteLink')
  takeInstallReferrer = () => this.take('takeInstallReferrer')
  listen = (handler: () => void) => this.channel.listen(handler)

  /** A shell that cannot answer holds nothing. */
  private async take(method: string): Promise<string | undefined> {
    const link = await this.channel.invoke(method).catch(() => undefined)
    return typeof link === 'string' ? link : undefined
  }
}

/** A browser opens the app's pages by their own addresses; only an invitation has none. */
class BrowserLinks implements AppLinks {
  private isTaken = false

  async takeLink() {
    return undefined
  }

  async takeInviteLink() {
    if (this.isTaken) return undefined
    this.isTaken = true
    const [opened] = performance.getEntriesByType('navigation')
    const path = parseUrl(opened?.name ?? '')?.pathname ?? ''
    return path.startsWith('/i/') ? `https://${defaultWebHost()}${path}` : undefined
  }

  async takeInstallReferrer() {
    return undefined
  }

  listen = () => () => {}
}

export const appLinksProvider = provider<AppLinks>((get) =>
  Capacitor.isNativePlatform()
    ? new ShellLinks(get(nativeChannelsProvider).channel('net.kaloran.app/app_link'))
    : new BrowserLinks(),
)
