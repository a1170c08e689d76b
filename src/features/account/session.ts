import { makeAutoObservable, reaction, runInAction } from 'mobx'
import { inTime } from '#core/alarm.ts'
import { provider } from '#core/container.ts'
import { type ApiClient, apiClientProvider } from '#core/net/api-client.ts'
import { isGuestTokenValid } from '#core/net/credentials/guest-credentials.ts'
import { apiErrorCode, isRefusedForGood } from '#core/net/failure.ts'
import { graphqlWsClientProvider } from '#core/net/realtime.ts'
import { type Reconnection, reconnectionProvider } from '#core/platform/reconnection.ts'
import { singleFlight } from '#core/single-flight.ts'
import {
  type AppHandoff,
  type AuthRepository,
  authRepositoryProvider,
  type ProviderLogin,
  type Registration,
  type SignIn,
} from './auth-repository.ts'
import { type LastPlayer, lastPlayerProvider } from './last-player.ts'
import type { UserSession } from './user-session.ts'
import type { Viewer } from './viewer.ts'

/** A guest waits this long for a token without a word, in milliseconds. */
export const guestLimit = 1500

/** The start waits this long for the backend's word on who is here, and for the rest of their settings, in milliseconds. */
const restoreLimit = 3000

/** Then it is asked again, also when nothing tells of a better connection. */
const retryPause = 15_000

/** Who is using the app: a signed-in player, a guest, or nobody. */
export class SessionController {
  viewer: Viewer | undefined
  /** The state of the last run has been restored, as far as it could be. */
  isReady = false
  isGuestActive = false
  private guestId: string | undefined
  /** The last sign-out was the server's doing. */
  sessionRevoked = false
  inviteRejected: string | undefined
  /** The device that the last sign-in pushed out. */
  evictedSession: UserSession | undefined

  /** A stored session waits for the backend's word on whose it is. */
  private isUnconfirmed = false
  private readonly confirm = singleFlight(() => this.confirmViewer())

  /** Several requests may be refused at once; the player is signed out once. */
  private readonly endSession = singleFlight(() => this.signOutLocally(true))

  constructor(
    private readonly repository: AuthRepository,
    private readonly api: ApiClient,
    private readonly disconnectRealtime: () => void,
    private readonly lastPlayer: Pick<LastPlayer, 'read' | 'keep'>,
    private readonly reconnection: Reconnection,
  ) {
    makeAutoObservable(this, {}, { autoBind: true, deep: false })
  }

  /** Names a guest too, who stays the same player when they get an account on this device. */
  get playerId(): string | undefined {
    return this.viewer?.id ?? (this.isGuestActive ? this.guestId : undefined)
  }

  /** Follows the server's word that the session is over, and asks for it again while it could not be had. */
  start(): () => void {
    const timer = setInterval(this.confirm, retryPause)
    const stops = [
      this.api.apiSessionTerminations.listen(this.endSession),
      this.reconnection.listen(this.confirm),
      this.api.guests.issued.listen(this.nameGuest),
      reaction(
        () => this.viewer,
        (viewer) => {
          void this.lastPlayer.keep(viewer).catch(logFailure('Keeping the last player failed'))
          if (viewer) void this.api.guests.dropTokenOf(viewer.id).catch(logFailure('Dropping the guest token failed'))
        },
      ),
    ]
    return () => {
      clearInterval(timer)
      for (const stop of stops) stop()
    }
  }

  /** What is done from now on counts for the guest whom the backend knows. */
  private nameGuest(id: string) {
    this.guestId = id
  }

  /** Takes up the session of the last run. Nothing that fails here keeps the app from starting. */
  async restoreSession(afterSignIn: () => Promise<unknown>) {
    try {
      if (await this.repository.hasStoredSession()) await this.restoreViewer()
      // On a slow line the rest of the account's settings comes while the app is open; a silent one is not waited for twice.
      const synced = this.viewer && afterSignIn().catch(logFailure('Auth success sync failed'))
      if (synced && !this.isUnconfirmed) await inTime(restoreLimit, synced)
    } catch (error) {
      logFailure('App initialization failed')(error)
    }
    const isGuest = await this.canRestoreGuest().catch(logFailure('Guest session restore failed'))
    const guest = isGuest ? await this.api.guests.loadGuestCredentials().catch(() => undefined) : undefined
    runInAction(() => {
      this.isGuestActive = isGuest === true
      this.guestId = guest?.guestId
      this.isReady = true
    })
  }

  async signInWithEmail(email: string, password: string) {
    await this.enter(await this.repository.login(email, password))
  }

  async signInWithProvider(login: ProviderLogin) {
    await this.enter(await this.repository.loginWithProvider(login))
  }

  async registerAccount(registration: Registration) {
    await this.enter(await this.repository.register(registration))
  }

  /** Goes on where the account has moved to. */
  async completeTransferSignIn(handoffCode: string) {
    await this.enter(await this.repository.completeRegionTransfer(handoffCode))
  }

  /** Goes on in the browser as who came from the app. */
  async signInFromApp(handoff: AppHandoff) {
    await this.enter(await this.repository.completeAppHandoff(handoff))
  }

  /** Lets somebody go on without an account, however long it takes; answers false when that cannot be now. */
  async continueAsGuest(): Promise<boolean> {
    const isPlayer = async () => this.viewer !== undefined || this.repository.hasStoredSession()
    try {
      if ((await isPlayer()) || !(await this.api.ensureSession())) return false
      // Who waited may have signed in meanwhile.
      if (await isPlayer()) return false
      await this.api.guests.setGuestLoginActive(true)
      const guest = await this.api.guests.loadGuestCredentials()
      runInAction(() => {
        this.isGuestActive = true
        this.guestId = guest?.guestId
        this.sessionRevoked = false
      })
      return true
    } catch (error) {
      logFailure('Guest login failed')(error)
      return false
    }
  }

  /** Confirms the player's address with a mailed code. */
  async verifyEmail(code: string) {
    const asked = this.viewer?.id
    const viewer = await this.repository.verifyEmail(code)
    runInAction(() => {
      if (this.viewer?.id === asked) this.viewer = viewer
    })
  }

  async refreshViewer() {
    const asked = this.viewer?.id
    try {
      const viewer = await this.repository.fetchViewer()
      runInAction(() => {
        if (this.viewer?.id === asked) this.viewer = viewer
      })
    } catch (error) {
      logFailure('refreshUser failed')(error)
    }
  }

  /** Whether the device still has what requests name the person here by. */
  async isStillKept(): Promise<boolean> {
    if (this.viewer) return this.repository.hasStoredSession()
    return !this.isGuestActive || (await this.api.guests.guestBearerToken()) !== undefined
  }

  /** Takes a record of the signed-in player that came with another answer. */
  replaceViewer(viewer: Viewer) {
    if (this.viewer?.id !== viewer.id) {
      throw new Error('Authoritative user payload does not match the active account')
    }
    this.viewer = viewer
  }

  /** Here it is over at once; the backend is told on the side. */
  async logout() {
    await this.repository.logout()
    await this.signOutLocally(false)
  }

  async logoutAllDevices() {
    await this.repository.logoutAllSessions()
    await this.signOutLocally(false)
  }

  /** Forgets who was here. The tokens are the caller's to clear, before. */
  async signOutLocally(revoked: boolean) {
    try {
      this.disconnectRealtime()
    } catch (error) {
      logFailure('Realtime disconnect failed')(error)
    }
    this.isUnconfirmed = false
    await this.deactivateGuestLogin()
    runInAction(() => {
      this.viewer = undefined
      this.isGuestActive = false
      this.sessionRevoked = revoked
    })
  }

  /** The player has read that the session was ended. */
  acknowledgeRevocation() {
    this.sessionRevoked = false
  }

  /** Whoever signed in by hand needs no word about it. */
  forgetEvictedSession() {
    this.evictedSession = undefined
  }

  /** Why the last invite code was not taken; told once. */
  takeInviteRejected(): string | undefined {
    const reason = this.inviteRejected
    this.inviteRejected = undefined
    return reason
  }

  /** What follows every successful sign-in. */
  private async enter({ viewer, evictedSession, inviteRejected }: SignIn) {
    this.isUnconfirmed = false
    await this.deactivateGuestLogin()
    runInAction(() => {
      this.viewer = viewer
      this.inviteRejected = inviteRejected
      this.evictedSession = evictedSession
      this.isGuestActive = false
      this.sessionRevoked = false
    })
  }

  /** Where the backend gives no answer, the last player stays signed in on this device. */
  private async restoreViewer() {
    this.isUnconfirmed = true
    await inTime(restoreLimit, this.confirm())
    if (this.viewer || !this.isUnconfirmed) return
    const viewer = await this.lastPlayer.read().catch(logFailure('Reading the last player failed'))
    runInAction(() => {
      if (this.isUnconfirmed) this.viewer ??= viewer
    })
  }

  /** Asks who the stored session belongs to, if nobody could say it yet. */
  private async confirmViewer() {
    if (!this.isUnconfirmed) return
    const before = this.viewer?.id
    try {
      const viewer = await this.repository.loginWithStoredTokens()
      runInAction(() => {
        if (!this.isUnconfirmed || this.viewer?.id !== before) return
        this.isUnconfirmed = false
        this.viewer = viewer
        this.isGuestActive = false
      })
    } catch (error) {
      logFailure('Stored-token login failed')(error)
      if (!isRefusedForGood(error) && apiErrorCode(error) !== 'UNAUTHENTICATED') return
      // Whoever is still shown here has nothing left to ask with.
      const isOver = this.viewer !== undefined && !(await this.repository.hasStoredSession())
      if (isOver && this.isUnconfirmed && this.viewer?.id === before) return this.signOutLocally(false)
      runInAction(() => {
        this.isUnconfirmed = false
      })
    }
  }

  private async canRestoreGuest(): Promise<boolean> {
    if (this.viewer || (await this.repository.hasStoredSession())) return false
    const guest = await this.api.guests.loadGuestCredentials()
    if (!guest?.loginActive) return false
    return isGuestTokenValid(guest) || (await inTime(guestLimit, this.api.ensureSession())) === true
  }

  private async deactivateGuestLogin() {
    await this.api.guests.setGuestLoginActive(false).catch(logFailure('Guest login deactivation failed'))
  }
}

/** Writes the text only: the error itself may hold a request with its credentials. */
function logFailure(what: string) {
  return (error: unknown): undefined => {
    console.warn(`${what}: ${error}\n${error instanceof Error ? error.stack : ''}`)
  }
}

export const sessionControllerProvider = provider((get) => {
  const api = get(apiClientProvider)
  return new SessionController(
    get(authRepositoryProvider),
    api,
    () => get(graphqlWsClientProvider).disconnect(),
    get(lastPlayerProvider),
    get(reconnectionProvider),
  )
})
