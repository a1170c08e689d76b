import { makeAutoObservable, runInAction } from 'mobx'
import { provider } from '#core/container.ts'
import { type CurrentRegionEndpoints, currentRegionEndpoints } from '#core/net/endpoints.ts'
import { isOffline } from '#core/net/explain.ts'
import { apiErrorCode } from '#core/net/failure.ts'
import { type SessionController, sessionControllerProvider } from '../session.ts'
import { type PendingRegionTransfer, pendingRegionTransferProvider } from './pending-transfer.ts'
import {
  type RegionTransferService,
  type RegionTransferStatus,
  regionTransferServiceProvider,
} from './region-transfer.ts'

const pollInterval = 2000

/** Follows the account on its way, and signs the player in where it arrives. */
export class RegionTransferProgress {
  /** False when nothing can be followed (another device has started the move) or the move has failed. */
  isFollowing = false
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

  /** For as long as the page that waits is shown. It may be opened anew on the very last step, which is taken once. */
  start(): () => void {
    this.stop()
    this.isFollowing = this.pending.statusToken !== undefined
    this.status = undefined
    this.failureCode = undefined
    this.isLeaving = false
    if (!this.isFollowing) return () => {}
    const timer = setInterval(this.poll, pollInterval)
    this.timer = timer
    void this.poll()
    return () => {
      if (this.timer === timer) this.stop()
    }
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
      if (status.phase !== 'failed') return
      this.isFollowing = false
      this.failureCode = status.errorCode ?? 'UNKNOWN'
    })
    if (status.phase === 'failed') this.stop()
    if (status.phase === 'done') await this.arrive(status)
  }

  private async arrive({ targetRegion = this.pending.target, handoffCode }: RegionTransferStatus) {
    try {
      if (targetRegion) await this.region.apply(targetRegion)
      if (!handoffCode) throw new Error('no handoff code')
      await this.session.completeTransferSignIn(handoffCode)
      this.stop()
      await this.pending.clearPendingTransfer()
    } catch (error) {
      // The answer alone may be lost. The region lets this device in once more, so the next poll tries again.
      if (isOffline(error)) return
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

export const regionTransferProgressProvider = provider(
  (get) =>
    new RegionTransferProgress(
      get(pendingRegionTransferProvider),
      get(regionTransferServiceProvider),
      get(sessionControllerProvider),
      get(currentRegionEndpoints),
    ),
)
