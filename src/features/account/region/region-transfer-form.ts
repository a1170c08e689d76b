import { makeAutoObservable, runInAction } from 'mobx'
import type { RegionEndpoints } from '#core/net/endpoints.ts'
import { type IdentityProof, providerProof } from '../identity-proof.ts'
import type { SignInSource } from '../provider-sources.ts'
import { RegionTransferException, type RegionTransferPrecheck, type RegionTransferService } from './region-transfer.ts'

type Transfers = Pick<RegionTransferService, 'regionTransferPrecheck' | 'requestRegionTransfer'>

/** The player's decision to move the account, from the consequences to the proof of who asks. */
export class RegionTransferForm {
  precheck: RegionTransferPrecheck | 'loading' | 'failed' = 'loading'
  isAccepted = false
  password = ''
  isGoogleAvailable = false
  /** Which proof is on its way; everything else waits. */
  busy: 'password' | 'google' | undefined
  refusal: RegionTransferException | undefined

  constructor(
    readonly target: RegionEndpoints,
    private readonly transfers: Transfers,
    private readonly google: SignInSource,
  ) {
    makeAutoObservable(this, {}, { autoBind: true, deep: false })
  }

  get canSubmit(): boolean {
    return this.isAccepted && !this.busy
  }

  get canSubmitPassword(): boolean {
    return this.canSubmit && this.password !== ''
  }

  async open() {
    const [isGoogleAvailable] = await Promise.all([this.google.isAvailable().catch(() => false), this.loadPrecheck()])
    runInAction(() => {
      this.isGoogleAvailable = isGoogleAvailable
    })
  }

  async loadPrecheck() {
    this.precheck = 'loading'
    const precheck = await this.transfers.regionTransferPrecheck(this.target.id).catch(() => 'failed' as const)
    runInAction(() => {
      this.precheck = precheck
    })
  }

  setAccepted(isAccepted: boolean) {
    this.isAccepted = isAccepted
  }

  setPassword(password: string) {
    this.password = password
  }

  async submitPassword() {
    const { password } = this
    if (this.canSubmitPassword) await this.submit('password', async () => ({ password }))
  }

  async submitGoogle() {
    if (!this.canSubmit) return
    await this.submit('google', async () => {
      const credential = await this.google.signIn(true)
      return credential && providerProof('GOOGLE', credential)
    })
  }

  /** Once the backend has agreed, the app leaves for the page that waits for the move. */
  private async submit(busy: 'password' | 'google', prove: () => Promise<IdentityProof | undefined>) {
    this.busy = busy
    this.refusal = undefined
    try {
      const proof = await prove()
      if (proof) await this.transfers.requestRegionTransfer(this.target, proof)
    } catch (error) {
      const refusal = error instanceof RegionTransferException ? error : new RegionTransferException('UNKNOWN')
      if (refusal.blockers.length > 0) await this.loadPrecheck()
      runInAction(() => {
        this.refusal = refusal
      })
    } finally {
      runInAction(() => {
        this.busy = undefined
      })
    }
  }
}
