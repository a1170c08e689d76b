import { makeAutoObservable, runInAction } from 'mobx'
import { CurrentRun } from '#core/current-run.ts'
import type { EngineTable } from '#core/engine/table.ts'
import { TimeLimitError } from '#core/engine/time-limit.ts'
import type { GameRule } from '#core/go/rules.ts'
import { apiErrorCode } from '#core/net/failure.ts'
import { acceptsAnalysis } from '../accept-review.ts'
import type { ReviewAnalysis } from '../analysis.ts'
import type { GameAnalysisResult } from '../analysis-result.ts'
import { type AnalysisJob, follow, type GameAnalyses, type ReviewMode } from '../analysis-service.ts'
import { reviewOnDevice } from '../device-review.ts'
import type { ReviewShelf } from '../kept-review.ts'
import type { ReviewedGame } from '../reviewed-game.ts'
import { readServerReview } from '../server-review.ts'

export type AnalysisFailure =
  'quotaExhausted' | 'concurrencyLimit' | 'retryExhausted' | 'timeout' | 'serviceUnavailable' | 'unknown'

const failures: Readonly<Record<string, AnalysisFailure>> = {
  RESOURCE_QUOTA_EXHAUSTED: 'quotaExhausted',
  ANALYSIS_CONCURRENCY_LIMIT: 'concurrencyLimit',
  ANALYSIS_RETRY_EXHAUSTED: 'retryExhausted',
  ANALYSIS_TIMEOUT: 'timeout',
  KATAGO_TIMEOUT: 'timeout',
  TIMEOUT: 'timeout',
  SERVICE_UNAVAILABLE: 'serviceUnavailable',
  WORKER_UNAVAILABLE: 'serviceUnavailable',
  KATAGO_UNAVAILABLE: 'serviceUnavailable',
  AI_TASK_FAILED: 'serviceUnavailable',
  LEASE_EXPIRED: 'serviceUnavailable',
  ANALYSIS_SPEC_UNAVAILABLE: 'serviceUnavailable',
  ANALYSIS_CHARGE_CONFIRMATION_REQUIRED: 'serviceUnavailable',
  ANALYSIS_ENGINE_FINGERPRINT_MISSING: 'serviceUnavailable',
  ANALYSIS_SOURCE_CHANGED: 'serviceUnavailable',
  ANALYSIS_SOURCE_MISMATCH: 'serviceUnavailable',
  ANALYSIS_SPEC_REVISION_MISMATCH: 'serviceUnavailable',
  ANALYSIS_RESULT_SCHEMA_MISMATCH: 'serviceUnavailable',
  ANALYSIS_RESULT_INVALID: 'serviceUnavailable',
  ANALYSIS_RESULT_TOO_LARGE: 'serviceUnavailable',
  TASK_ENQUEUE_FAILED: 'serviceUnavailable',
}

const failureOf = (code: string | undefined): AnalysisFailure => failures[code?.toUpperCase() ?? ''] ?? 'unknown'

const firstPauseMs = 3000
const longestPauseMs = 5000
/** So long the page waits for a job that comes no further. */
const patienceMs = 180_000

interface AnalysisServices {
  /** Missing for games that the server doesn't keep. */
  readonly analyses?: GameAnalyses | undefined
  /** For what this device finds instead. */
  readonly shelf?: ReviewShelf | undefined
  readonly table: EngineTable
}

interface Rules {
  readonly rules: GameRule
  readonly komi: number
}

/** How a game comes to be analysed: by the server, which may know it already, or by this device. */
export class GameAnalysis {
  state: 'idle' | 'lookingUp' | 'requesting' | 'queued' | 'running' | 'ready' | 'error' = 'idle'
  failure: AnalysisFailure | undefined
  /** The server gives no more today: what is found then comes from this device. */
  isOutOfQuota = false
  /** There was no engine to review the game here. */
  hasDeviceFailed = false
  /** In percent. */
  progress = 0
  /** What the server can do for this game. */
  modes: readonly ReviewMode[] = []
  /** A game from elsewhere, of which the server has not said that it looks at such games. */
  isUnchecked = false
  /** The server's name for what is shown; none for what this device has found. */
  analysisId: string | undefined
  /** Other rules under which the game is judged just now. */
  tried: Rules | undefined
  trying: 'no' | 'running' | 'failed' = 'no'
  /** Under the rules that the game was played by. */
  own: ReviewAnalysis | undefined

  private underOtherRules: ReviewAnalysis | undefined
  private readonly runs = new CurrentRun()
  private readonly trials = new CurrentRun()

  constructor(
    readonly game: ReviewedGame,
    private readonly services: AnalysisServices,
  ) {
    makeAutoObservable<this, 'services' | 'runs' | 'trials'>(
      this,
      { game: false, services: false, runs: false, trials: false },
      { autoBind: true, deep: false },
    )
  }

  get found(): ReviewAnalysis | undefined {
    return this.tried && this.trying === 'no' ? this.underOtherRules : this.own
  }

  /** The server has it, too. */
  get isKept(): boolean {
    return this.services.analyses !== undefined
  }

  /** Nothing was played: there is nothing to judge. */
  get isEmpty(): boolean {
    return this.game.record.moves.length === 0
  }

  /** Games that only measured somebody's strength are not reviewed. */
  get canRequest(): boolean {
    return !this.game.isAssessment && !this.isEmpty && !this.isUnchecked
  }

  /** There is none, and nobody has asked for one. */
  get isWanting(): boolean {
    return this.state === 'idle' && this.canRequest
  }

  /** Somebody looks at the game just now. */
  get isRunning(): boolean {
    return this.state === 'queued' || this.state === 'running'
  }

  start(): () => void {
    void this.lookUp()
    return () => {
      this.runs.cancel()
      this.trials.cancel()
      void this.services.table.close()
    }
  }

  /** Asks for what is known of the game; one of this device is looked at at once if nothing is. */
  async lookUp(): Promise<void> {
    if (this.isEmpty) return
    const { analyses, shelf } = this.services
    const isCurrent = this.begin('lookingUp')
    if (!analyses) {
      const kept = await shelf?.read().catch(logFailure)
      if (!isCurrent()) return
      return kept ? this.show(kept) : this.reviewHere()
    }
    await this.orFail(isCurrent, async () => {
      const modes = await analyses.findModes()
      const isUnchecked = this.game.source?.toUpperCase() === 'UPLOAD' && !analyses.hasModes
      const job = isUnchecked ? undefined : await analyses.find(this.game.id, modes)
      if (!isCurrent()) return
      runInAction(() => {
        this.modes = modes
        this.isUnchecked = isUnchecked
        if (job) this.apply(job)
        else this.state = 'idle'
      })
      if (job && isPending(job)) await this.follow(job.id, isCurrent)
    })
  }

  async request(mode?: ReviewMode): Promise<void> {
    if (['requesting', 'queued', 'running'].includes(this.state)) return
    const { analyses } = this.services
    this.isOutOfQuota = false
    if (!analyses) return this.reviewHere()
    const isCurrent = this.begin('requesting')
    await this.orFail(isCurrent, async () => {
      const job = await analyses.request(this.game.id, mode)
      if (!isCurrent()) return
      runInAction(() => {
        this.state = job.status === 'running' ? 'running' : 'queued'
      })
      await this.follow(job.id, isCurrent)
    })
  }

  /**
   * Judges the game anew as if it had been played under other rules; its own bring back what was known, unless this device
   * is to judge it all the same.
   */
  async tryRules(rules: GameRule, komi: number, isAnew = false): Promise<void> {
    if (!Number.isFinite(komi) || Math.abs(komi) > 50) return
    const isCurrent = this.trials.begin()
    const { game, services } = this
    const { record } = game
    this.trying = 'no'
    this.tried = undefined
    const isOwn = rules === record.rules && komi === record.komi
    if (isOwn && !isAnew) return
    this.tried = { rules, komi }
    this.trying = 'running'
    try {
      const found = await reviewOnDevice(
        services.table,
        { ...game, record: { ...record, rules, komi } },
        { isWanted: isCurrent, onProgress: () => {} },
      )
      if (!found) return
      runInAction(() => {
        this.underOtherRules = isOwn ? found : withoutMistakes(found)
        this.trying = 'no'
      })
    } catch (error) {
      console.debug(`Review.rules: ${error}`)
      if (!isCurrent()) return
      runInAction(() => {
        this.trying = 'failed'
        this.tried = undefined
      })
    }
    await services.table.rest()
  }

  /** With the engine of this device, from the start. */
  async reviewHere(): Promise<void> {
    const isCurrent = this.begin('running')
    await this.orFail(isCurrent, async () => {
      const found = await reviewOnDevice(this.services.table, this.game, {
        isWanted: isCurrent,
        onProgress: (share) =>
          runInAction(() => {
            this.progress = Math.round(100 * share)
          }),
      })
      await this.services.table.rest()
      if (!found) return
      this.show(found)
      // If the engine gave up on the way, there is more to find another time.
      if (found.curve.at(-1)?.winrateBlack !== undefined) await this.services.shelf?.write(found).catch(logFailure)
    })
    runInAction(() => {
      this.hasDeviceFailed = isCurrent() && this.state === 'error'
    })
  }

  private begin(state: typeof this.state): () => boolean {
    this.state = state
    this.failure = undefined
    this.hasDeviceFailed = false
    this.progress = 0
    return this.runs.begin()
  }

  private async orFail(isCurrent: () => boolean, work: () => Promise<void>): Promise<void> {
    try {
      await work()
    } catch (error) {
      logFailure(error)
      if (isCurrent()) this.fail(error instanceof TimeLimitError ? 'timeout' : failureOf(apiErrorCode(error)))
    }
  }

  private async follow(id: string, isCurrent: () => boolean): Promise<void> {
    const patience = { isWanted: isCurrent, pauses: pausesWhile(() => this.progress) }
    for await (const job of follow(() => this.services.analyses!.fetch(id), patience)) {
      this.apply(job)
      if (!isPending(job)) return
    }
    if (isCurrent()) this.fail('timeout')
  }

  private apply({ id, status, progress, errorCode, result }: AnalysisJob): void {
    this.progress = progress
    if (status === 'queued' || status === 'running') this.state = status
    else if (status === 'failed') this.fail(failureOf(errorCode))
    else if (!result) this.fail('unknown')
    else if (this.isOfGame(result)) this.take(id, readServerReview(result, this.game))
    // An analysis of something else is worse than none.
    else this.fail('serviceUnavailable')
  }

  private isOfGame(result: GameAnalysisResult): boolean {
    return result.gameRecordId === this.game.id && acceptsAnalysis(result, this.game)
  }

  /** A hasty look takes nothing away from a thorough one. */
  private take(id: string, found: ReviewAnalysis): void {
    const isThorough = this.own?.by === 'review' && this.own.isComplete
    if (isThorough && !found.isComplete) this.show(this.own!, this.analysisId)
    else this.show(found, id)
  }

  private show(found: ReviewAnalysis, analysisId?: string): void {
    this.own = found
    this.analysisId = analysisId
    this.failure = undefined
    this.state = 'ready'
  }

  private fail(failure: AnalysisFailure): void {
    this.failure = failure
    this.isOutOfQuota ||= failure === 'quotaExhausted'
    this.state = 'error'
  }
}

/** Nobody has played by these rules: what would have been a mistake under them was none. */
const withoutMistakes = (found: ReviewAnalysis): ReviewAnalysis => ({
  ...found,
  keyMoves: [],
  summary: { ...found.summary, decidingMove: undefined },
})

/** Longer and longer ones, until it has come no further for some time. */
function* pausesWhile(progress: () => number): Generator<number> {
  let known = 0
  let waited = 0
  for (let next = firstPauseMs; ; next = Math.min(1.5 * next, longestPauseMs)) {
    if (progress() > known) waited = 0
    known = progress()
    if (waited >= patienceMs) return
    const wait = next * (0.8 + 0.4 * Math.random())
    waited += wait
    yield wait
  }
}

const logFailure = (error: unknown) => console.debug(`Review.analysis: ${error}`)

const isPending = ({ status }: AnalysisJob) => status === 'queued' || status === 'running'
