import { provider } from '#core/container.ts'
import { type ApiClient, apiClientProvider } from '#core/net/api-client.ts'
import { gql } from '#core/net/document.ts'
import { runGraphQlRequest } from '#core/net/request.ts'
import type { ProblemSummary } from '#core/problems/lists.ts'
import { type ProblemService, problemServiceProvider } from '../service.ts'
import {
  buildProgressSummary,
  countsGrades,
  type ProgressSummary,
  parseLearningSummary,
  recentlySolvedKeys,
} from './summary.ts'

const learningSummary = gql`
  query learningSummary { learningSummary { streakDays levels { level total solved } } }`

/** As much as the backend lists at once. */
const pageSize = 100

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
    const known = !countsGrades(learning)
      ? this.fetchAll()
      : problemIds.length > 0
        ? this.problems.fetchProblemList({ problemIds, size: problemIds.length })
        : []
    return buildProgressSummary(learning, attempts, await Promise.resolve(known).catch(() => []))
  }

  private async fetchAll(): Promise<readonly ProblemSummary[]> {
    const all: ProblemSummary[] = []
    for (let page = 0; all.length === page * pageSize; page++) {
      all.push(...(await this.problems.fetchProblemList({ page, size: pageSize })))
    }
    return all
  }
}

export const progressServiceProvider = provider(
  (get) => new ProgressService(get(apiClientProvider), get(problemServiceProvider)),
)
