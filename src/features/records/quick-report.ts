import { makeAutoObservable, runInAction } from 'mobx'
import { pause } from '#core/alarm.ts'
import { jsonMapOrEmpty, readText } from '#core/json.ts'
import type { Sayable } from '#core/l10n/say.ts'
import type { ApiClient } from '#core/net/api-client.ts'
import { gql } from '#core/net/document.ts'
import { explain, orUnheard, SayableError } from '#core/net/explain.ts'
import { apiErrorCode } from '#core/net/failure.ts'
import { runGraphQlRequest } from '#core/net/request.ts'
import { Task } from '#core/task.ts'
import type { GameAnalysisResult } from '#features/review/analysis-result.ts'
import type { GameAnalyses } from '#features/review/analysis-service.ts'

const requestQuickAnalysis = gql`mutation requestQuickAnalysis($id: ID!) {
  requestQuickAnalysis(id: $id) { analysisId status }
}`

const outOfQuota = 'RESOURCE_QUOTA_EXHAUSTED'
const mostPolls = 180

/** Has the server look for the worst moves of a game, and waits for what it says. */
export class QuickReport {
  result: GameAnalysisResult | undefined
  readonly loading = new Task()
  private isSeen = false

  constructor(
    private readonly recordId: string,
    private readonly api: ApiClient,
    private readonly analyses: Pick<GameAnalyses, 'fetch'>,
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
      const id = await runGraphQlRequest(this.api, requestQuickAnalysis, {
        variables: { id: this.recordId },
        parse: (value) => readText(jsonMapOrEmpty(value).analysisId, 'analysisId'),
      })
      for (let poll = 0; poll < mostPolls && this.isSeen; poll++) {
        const job = await this.analyses.fetch(id).catch(orUnheard)
        if (job?.status === 'failed') break
        if (job?.status === 'succeeded' && job.result) {
          runInAction(() => {
            this.result = job.result
          })
          return
        }
        await pause(1000)
      }
      throw new SayableError('couldNotGenerateTheAnalysisReport')
    })
  }
}
