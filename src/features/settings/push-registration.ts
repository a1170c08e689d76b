import { makeAutoObservable, reaction, runInAction } from 'mobx'
import { provider } from '#core/container.ts'
import { jsonMapOrEmpty } from '#core/json.ts'
import { type ApiClient, apiClientProvider } from '#core/net/api-client.ts'
import { gql } from '#core/net/document.ts'
import { runGraphQlRequest } from '#core/net/request.ts'
import { type Lifecycle, lifecycleProvider } from '#core/platform/lifecycle.ts'
import { isPushAuthorized, type PushBridge, type PushState, pushBridgeProvider } from '#core/platform/push.ts'
import { type SessionController, sessionControllerProvider } from '#features/account/session.ts'

const registerPushDevice = gql`
  mutation registerPushDevice($input: RegisterPushDeviceInput!) { registerPushDevice(input: $input) { enabled } }`
const pushDeviceState = gql`query pushDeviceState { pushDeviceState { enabled } }`
const unregisterPushDevice = gql`mutation unregisterPushDevice { unregisterPushDevice { ok } }`

/** Tells the backend where the player's notifications go, as long as somebody is signed in and allows them. */
export class PushRegistration {
  /** As last heard from the device. */
  state: PushState | undefined
  isRegistered = false
  isSyncing = false

  private isActive = false
  private needsDisable = false
  private isAskedAgain = false

  constructor(
    private readonly api: ApiClient,
    private readonly bridge: PushBridge,
    private readonly session: Pick<SessionController, 'viewer'>,
    private readonly lifecycle: Lifecycle,
  ) {
    makeAutoObservable(this, {}, { autoBind: true, deep: false })
  }

  start(): () => void {
    const follow = () => void this.setActive(this.session.viewer !== undefined)
    const stops = [
      reaction(() => this.session.viewer?.id, follow, { fireImmediately: true }),
      this.lifecycle.listen((state) => state === 'resumed' && follow()),
      this.bridge.stateChanges.listen(() => this.isActive && void this.setActive(true)),
    ]
    return () => {
      for (const stop of stops) stop()
    }
  }

  /** Whoever calls while it runs is served by one more run after it. */
  async setActive(isActive: boolean): Promise<void> {
    this.needsDisable ||= this.isActive && !isActive
    this.isActive = isActive
    if (this.isSyncing) this.isAskedAgain = true
    else await this.run(this.synchronise)
  }

  /** What the player's tap in the settings does: only an iPhone lets the app itself ask. */
  requestPermission(): Promise<void> {
    return this.run(async () => {
      const { state } = this
      if (state?.provider !== 'APNS' || state.authorizationStatus !== 'NOT_DETERMINED') {
        return this.bridge.openSettings()
      }
      this.hear(await this.bridge.requestPermission())
      await this.synchronise()
    })
  }

  private async run(work: () => Promise<void>): Promise<void> {
    if (this.isSyncing) return
    this.isSyncing = true
    try {
      await work()
    } catch (error) {
      console.warn(`Push synchronization failed: ${error instanceof Error ? error.stack : error}`)
    } finally {
      runInAction(() => {
        this.isSyncing = false
      })
    }
    if (!this.isAskedAgain) return
    this.isAskedAgain = false
    await this.setActive(this.isActive)
  }

  private async synchronise(): Promise<void> {
    if (this.needsDisable) {
      this.needsDisable = false
      this.isRegistered = false
      await this.bridge.disable()
    }
    let state = await this.bridge.getState()
    this.hear(state)
    if (!this.isActive || !state.supported) return
    if (!isPushAuthorized(state)) return this.forgetDevice()
    if (!state.token) {
      state = await this.bridge.activateAuthorized()
      this.hear(state)
    }
    if (!this.isActive || !isPushAuthorized(state) || !state.token) return
    await runGraphQlRequest(this.api, registerPushDevice, {
      variables: { input: await this.describe(state) },
      parse: () => {},
    })
    runInAction(() => {
      this.isRegistered = this.isActive
    })
  }

  private hear(state: PushState) {
    this.state = state
    this.isRegistered = false
  }

  private async forgetDevice(): Promise<void> {
    const isKnown = await runGraphQlRequest(this.api, pushDeviceState, {
      parse: (value) => jsonMapOrEmpty(value).enabled === true,
    })
    if (isKnown && this.isActive) await runGraphQlRequest(this.api, unregisterPushDevice, { parse: () => {} })
  }

  private async describe(state: PushState) {
    const [appVersion, ...builds] = (await this.api.identity.load()).clientVersion.split('+')
    const { provider: pushProvider, environment, token, authorizationStatus, distributionChannel } = state
    return {
      provider: pushProvider,
      environment,
      token,
      authorizationStatus,
      appVersion,
      buildNumber: builds.at(-1) ?? '1',
      locale: Intl.DateTimeFormat().resolvedOptions().locale,
      distributionChannel,
    }
  }
}

export const pushRegistrationProvider = provider(
  (get) =>
    new PushRegistration(
      get(apiClientProvider),
      get(pushBridgeProvider),
      get(sessionControllerProvider),
      get(lifecycleProvider),
    ),
)
