import { makeAutoObservable, runInAction } from 'mobx'
import { Task } from '#core/task.ts'
import type { AuthProvider } from '../auth-repository.ts'
import type { SignInSource } from '../sign-in/provider-sources.ts'
import { AccountRefusal } from './account-refusal.ts'
import type { TransferBlocker } from './blocker.ts'
import { type IdentityProof, providerProof } from './identity-proof.ts'

/** What a change would mean, or what stands in its way. */
export interface AccountChangePreview {
  readonly allowed: boolean
  readonly blockers: readonly TransferBlocker[]
  /** The proofs of identity that are taken; all of them without a list. */
  readonly reauth?: readonly string[]
}

/** Something grave that a player can do with the account. */
export interface AccountChange<Preview extends AccountChangePreview> {
  preview(): Promise<Preview>
  request(proof: IdentityProof): Promise<void>
  /** What the device does once the backend has agreed. */
  conclude?(): Promise<void>
}

const proofKinds = ['APPLE', 'PASSWORD', 'GOOGLE'] as const

export type ProofKind = (typeof proofKinds)[number]

/** A player's decision, from the consequences to the proof of who asks. */
export class AccountChangeForm<Preview extends AccountChangePreview> {
  preview: Preview | 'loading' | 'failed' = 'loading'
  isAccepted = false
  password = ''
  /** By the proof that is on its way. */
  readonly asking = new Task<ProofKind>()

  private available: readonly AuthProvider[] = []

  constructor(
    private readonly change: AccountChange<Preview>,
    private readonly sources: Readonly<Partial<Record<AuthProvider, SignInSource>>>,
  ) {
    makeAutoObservable(this, {}, { autoBind: true, deep: false })
  }

  /** The ways to confirm who asks. Where Apple can, it is the only one: the account has to be freed from it. */
  get proofs(): readonly ProofKind[] {
    if (typeof this.preview !== 'object') return []
    const { reauth = proofKinds } = this.preview
    const offered = proofKinds.filter(
      (kind) => reauth.includes(kind) && (kind === 'PASSWORD' || this.available.includes(kind)),
    )
    return offered[0] === 'APPLE' ? ['APPLE'] : offered
  }

  start(): () => void {
    void this.loadPreview()
    void this.findSource('GOOGLE')
    void this.findSource('APPLE')
    return this.asking.leave
  }

  async loadPreview() {
    this.preview = 'loading'
    // What stood in the way may be gone.
    this.asking.error = undefined
    const preview = await this.change.preview().catch(() => 'failed' as const)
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
    return this.isAccepted && !this.asking.isRunning && (kind !== 'PASSWORD' || this.password !== '')
  }

  /** Answers whether it is done and the player was still here to be told. The device does its part in any case. */
  async submit(kind: ProofKind): Promise<boolean> {
    if (!this.canSubmit(kind)) return false
    let isAgreed = false
    const isHere = await this.asking.run(async () => {
      const proof = await this.prove(kind)
      if (!proof) return false
      await this.change.request(proof).catch(this.lookAgain)
      isAgreed = true
    }, kind)
    if (isAgreed) await this.change.conclude?.()
    return isHere
  }

  /** Something new may stand in the way. */
  private async lookAgain(error: unknown) {
    if (error instanceof AccountRefusal && error.blockers.length > 0) await this.loadPreview()
    throw error
  }

  /** Nothing when the player cancels at the provider. */
  private async prove(kind: ProofKind): Promise<IdentityProof | undefined> {
    if (kind === 'PASSWORD') return { password: this.password }
    const credential = await this.sources[kind]?.signIn(true)
    return credential && providerProof(kind, credential)
  }

  private async findSource(provider: AuthProvider) {
    const isAvailable = await this.sources[provider]?.isAvailable().catch(() => false)
    runInAction(() => {
      if (isAvailable) this.available = [...this.available, provider]
    })
  }
}
