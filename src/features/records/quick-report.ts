import { makeAutoObservable, runInAction } from 'mobx'
import type { Sayable } from '#core/l10n/say.ts'
import { explain, SayableError } from '#core/net/explain.ts'
import { apiErrorCode } from '#core/net/failure.ts'
import { Task } from '#core/task.ts'
import type { GameAnalysisResult } from '#features/review/analysis-result.ts'
import { follow, type GameAnalyses } from '#features/review/analysis-service.ts'

const outOfQuota = 'RESOURCE_QUOTA_EXHAUSTED'
/** Three minutes. */
const pauses = Array<number>(179).fill(1000)

/** Has the server look for the worst moves of a game, and waits for what it says. */
export class QuickReport {
  result: GameAnalysisResult | undefined
  readonly loading = new Task()
  private isSeen = false

  constructor(
    private readonly recordId: string,
    private readonly analyses: Pick<GameAnalyses, 'requestQuick' | 'fetch'>,
  ) {
    makeAutoObservable(this, {}, { autoBind: true, deep: false })
  }

  start(): () => void {
    this.isSeen = true
    void this.load()
    return () => {
      this.isSeen = false
      this.loading.leave()
    }
  }

  /** Trying again helps tomorrow at the earliest. */
  get isOutOfQuota(): boolean {
    return apiErrorCode(this.loading.error) === outOfQuota
  }

  get failure(): Sayable | undefined {
    const { error } = this.loading
    const refusals = { [outOfQuota]: 'todaysCloudQuickAnalysisQuotaIs' } as const
    return error ? explain(error, refusals, 'couldNotGenerateTheAnalysisReport') : undefined
  }

  load() {
    return this.loading.run(async () => {
      const { analyses, recordId } = this
      const { id } = await analyses.requestQuick(recordId)
      const patience = { isWanted: () => this.isSeen, pauses }
      for await (const { status, result } of follow(() => analyses.fetch(id), patience)) {
        if (status === 'failed') break
        if (result) {
          runInAction(() => {
            this.result = result
          })
          return
        }
      }
      throw new SayableError('couldNotGenerateTheAnalysisReport')
    })
  }
}
