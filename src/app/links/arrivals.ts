import { reaction } from 'mobx'
import { type Get, provider } from '#core/container.ts'
import { parseUrl } from '#core/net/hosts.ts'
import { defaultWebHost } from '#core/net/web-origin.ts'
import { clipboardProvider } from '#core/platform/clipboard.ts'
import { lifecycleProvider } from '#core/platform/lifecycle.ts'
import { pushBridgeProvider } from '#core/platform/push.ts'
import { claimableInvite } from '#features/account/invites/claimable-invite.ts'
import { pendingInviteProvider } from '#features/account/invites/pending-invite.ts'
import { sessionControllerProvider } from '#features/account/session.ts'
import { lastRoomLinkProvider } from '#features/online-room/invites/room-invites.ts'
import { notificationRoute } from '#features/social/notification-route.ts'
import { snackBarsProvider } from '#ui/kit/overlay/snack-bars.ts'
import { locationOf } from '../routes/location.ts'
import { routerProvider } from '../routes/router.ts'
import { appLinkToRoute, inviteCodeFromLink, inviteCodeFromReferrer } from './addresses.ts'
import { appLinksProvider } from './app-links.ts'

/** Leads whoever comes from outside to the right page: by a link, a notification, an invitation or a copied link. */
export class Arrivals {
  private isBusy = false
  /** Something came while the last arrival was being led on. */
  private isCalledAgain = false
  private isOver = false
  private readonly webHost = defaultWebHost()

  constructor(private readonly get: Get) {}

  /** Looks at the start, whenever somebody signs in, and whenever the app comes back into sight. */
  start(): () => void {
    const { get } = this
    const session = get(sessionControllerProvider)
    this.isOver = false
    const stops = [
      reaction(
        () => session.isReady && { isSignedIn: session.viewer !== undefined },
        (now, before) => {
          if (now && (!before || (now.isSignedIn && !before.isSignedIn))) void this.receive()
        },
        { fireImmediately: true },
      ),
      get(lifecycleProvider).listen((state) => state === 'resumed' && void this.receive()),
      // A phone may tell what was tapped only after the app is back in sight.
      get(appLinksProvider).listen(this.receiveNews),
      get(pushBridgeProvider).taps.listen(this.receiveNews),
    ]
    return () => {
      this.isOver = true
      for (const stop of stops) stop()
    }
  }

  private receiveNews = () => {
    this.isCalledAgain = this.isBusy
    void this.receive()
  }

  async receive(): Promise<void> {
    const { get } = this
    const session = get(sessionControllerProvider)
    if (this.isBusy || !session.isReady) return
    this.isBusy = true
    try {
      const isInvited = await this.keepInvitation()
      const { pages } = get(routerProvider)
      if (this.isOver) return
      if (!session.viewer) {
        if (isInvited) pages.go('/register')
        return
      }
      const target = (await this.takeTarget()) ?? (await this.copiedRoom())
      if (this.isOver || !target || target === pages.top.address) return
      if (target.startsWith('/play/')) get(lastRoomLinkProvider).route = target
      pages.go(target)
    } catch (error) {
      console.warn(`An arrival led nowhere: ${error}`)
    } finally {
      this.isBusy = false
    }
    if (!this.isCalledAgain) return
    this.isCalledAgain = false
    await this.receive()
  }

  /** An invitation waits until there is an account that can use it. Answers whether a link brought one now. */
  private async keepInvitation(): Promise<boolean> {
    const links = this.get(appLinksProvider)
    const pending = this.get(pendingInviteProvider)
    try {
      const linked = inviteCodeFromLink(await links.takeInviteLink(), this.webHost)
      const code = linked ?? inviteCodeFromReferrer(await links.takeInstallReferrer())
      if (code) await pending.savePendingInviteCode(code)
      return linked !== undefined
    } catch (error) {
      console.warn(`Invite link intake failed: ${error}`)
      return false
    }
  }

  /** A link says best where somebody wants to go, then a notification, then an invitation that waits. */
  private async takeTarget(): Promise<string | undefined> {
    const link = await this.get(appLinksProvider).takeLink()
    const action = await this.get(pushBridgeProvider)
      .takePendingAction()
      .catch(() => undefined)
    if (link !== undefined) return appLinkToRoute(link, this.webHost) ?? this.refuseLink()
    return notificationRoute(action?.type, action?.entityId) ?? this.waitingInvitation()
  }

  /** It can wait: nobody is called away from a game, nor from what they have opened while the backend was asked. */
  private async waitingInvitation(): Promise<string | undefined> {
    const { pages, topScreen } = this.get(routerProvider)
    if (topScreen?.isGame) return undefined
    const place = pages.top.address
    const claim = await claimableInvite(this.get)
    return claim && pages.top.address === place ? locationOf('/invite', { claim }) : undefined
  }

  private refuseLink(): string {
    this.get(snackBarsProvider).show('thatLinkIsntValidYoureBack')
    return '/home'
  }

  /** The link to a game that the player has copied elsewhere; each is followed once. */
  private async copiedRoom(): Promise<string | undefined> {
    const { get } = this
    const { pages } = get(routerProvider)
    const { viewer } = get(sessionControllerProvider)
    const place = pages.top.address
    if (/^\/(play|watch)\//.test(place) || get(lifecycleProvider).state !== 'resumed') return undefined
    const text = (await get(clipboardProvider).readTextUnasked())?.trim()
    const isStillHere = pages.top.address === place && get(sessionControllerProvider).viewer === viewer
    const isWatching = parseUrl(text ?? '')?.searchParams.has('watch')
    const route = isWatching ? undefined : appLinkToRoute(text, this.webHost)
    const last = get(lastRoomLinkProvider)
    if (!route?.startsWith('/play/')) last.route = undefined
    else if (route !== last.route && isStillHere) return route
    return undefined
  }
}

export const arrivalsProvider = provider((get) => new Arrivals(get))
