import { reaction } from 'mobx'
import { provider } from '#core/container.ts'
import { type CurrentRegionEndpoints, currentRegionEndpoints } from '#core/net/endpoints.ts'
import { type SessionController, sessionControllerProvider } from '../session.ts'
import { type LegalRepository, legalRepositoryProvider } from './legal-repository.ts'

/** Asks after every sign-in what the account has agreed to. It never keeps anybody out. */
export class LegalConsentGate {
  constructor(
    private readonly session: Pick<SessionController, 'isReady' | 'viewer' | 'isGuestActive'>,
    private readonly region: Pick<CurrentRegionEndpoints, 'value'>,
    private readonly legal: Pick<LegalRepository, 'legalConsentStatus'>,
  ) {}

  /** `locale` is the tag of the interface language. */
  start(locale: () => string): () => void {
    return reaction(
      () => this.who && `${this.region.value.apiOrigin}:${this.who}:${locale()}`,
      (key) => {
        if (key) void this.legal.legalConsentStatus(locale()).catch(() => {})
      },
      { fireImmediately: true },
    )
  }

  private get who(): string | undefined {
    const { isReady, viewer, isGuestActive } = this.session
    if (!isReady) return undefined
    return viewer?.id ?? (isGuestActive ? 'guest' : undefined)
  }
}

export const legalConsentGateProvider = provider(
  (get) =>
    new LegalConsentGate(get(sessionControllerProvider), get(currentRegionEndpoints), get(legalRepositoryProvider)),
)
