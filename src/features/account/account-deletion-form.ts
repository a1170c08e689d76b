import { makeAutoObservable, runInAction } from 'mobx'
import {
  AccountDeletionException,
  type AccountDeletionPreview,
  type AccountDeletionService,
} from './account-deletion.ts'
import type { AuthProvider } from './auth-repository.ts'
import { type IdentityProof, providerProof } from './identity-proof.ts'
import type { SignInSource } from './provider-sources.ts'

export type ProofKind = 'PASSWORD' | AuthProvider

/** The player's decision to leave, from what goes with them to the proof of who asks. */
export class AccountDeletionForm {
  preview: AccountDeletionPreview | 'loading' | 'failed' = 'loading'
  isAccepted = false
  password = ''
  /** Which proof is on its way; everything else waits. */
  busy: ProofKind | undefined
  refusal: AccountDeletionException | undefined

  private isShown = false
  private available: readonly AuthProvider[] = []

  constructor(
    private readonly playerId: string,
    private readonly deletions: Pick<
      AccountDeletionService,
      'accountDeletionPreview' | 'requestAccountDeletion' | 'signOutAfterDeletion'
    >,
    private readonly sources: Readonly<Record<AuthProvider, SignInSource>>,
  ) {
    makeAutoObservable(this, {}, { autoBind: true, deep: false })
  }

  /** The ways to confirm who asks. Where Apple can, it is the only one: the account has to be freed from it. */
  get proofs(): readonly ProofKind[] {
    const taken = typeof this.preview === 'object' ? this.preview.reauth : []
    const offered = (['APPLE', 'PASSWORD', 'GOOGLE'] as const).filter(
      (kind) => taken.includes(kind) && (kind === 'PASSWORD' || this.available.includes(kind)),
    )
    return offered[0] === 'APPLE' ? ['APPLE'] : offered
  }

  start(): () => void {
    this.isShown = true
    void this.loadPreview()
    void this.findSource('GOOGLE')
    void this.findSource('APPLE')
    return () => {
      this.isShown = false
    }
  }

  async loadPreview() {
    this.preview = 'loading'
    const preview = await this.deletions.accountDeletionPreview().catch(() => 'failed' as const)
    runInAction(() => {
      this.preview = preview
    })
  }

  setAccepted(isAccepted: boolean) {
    this.isAccepted = isAccepted
  }

  setPassword(password: string) {
    this.password = password
  }

  canSubmit(kind: ProofKind): boolean {
    return this.isAccepted && !this.busy && (kind !== 'PASSWORD' || this.password !== '')
  }

  /**
   * Answers whether the account is gone and the player was still here to be told. The device forgets a deleted account
   * in any case.
   */
  async deleteAccount(kind: ProofKind): Promise<boolean> {
    if (!this.canSubmit(kind)) return false
    this.busy = kind
    this.refusal = undefined
    try {
      const proof = await this.prove(kind)
      if (!proof) return false
      await this.deletions.requestAccountDeletion(proof)
      const { isShown } = this
      await this.deletions.signOutAfterDeletion(this.playerId)
      return isShown
    } catch (error) {
      const refusal = error instanceof AccountDeletionException ? error : new AccountDeletionException('UNKNOWN')
      if (refusal.blockers.length > 0) await this.loadPreview()
      runInAction(() => {
        this.refusal = refusal
      })
      return false
    } finally {
      runInAction(() => {
        this.busy = undefined
      })
    }
  }

  private async prove(kind: ProofKind): Promise<IdentityProof | undefined> {
    if (kind === 'PASSWORD') return { password: this.password }
    const credential = await this.sources[kind].signIn(true)
    return credential && providerProof(kind, credential)
  }

  private async findSource(provider: AuthProvider) {
    const isAvailable = await this.sources[provider].isAvailable().catch(() => false)
    runInAction(() => {
      if (isAvailable) this.available = [...this.available, provider]
    })
  }
}
