import { provider } from '#core/container.ts'
import type { Sayable } from '#core/l10n/say.ts'
import { explain, type Refusals, SayableError } from '#core/net/explain.ts'
import { type PendingInvite, pendingInviteProvider } from '#features/account/invites/pending-invite.ts'
import type { AuthProvider } from '../auth-repository.ts'
import { type SessionController, sessionControllerProvider } from '../session.ts'
import { type SignInSource, signInSourcesProvider } from './provider-sources.ts'

/** Lets somebody in with an account of Google or Apple; who comes for the first time gets one here. */
export class ProviderSignIn {
  /** What was found last, so that the next page need not move its fields aside for the answer. */
  available: readonly AuthProvider[] = []

  constructor(
    private readonly sources: Readonly<Record<AuthProvider, SignInSource>>,
    private readonly session: Pick<SessionController, 'signInWithProvider' | 'inviteRejected'>,
    private readonly invites: Pick<PendingInvite, 'readPendingInviteCode' | 'clearPendingInviteCode'>,
  ) {}

  async findAvailable(): Promise<readonly AuthProvider[]> {
    const providers: readonly AuthProvider[] = ['APPLE', 'GOOGLE']
    const answers = await Promise.all(
      providers.map((provider) => this.sources[provider].isAvailable().catch(() => false)),
    )
    this.available = providers.filter((_, index) => answers[index])
    return this.available
  }

  /** Answers whether the player is in; false when they changed their mind. */
  async signIn(provider: AuthProvider): Promise<boolean> {
    return this.enter(provider).catch((error) => {
      throw new SayableError(explain(error, refusals, failures[provider]), { cause: error })
    })
  }

  private async enter(provider: AuthProvider): Promise<boolean> {
    const credential = await this.sources[provider].signIn()
    if (!credential) return false
    const inviteCode = await this.invites.readPendingInviteCode().catch(() => undefined)
    const { token: proof, nonce, displayName } = credential
    await this.session.signInWithProvider({ provider, proof, nonce, displayName, inviteCode })
    if (this.session.inviteRejected) await this.invites.clearPendingInviteCode().catch(() => {})
    return true
  }
}

export const providerSignInProvider = provider(
  (get) => new ProviderSignIn(get(signInSourcesProvider), get(sessionControllerProvider), get(pendingInviteProvider)),
)

const refusals: Refusals = {
  PROVIDER_EMAIL_IN_USE: 'thisEmailAlreadyHasAnAccountSignInWith',
  ACCOUNT_EXISTS_IN_ANOTHER_REGION: 'thisAccountIsRegisteredInAnother',
}

const failures: Readonly<Record<AuthProvider, Sayable>> = {
  APPLE: 'appleSignInFailedPleaseTry',
  GOOGLE: 'googleSignInFailedPleaseTry',
}
