import { makeAutoObservable, runInAction } from 'mobx'
import type { ClientIdentity } from '#core/net/client-identity.ts'
import type { AuthRepository } from './auth-repository.ts'
import type { SessionController } from './session.ts'
import type { UserSession } from './user-session.ts'

/** Labels that only name a platform. */
const namelessLabels = ['', 'android', 'ios', 'macos', 'windows', 'web', 'unknown']

/** The devices on which the player is signed in. */
export class SignedInDevices {
  /** This device first, then the latest used. */
  sessions: readonly UserSession[] = []
  loading = false
  /** The last list did not come. */
  loadFailed = false
  /** A device is being signed out. */
  busy = false

  private thisDeviceName = ''

  constructor(
    private readonly accounts: Pick<AuthRepository, 'mySessions' | 'revokeMySession'>,
    private readonly session: Pick<SessionController, 'logoutAllDevices'>,
    private readonly identity: Pick<ClientIdentity, 'load'>,
  ) {
    makeAutoObservable(this, {}, { autoBind: true, deep: false })
  }

  async loadSessions() {
    this.loading = true
    this.loadFailed = false
    try {
      const [sessions, { displayName }] = await Promise.all([this.accounts.mySessions(), this.identity.load()])
      runInAction(() => {
        this.thisDeviceName = displayName
        this.sessions = sessions.toSorted(
          (a, b) => Number(b.current) - Number(a.current) || b.lastSeenAt.getTime() - a.lastSeenAt.getTime(),
        )
      })
    } catch {
      runInAction(() => {
        this.loadFailed = true
      })
    } finally {
      runInAction(() => {
        this.loading = false
      })
    }
  }

  sessionDisplayName({ deviceLabel, current }: UserSession): string {
    const isNameless = namelessLabels.includes(deviceLabel.trim().toLowerCase())
    return (current && isNameless && this.thisDeviceName) || deviceLabel
  }

  /** Answers whether it worked; so does the next. */
  signOutDevice({ id }: UserSession): Promise<boolean> {
    return this.act(async () => {
      await this.accounts.revokeMySession(id)
      await this.loadSessions()
    })
  }

  signOutEverywhere(): Promise<boolean> {
    return this.act(() => this.session.logoutAllDevices())
  }

  private async act(action: () => Promise<void>): Promise<boolean> {
    if (this.busy) return true
    this.busy = true
    try {
      await action()
      return true
    } catch {
      return false
    } finally {
      runInAction(() => {
        this.busy = false
      })
    }
  }
}
