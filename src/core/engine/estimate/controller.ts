import { makeAutoObservable, reaction, runInAction } from 'mobx'
import type { Lifecycle } from '../../platform/lifecycle.ts'
import { KatagoUnavailableException } from '../exceptions.ts'
import { TimeLimitError } from '../time-limit.ts'
import { type EstimatePreparation, OfflineEstimateUnavailableException, type PositionEstimator } from './estimator.ts'
import { type AuthoritativeGameState, sameEstimateIdentity } from './game-state.ts'
import type { PositionEstimate } from './position-estimate.ts'

export type PositionEstimateLoadState =
  'running' | 'ready' | 'unavailable' | 'timedOut' | 'failed' | 'cancelled' | 'stale'

/** The estimate that one view shows. The game may go on meanwhile. */
export class PositionEstimateController {
  load: PositionEstimateLoadState = 'running'
  result: PositionEstimate | undefined
  preparation: EstimatePreparation = { isPreparing: false }
  /** A refresh has found that the game has no position to estimate. */
  hasNoPosition = false
  private work = new AbortController()

  /** `currentState` gives the position that the game has reached, observably, and throws when there is none. */
  constructor(
    private readonly estimator: Pick<PositionEstimator, 'estimate'>,
    private readonly lifecycle: Lifecycle,
    public request: AuthoritativeGameState,
    private readonly currentState: () => AuthoritativeGameState = () => this.request,
  ) {
    makeAutoObservable<this, 'work'>(this, { work: false }, { autoBind: true, deep: false })
  }

  private get latest(): AuthoritativeGameState | undefined {
    try {
      return this.currentState()
    } catch {
      return undefined
    }
  }

  private get hasMovedOn(): boolean {
    return this.latest !== undefined && !sameEstimateIdentity(this.latest, this.request)
  }

  /** What was found no longer holds for the game. */
  get isStale(): boolean {
    return this.load === 'stale' || this.hasMovedOn || !this.latest
  }

  start(): () => void {
    void this.retry()
    const stops = [
      this.lifecycle.listen((state) => state !== 'resumed' && this.cancel()),
      reaction(
        () => this.hasMovedOn,
        (hasMovedOn) => hasMovedOn && this.stop('stale'),
      ),
    ]
    return () => {
      for (const stop of stops) stop()
      this.work.abort()
    }
  }

  retry(): Promise<void> {
    return this.run(this.request)
  }

  /** Estimates the position that the game has reached by now. */
  async refresh(): Promise<void> {
    this.hasNoPosition = !this.latest
    if (this.latest) await this.run(this.latest)
  }

  cancel(): void {
    this.stop('cancelled')
  }

  private stop(load: 'cancelled' | 'stale') {
    if (this.load !== 'running') return
    this.work.abort()
    this.load = load
    this.preparation = { isPreparing: false }
  }

  private async run(request: AuthoritativeGameState): Promise<void> {
    this.work.abort()
    this.work = new AbortController()
    this.request = request
    this.result = undefined
    this.load = 'running'
    const { signal } = this.work
    const ifWanted = (change: () => void) => !signal.aborted && runInAction(change)
    try {
      const result = await this.estimator.estimate(request, signal, (preparation) =>
        ifWanted(() => {
          this.preparation = preparation
        }),
      )
      ifWanted(() => {
        this.load = 'ready'
        this.result = result
      })
    } catch (error) {
      ifWanted(() => {
        this.load = outcomeOf(error)
      })
    }
  }
}

function outcomeOf(error: unknown): PositionEstimateLoadState {
  if (error instanceof OfflineEstimateUnavailableException || error instanceof KatagoUnavailableException) {
    return 'unavailable'
  }
  return error instanceof TimeLimitError ? 'timedOut' : 'failed'
}
