import { makeAutoObservable } from 'mobx'
import type { ClientIdentity } from '#core/net/client-identity.ts'
import { Task } from '#core/task.ts'
import type { AuthRepository } from '../auth-repository.ts'
import type { SessionController } from '../session.ts'
import type { UserSession } from '../user-session.ts'

/** Labels that only name a platform. */
const namelessLabels = ['', 'android', 'ios', 'macos', 'windows', 'web', 'unknown']

/** Where the player is signed in: this device first, then the latest used. */
export async function signedInDevices(
  accounts: Pick<AuthRepository, 'mySessions'>,
  identity: Pick<ClientIdentity, 'load'>,
): Promise<readonly UserSession[]> {
  const [sessions, { displayName }] = await Promise.all([accounts.mySessions(), identity.load()])
  return sessions
    .toSorted((a, b) => Number(b.current) - Number(a.current) || b.lastSeenAt.getTime() - a.lastSeenAt.getTime())
    .map((session) => {
      const isNameless = namelessLabels.includes(session.deviceLabel.trim().toLowerCase())
      return session.current && isNameless && displayName ? { ...session, deviceLabel: displayName } : session
    })
}

/** Signs out devices, one at a time. */
export class DeviceSignOut {
  readonly working = new Task()

  constructor(
    private readonly accounts: Pick<AuthRepository, 'revokeMySession'>,
    private readonly session: Pick<SessionController, 'logoutAllDevices'>,
  ) {
    makeAutoObservable(this, {}, { autoBind: true, deep: false })
  }

  start(): () => void {
    return this.working.leave
  }

  /** Answers whether it worked; so does the next. */
  signOutDevice({ id }: UserSession): Promise<boolean> {
    return this.working.run(() => this.accounts.revokeMySession(id))
  }

  signOutEverywhere(): Promise<boolean> {
    return this.working.run(() => this.session.logoutAllDevices())
  }
}
