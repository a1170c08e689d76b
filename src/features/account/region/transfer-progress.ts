import { makeAutoObservable, runInAction } from 'mobx'
import type { CurrentRegionEndpoints } from '#core/net/endpoints.ts'
import { apiErrorCode } from '#core/net/request.ts'
import type { SessionController } from '../session.ts'
import type { PendingRegionTransfer } from './pending-transfer.ts'
import type { RegionTransferService, RegionTransferStatus } from './region-transfer.ts'

const pollInterval = 2000

/** Follows the account on its way, and signs the player in where it arrives. */
export class RegionTransferProgress {
  status: RegionTransferStatus | undefined
  /** Why the account stayed where it was. */
  failureCode: string | undefined
  isLeaving = false

  /** Runs while there is something to follow and somebody to see it. */
  private timer: ReturnType<typeof setInterval> | undefined
  private isAsking = false

  constructor(
    private readonly pending: PendingRegionTransfer,
    private readonly transfers: Pick<RegionTransferService, 'regionTransferStatus'>,
    private readonly session: Pick<SessionController, 'completeTransferSignIn' | 'logout'>,
    private readonly region: Pick<CurrentRegionEndpoints, 'apply'>,
  ) {
    makeAutoObservable<RegionTransferProgress, 'timer' | 'isAsking'>(
      this,
      { timer: false, isAsking: false },
      { autoBind: true, deep: false },
    )
  }

  get isFollowing(): boolean {
    return this.pending.statusToken !== undefined && this.failureCode === undefined
  }

  start(): () => void {
    if (this.isFollowing) {
      this.timer = setInterval(this.poll, pollInterval)
      void this.poll()
    }
    return this.stop
  }

  /**
   * Leaves the account to itself. It may still be locked: then it refuses this very sign-out, which would lead back here
   * if the move were forgotten first.
   */
  async signInAgain() {
    if (this.isLeaving) return
    this.isLeaving = true
    await this.end()
  }

  private stop() {
    clearInterval(this.timer)
    this.timer = undefined
  }

  private async poll() {
    const { statusToken } = this.pending
    if (this.isAsking || statusToken === undefined) return
    this.isAsking = true
    try {
      const status = await this.transfers.regionTransferStatus(statusToken)
      if (this.timer !== undefined) await this.follow(status)
    } catch (error) {
      // A move that the backend has forgotten ended long ago. Everything else may be better at the next try.
      if (apiErrorCode(error) === 'TRANSFER_NOT_FOUND') await this.end()
    } finally {
      this.isAsking = false
    }
  }

  private async follow(status: RegionTransferStatus) {
    runInAction(() => {
      this.status = status
      if (status.phase === 'failed') this.failureCode = status.errorCode ?? 'UNKNOWN'
    })
    if (status.phase === 'done' || status.phase === 'failed') this.stop()
    if (status.phase === 'done') await this.arrive(status)
  }

  private async arrive({ targetRegion = this.pending.target, handoffCode }: RegionTransferStatus) {
    try {
      if (targetRegion) await this.region.apply(targetRegion)
      if (!handoffCode) throw new Error('no handoff code')
      await this.session.completeTransferSignIn(handoffCode)
      await this.pending.clearPendingTransfer()
    } catch (error) {
      console.warn(`Signing in at the new region failed: ${error}`)
      await this.end()
    }
  }

  /** Signs out; the player finds the account again by signing in. */
  private async end() {
    this.stop()
    await this.session.logout().catch(() => {})
    await this.pending.clearPendingTransfer()
  }
}
