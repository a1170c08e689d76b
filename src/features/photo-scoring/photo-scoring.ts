import { makeAutoObservable, runInAction } from 'mobx'
import { provider } from '#core/container.ts'
import { CurrentRun } from '#core/current-run.ts'
import { FormatError, readList, readMap } from '#core/json.ts'
import type { Sayable } from '#core/l10n/say.ts'
import { type ApiClient, apiClientProvider } from '#core/net/api-client.ts'
import { gql } from '#core/net/document.ts'
import { runGraphQlRequest } from '#core/net/request.ts'
import { parseUsageQuota, type UsageQuota, usageQuotaFields } from '#core/net/usage-quota.ts'
import type { ImagePicker, ImageWish } from '#core/platform/images.ts'
import { Task } from '#core/task.ts'
import type { LoadBoardPhoto, LoadedBoardPhoto } from './board-photo.ts'
import type { BoardQuad } from './board-quad.ts'

/** Those from `authorizing` to `result` wait for somebody who knows stones on photos. */
export type PhotoScoringPhase =
  | 'idle'
  | 'checkingEntitlement'
  | 'ready'
  | 'quotaExhausted'
  | 'quotaUnavailable'
  | 'recognizing'
  | 'authorizing'
  | 'editing'
  | 'markingDead'
  | 'result'
  | 'unavailable'

const busyPhases: readonly PhotoScoringPhase[] = ['checkingEntitlement', 'recognizing', 'authorizing']
const phasesWithWork: readonly PhotoScoringPhase[] = ['recognizing', 'authorizing', 'editing', 'markingDead']

type PhotoSource = ImageWish['source']

/** Finds the stones on a photo whose corners are known. */
export type BoardRecognizer = (photo: LoadedBoardPhoto, quad: BoardQuad) => Promise<never>

export class BoardRecognizerUnavailableException extends Error {
  override name = 'BoardRecognizerUnavailableException'
  constructor() {
    super('The production photo board recognition model is unavailable')
  }
}

/** There is no model yet that knows stones on photos. */
export const boardRecognizerProvider = provider<BoardRecognizer>(
  () => () => Promise.reject(new BoardRecognizerUnavailableException()),
)

const resourceCode = 'PHOTO_BOARD_SCORING'
const membership = gql`query membership { membership { tier quotas { ${usageQuotaFields} } } }`

export interface PhotoQuota extends UsageQuota {
  readonly isGuest: boolean
}

export type ReadPhotoQuota = () => Promise<PhotoQuota>

const readPhotoQuota = (api: ApiClient) => () =>
  runGraphQlRequest(api, membership, {
    parse(value) {
      const { tier, quotas: listed } = readMap(value)
      const quotas = readList(listed, 'quotas').map(parseUsageQuota)
      const [quota, ...more] = quotas.filter((one) => one.resourceCode === resourceCode)
      if (!quota || more.length) throw new FormatError(`Not one quota of ${resourceCode}`)
      return { ...quota, isGuest: tier === 'GUEST' }
    },
  })

export const photoQuotaProvider = provider<ReadPhotoQuota>((get) => readPhotoQuota(get(apiClientProvider)))

/** From a photo of a finished game to its board, as far as that goes. */
export class PhotoScoring {
  phase: PhotoScoringPhase = 'idle'
  quota: PhotoQuota | undefined
  photo: LoadedBoardPhoto | undefined
  readonly picking = new Task<PhotoSource>()
  /** Where the last photo was to come from. */
  source: PhotoSource | undefined
  private readonly runs = new CurrentRun()

  constructor(
    private readonly playerId: string | undefined,
    private readonly readQuota: ReadPhotoQuota,
    private readonly images: ImagePicker,
    private readonly read: LoadBoardPhoto,
    private readonly recognize: BoardRecognizer,
  ) {
    makeAutoObservable(this, {}, { autoBind: true, deep: false })
  }

  start(): () => void {
    void this.loadQuota().then(this.recover)
    return () => {
      this.picking.leave()
      this.runs.cancel()
    }
  }

  get isBusy(): boolean {
    return busyPhases.includes(this.phase) || this.picking.isRunning
  }

  get canPick(): boolean {
    return this.phase === 'ready' && !this.picking.isRunning
  }

  /** Whether leaving would lose something. */
  get isUnderWay(): boolean {
    return this.photo !== undefined || phasesWithWork.includes(this.phase)
  }

  get status(): Sayable {
    const { phase, quota } = this
    if (phase === 'recognizing') return 'recognizingTheBoardOnDevice'
    if (phase === 'authorizing') return 'confirmingThisUse'
    if (phase === 'unavailable') return 'theRecognitionModelIsNotReady'
    if (phase === 'quotaUnavailable') return 'usageCouldNotBeConfirmedTry'
    if (!this.playerId) return 'signInToScoreAPhoto'
    if (phase === 'quotaExhausted') {
      return quota && quota.mode !== 'NONE' ? 'noPhotoScoringUsesRemainToday' : 'signInToScoreAPhoto'
    }
    const { remaining, limit } = quota ?? {}
    if (remaining === undefined) return 'photographAFinished19x19GameConfirm'
    return (texts) => (limit === undefined ? texts.xUsesLeftToday(remaining) : texts.xXUsesLeftToday(remaining, limit))
  }

  async loadQuota(): Promise<void> {
    if (!this.playerId) return
    const isCurrent = this.runs.begin()
    this.phase = 'checkingEntitlement'
    const quota = await this.readQuota().catch(() => undefined)
    runInAction(() => {
      if (!isCurrent()) return
      this.quota = quota
      this.phase = quota ? this.phaseByQuota : 'quotaUnavailable'
    })
  }

  private get phaseByQuota(): PhotoScoringPhase {
    const { isGuest, mode, limit, remaining = 0 } = this.quota ?? {}
    const isReady = !isGuest && mode === 'LIMITED' && limit !== undefined && remaining >= 1
    return isReady ? 'ready' : 'quotaExhausted'
  }

  pick(source: PhotoSource) {
    return this.load(() => this.images.pick({ source }), source)
  }

  /** Goes on with a photo that was taken before the app was closed. */
  private async recover() {
    const { images, canPick } = this
    if (canPick && images.recover) await this.load(() => images.recover!())
  }

  private load(find: () => Promise<File | undefined>, source?: PhotoSource) {
    this.source = source
    return this.picking.run(async () => {
      const file = await find()
      const photo = file && (await this.read(file))
      runInAction(() => {
        this.photo = photo
      })
    }, source)
  }

  dropPhoto() {
    this.photo = undefined
  }

  async confirmCorners(quad: BoardQuad): Promise<void> {
    const photo = this.photo!
    const isCurrent = this.runs.begin()
    this.photo = undefined
    this.phase = 'recognizing'
    await this.recognize(photo, quad).catch(() => {})
    runInAction(() => {
      if (isCurrent()) this.phase = 'unavailable'
    })
  }

  /** Back to the beginning, with nothing kept. */
  restart() {
    this.runs.cancel()
    this.photo = undefined
    this.phase = this.phaseByQuota
  }
}
