import { makeAutoObservable, runInAction } from 'mobx'
import { CurrentRun } from '#core/current-run.ts'
import type { EngineTable } from '#core/engine/table.ts'
import type { ReviewAnalysis } from '#features/review/analysis.ts'
import { reviewOnDevice } from '#features/review/device-review.ts'
import type { ReviewedGame } from '#features/review/reviewed-game.ts'

/** A review by the engine of this device that can be stopped on the way: what it has found by then is told. */
export class LocalReview {
  state: 'running' | 'done' | 'failed' | 'unavailable' = 'running'
  /** So many positions were looked at. */
  done = 0
  isStopped = false
  result: ReviewAnalysis | undefined
  private readonly runs = new CurrentRun()

  constructor(
    readonly game: ReviewedGame,
    private readonly table: EngineTable,
  ) {
    makeAutoObservable<this, 'table' | 'runs'>(
      this,
      { game: false, table: false, runs: false },
      { autoBind: true, deep: false },
    )
  }

  start(): () => void {
    void this.analyse()
    return () => {
      this.runs.cancel()
      void this.table.close()
    }
  }

  get total(): number {
    return this.game.positions.length
  }

  stop(): void {
    this.isStopped = true
  }

  private async analyse(): Promise<void> {
    const isWanted = this.runs.begin()
    const { table, game, total } = this
    try {
      const result = await reviewOnDevice(table, game, {
        isWanted,
        isStopped: () => this.isStopped,
        onProgress: (share) =>
          runInAction(() => {
            this.done = Math.round(share * total)
          }),
      })
      if (!isWanted()) return
      runInAction(() => {
        this.result = result
        this.state = 'done'
      })
    } catch (error) {
      console.debug(`Review.local: ${error}`)
      if (!isWanted()) return
      runInAction(() => {
        this.state = table.failure === undefined ? 'failed' : 'unavailable'
      })
    }
    await table.rest()
  }
}
