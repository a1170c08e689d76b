import { provider } from '#core/container.ts'
import { type ApiClient, apiClientProvider } from '#core/net/api-client.ts'
import { gql } from '#core/net/document.ts'
import { runGraphQlRequest } from '#core/net/request.ts'
import { type ProblemService, problemServiceProvider } from '../service.ts'
import { buildProgressSummary, type ProgressSummary, parseLearningSummary, recentlySolvedKeys } from './summary.ts'

const learningSummary = gql`
  query learningSummary { learningSummary { streakDays levels { level total solved } } }`

export class ProgressService {
  constructor(
    private readonly api: ApiClient,
    private readonly problems: Pick<ProblemService, 'fetchProblemAttempts' | 'fetchProblemList'>,
  ) {}

  async fetch(): Promise<ProgressSummary> {
    const [learning, attempts] = await Promise.all([
      runGraphQlRequest(this.api, learningSummary, { parse: parseLearningSummary }),
      this.problems.fetchProblemAttempts().catch(() => undefined),
    ])
    const problemIds = recentlySolvedKeys(attempts ?? [])
    const recent =
      problemIds.length > 0
        ? await this.problems.fetchProblemList({ problemIds, size: problemIds.length }).catch(() => [])
        : []
    return buildProgressSummary(learning, attempts, recent)
  }
}

export const progressServiceProvider = provider(
  (get) => new ProgressService(get(apiClientProvider), get(problemServiceProvider)),
)
