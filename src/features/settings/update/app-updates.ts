import { makeAutoObservable, runInAction } from 'mobx'
import { clamp } from '#core/clamp.ts'
import { provider } from '#core/container.ts'
import { fileReceiverProvider } from '#core/engine/weights/file-receiver.ts'
import { FormatError, jsonMapOrEmpty, optionalNumber } from '#core/json.ts'
import { type ApiClient, apiClientProvider } from '#core/net/api-client.ts'
import type { UpgradeRequirement } from '#core/net/failure.ts'
import { type NativeChannel, nativeChannelsProvider } from '#core/platform/channels.ts'
import { type Distribution, type DistributionInfo, distributionProvider } from '#core/platform/distribution.ts'
import { filesProvider } from '#core/platform/files.ts'
import { type Lifecycle, lifecycleProvider } from '#core/platform/lifecycle.ts'
import { openOutsideProvider } from '#core/platform/outside.ts'
import { type Preferences, preferencesProvider } from '#core/platform/preferences.ts'
import { InstallPermissionRequired, PackageFiles } from './package-files.ts'
import {
  type DirectRelease,
  isWebsiteInstall,
  packageAddresses,
  ReleaseService,
  type StoreRelease,
  storePlatforms,
} from './releases.ts'
import { decideStoreUpdate, StoreFlow, type StoreUpdate } from './store-flow.ts'

export type AppUpdatePhase =
  | 'idle'
  | 'checking'
  | 'noUpdate'
  | 'available'
  | 'downloading'
  | 'readyToInstall'
  | 'awaitingInstallPermission'
  | 'storeAvailable'
  | 'storeDownloading'
  | 'storeReadyToRestart'
  /** Neither from a store nor from the website. */
  | 'unsupported'
  | 'failed'

const deferredReleaseKey = 'app_update.deferred_release_id'
const deferredAtKey = 'app_update.deferred_at_ms'

const minute = 60_000
const hour = 60 * minute
const day = 24 * hour

const resting: readonly AppUpdatePhase[] = ['idle', 'noUpdate', 'available', 'storeAvailable', 'unsupported', 'failed']
const directPhases: readonly AppUpdatePhase[] = [
  'available',
  'downloading',
  'readyToInstall',
  'awaitingInstallPermission',
  'failed',
]

const isSince = (time: number | undefined, limit: number) =>
  time !== undefined && Date.now() >= time && Date.now() - time < limit

const releaseKeyOf = ({ release, play }: StoreUpdate) =>
  (release.isAvailable && release.releaseId) || `play:${play?.availableVersionCode ?? 0}`

/** Keeps the app up to date, by the way it came onto the device. */
export class AppUpdates {
  phase: AppUpdatePhase = 'idle'
  info: DistributionInfo | undefined
  release: DirectRelease | undefined
  store: StoreUpdate | undefined
  /** Of the download that runs, from 0 to 1. */
  progress = 0
  error: unknown
  /** The backend no longer serves this build. */
  upgrade: UpgradeRequirement | undefined

  /** A language tag, for the notes of releases. */
  private locale = ''
  private isPromptDue = false
  private isStoreBusy = false
  private checkedAt: number | undefined
  private lookedAt: number | undefined

  constructor(
    private readonly api: ApiClient,
    private readonly releases: ReleaseService,
    private readonly packages: PackageFiles,
    private readonly flow: StoreFlow,
    private readonly storeEvents: NativeChannel,
    private readonly distribution: Distribution,
    private readonly preferences: Preferences,
    private readonly lifecycle: Lifecycle,
  ) {
    makeAutoObservable<this, 'checkedAt' | 'lookedAt'>(
      this,
      { checkedAt: false, lookedAt: false },
      { autoBind: true, deep: false },
    )
  }

  start(): () => void {
    const stops = [
      this.api.apiClientUpgrade.listen((upgrade) => void this.requireUpgrade(upgrade)),
      this.lifecycle.listen((state) => state === 'resumed' && void this.lookIfDue()),
      this.storeEvents.listen((_, event) => this.hearStore(event)),
    ]
    if (this.api.requiredUpgrade) void this.requireUpgrade(this.api.requiredUpgrade)
    else void this.lookIfDue()
    return () => {
      for (const stop of stops) stop()
    }
  }

  /** What the player has to be asked now. */
  get prompt(): 'direct' | 'store' | 'upgrade' | undefined {
    const { phase, isPromptDue } = this
    if (this.release) return isPromptDue && directPhases.includes(phase) ? 'direct' : undefined
    if (this.store) {
      return isPromptDue && (phase === 'storeAvailable' || phase === 'storeReadyToRestart') ? 'store' : undefined
    }
    const isFromStore = this.info !== undefined && this.info.channel in storePlatforms
    return this.upgrade && !isFromStore && phase !== 'checking' && phase !== 'idle' ? 'upgrade' : undefined
  }

  /** Nobody goes on without it. */
  get isForced(): boolean {
    return this.upgrade !== undefined || this.release?.isForced === true || this.store?.isForced === true
  }

  get isBusy(): boolean {
    return this.phase === 'checking' || this.phase === 'downloading' || this.phase === 'storeDownloading'
  }

  setLocale(tag: string) {
    this.locale = tag
  }

  async loadInfo(): Promise<void> {
    const info = this.info ?? (await this.distribution.read().catch(() => undefined))
    runInAction(() => {
      this.info = info
    })
  }

  /** Once an hour, unless the player is being asked already. */
  private async lookIfDue() {
    const isAsked = this.isPromptDue && (this.release !== undefined || this.store !== undefined)
    if (isAsked || !resting.includes(this.phase) || isSince(this.lookedAt, hour)) return
    this.lookedAt = Date.now()
    await this.check()
  }

  /** Looks for a newer release; `isWanted` when the player has asked. What is a minute old still holds. */
  async check(isWanted = false): Promise<void> {
    if (this.isBusy || this.isStoreBusy) return
    if (isSince(this.checkedAt, minute) && this.phase !== 'failed') {
      this.isPromptDue ||= isWanted
      return
    }
    this.checkedAt = Date.now()
    this.reset()
    try {
      const info = await this.distribution.read()
      runInAction(() => {
        this.info = info
      })
      if (info.channel in storePlatforms) await this.checkStore(info, isWanted)
      else if (isWebsiteInstall(info)) await this.checkWebsite(info, isWanted)
      else this.become('unsupported')
    } catch (error) {
      this.fail(error)
    }
  }

  private reset() {
    this.phase = 'checking'
    this.error = undefined
    this.release = undefined
    this.store = undefined
    this.isPromptDue = false
    this.progress = 0
  }

  private async checkWebsite(info: DistributionInfo, isWanted: boolean) {
    const release = await this.releases.direct(info)
    const isDue = release && (await this.isDue(release.releaseId, release.isForced || isWanted))
    runInAction(() => {
      this.release = release
      this.phase = release ? 'available' : 'noUpdate'
      this.isPromptDue = isDue === true
    })
    if (isDue && release?.autoDownload) void this.download()
  }

  private async checkStore(info: DistributionInfo, isWanted: boolean) {
    let error: unknown
    const release = await this.releases.store(info, this.locale).catch((failure: unknown): StoreRelease => {
      error = failure
      return { isAvailable: false, isForced: false }
    })
    const play = info.channel === 'GOOGLE_PLAY' ? await this.flow.playUpdate() : undefined
    const isLoaded = play?.installStatus === 'DOWNLOADED'
    const decision =
      decideStoreUpdate(info, release, this.upgrade !== undefined, play) ??
      (isLoaded ? { isForced: false, action: 'playFlexible' as const } : undefined)
    if (!decision) return error === undefined ? this.become('noUpdate') : this.fail(error)
    const store: StoreUpdate = { ...decision, channel: info.channel, release, play }
    const isDue = await this.isDue(releaseKeyOf(store), store.isForced || isLoaded || isWanted)
    runInAction(() => {
      this.store = store
      this.phase = isLoaded ? 'storeReadyToRestart' : 'storeAvailable'
      this.isPromptDue = isDue
    })
  }

  /** A release that was put off is not spoken of for a day. */
  private async isDue(releaseKey: string, isPressing: boolean): Promise<boolean> {
    if (isPressing || this.upgrade) return true
    const [deferred, at] = await Promise.all([
      this.preferences.readText(deferredReleaseKey),
      this.preferences.readNumber(deferredAtKey),
    ])
    return deferred !== releaseKey || !isSince(at, day)
  }

  private async requireUpgrade(upgrade: UpgradeRequirement) {
    const isNews = this.upgrade === undefined
    this.upgrade = upgrade
    const isOffered = this.release ? directPhases.includes(this.phase) : this.store?.isForced === true
    if (isOffered) this.isPromptDue = true
    // Every refused request says it again, the check's own too.
    else if (!isSince(this.checkedAt, minute) && (isNews || this.phase !== 'unsupported')) await this.check(true)
  }

  /** However the player closes the question, they are asked again another day. */
  async putOff(): Promise<void> {
    const key = this.store ? releaseKeyOf(this.store) : this.release?.releaseId
    if (this.isForced || !key) return
    this.isPromptDue = false
    await this.preferences.write(deferredReleaseKey, key)
    await this.preferences.write(deferredAtKey, Date.now())
  }

  async download(): Promise<void> {
    const { release } = this
    if (!release || this.phase === 'downloading') return
    this.phase = 'downloading'
    this.error = undefined
    this.progress = 0
    try {
      await this.packages.fetch(release, packageAddresses(this.api.region.value.apiOrigin), this.advance)
      this.become('readyToInstall')
    } catch (error) {
      this.fail(error)
    }
  }

  private advance(share: number) {
    this.progress = share
  }

  /** Hands the package to the system, if the backend still stands by it. */
  async install(): Promise<void> {
    const { release } = this
    if (!release || (this.phase !== 'readyToInstall' && this.phase !== 'awaitingInstallPermission')) return
    this.error = undefined
    try {
      const published = await this.releases.direct(await this.distribution.read())
      if (published?.releaseId !== release.releaseId || published.checksumSha256 !== release.checksumSha256) {
        await this.packages.remove(release)
        throw new FormatError('App update is no longer published')
      }
      await this.packages.install(release)
      this.become('readyToInstall')
    } catch (error) {
      if (error instanceof InstallPermissionRequired) this.become('awaitingInstallPermission')
      else this.fail(error)
    }
  }

  /** Leads to the store, or lets it load the update while the player goes on. */
  async openStore(): Promise<void> {
    const { store } = this
    if (!store || this.isStoreBusy) return
    this.isStoreBusy = true
    this.error = undefined
    this.progress = 0
    try {
      const outcome = await this.flow.launch(store)
      runInAction(() => {
        const isLoading = store.action === 'playFlexible' && outcome === 'accepted'
        if (isLoading && this.phase !== 'storeReadyToRestart') {
          this.phase = 'storeDownloading'
          this.isPromptDue = false
        }
        if (outcome === 'failed') this.error = outcome
      })
    } finally {
      runInAction(() => {
        this.isStoreBusy = false
      })
    }
  }

  async restart(): Promise<void> {
    if (this.phase !== 'storeReadyToRestart') return
    await this.flow.complete().catch((error: unknown) =>
      runInAction(() => {
        this.error = error
      }),
    )
  }

  private hearStore(event: unknown) {
    const { status, bytesDownloaded, totalBytesToDownload } = jsonMapOrEmpty(event)
    const { phase } = this
    if (status === 'PENDING' || status === 'DOWNLOADING') {
      if (phase !== 'storeAvailable' && phase !== 'storeDownloading') return
      const total = optionalNumber(totalBytesToDownload) ?? 0
      this.phase = 'storeDownloading'
      this.progress = total > 0 ? clamp((optionalNumber(bytesDownloaded) ?? 0) / total) : 0
    } else if (status === 'DOWNLOADED' && this.store) {
      this.phase = 'storeReadyToRestart'
      this.progress = 1
      this.isPromptDue = true
    } else if ((status === 'FAILED' || status === 'CANCELED') && phase === 'storeDownloading') {
      this.phase = 'storeAvailable'
      this.progress = 0
      if (status === 'FAILED') this.error = status
    }
  }

  private become(phase: AppUpdatePhase) {
    this.phase = phase
  }

  private fail(error: unknown) {
    this.phase = 'failed'
    this.error = error
  }
}

export const appUpdatesProvider = provider((get) => {
  const channels = get(nativeChannelsProvider)
  const update = channels.channel('net.kaloran.app/update')
  return new AppUpdates(
    get(apiClientProvider),
    new ReleaseService(get(apiClientProvider)),
    new PackageFiles(get(filesProvider), get(fileReceiverProvider), update),
    new StoreFlow(channels.channel('net.kaloran.app/store_update'), update, get(openOutsideProvider)),
    channels.channel('net.kaloran.app/store_update/events'),
    get(distributionProvider),
    get(preferencesProvider),
    get(lifecycleProvider),
  )
})
