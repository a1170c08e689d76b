import { compareStructural, reaction } from 'mobx'
import { provider } from '#core/container.ts'
import { currentRegionEndpoints } from '#core/net/endpoints.ts'
import { pendingRegionTransferProvider } from '#features/account/region/pending-transfer.ts'
import { type SessionController, sessionControllerProvider } from '#features/account/session.ts'
import { parseLocation } from './location.ts'
import { Pages } from './pages.ts'
import { type Access, resolveTopLevelRedirect } from './redirect.ts'
import { openRoute, type Screen, type Surroundings, tabPaths } from './table.ts'

const redirectLimit = 5
const notFoundAddress = '/not-found'

/** Leads every address through the rules to a page. */
export class Router {
  readonly pages: Pages

  constructor(
    private readonly session: Pick<SessionController, 'isReady' | 'viewer' | 'isGuestActive' | 'sessionRevoked'>,
    private readonly transfer: { readonly isActive: boolean },
    private readonly region: { readonly value: { readonly id: string } },
  ) {
    this.pages = new Pages(tabPaths, (address, payload) => this.resolve(address, payload))
  }

  /** Moves people when their session changes; returns what ends it. */
  start() {
    const stops = [this.pages.start(), reaction(() => this.access, this.pages.recheck, { equals: compareStructural })]
    return () => {
      for (const stop of stops) stop()
    }
  }

  open(address: string, payload: unknown): Screen | undefined {
    const opened = openRoute(address, payload, this.surroundings)
    return typeof opened === 'string' ? undefined : opened
  }

  get topScreen(): Screen | undefined {
    return this.open(this.pages.top.address, this.pages.top.payload)
  }

  /** Not on the sign-in page, for one: there nothing lies behind. */
  get canGoHome(): boolean {
    return this.resolve(tabPaths[0], undefined) === tabPaths[0]
  }

  get access(): Access {
    const { viewer, isReady, isGuestActive, sessionRevoked } = this.session
    return {
      ready: isReady,
      signedIn: viewer !== undefined,
      guest: isGuestActive,
      revoked: sessionRevoked,
      profileDone: viewer?.profileCompleted ?? true,
      rankDone: viewer?.rankConfigured ?? true,
      transferActive: this.transfer.isActive,
    }
  }

  private get surroundings(): Surroundings {
    return { regionId: this.region.value.id, internalTester: this.session.viewer?.internalTester ?? false }
  }

  private resolve(address: string, payload: unknown): string {
    const { access } = this
    if (!access.ready) return address
    let at = address
    for (let redirects = 0; redirects <= redirectLimit; redirects++) {
      const opened = openRoute(at, at === address ? payload : undefined, this.surroundings)
      const to = resolveTopLevelRedirect(parseLocation(at), access) ?? (typeof opened === 'string' ? opened : undefined)
      if (to === undefined) return at
      at = to
    }
    return notFoundAddress
  }
}

export const routerProvider = provider(
  (get) => new Router(get(sessionControllerProvider), get(pendingRegionTransferProvider), get(currentRegionEndpoints)),
)
