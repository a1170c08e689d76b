import { clamp } from '#core/clamp.ts'
import { provider } from '#core/container.ts'
import { newIdempotencyKey } from '#core/ids.ts'
import {
  FormatError,
  isJsonMap,
  type JsonMap,
  jsonMapOrEmpty,
  optionalInt,
  optionalText,
  readList,
  readMap,
} from '#core/json.ts'
import { type ApiClient, apiClientProvider } from '#core/net/api-client.ts'
import { gql, type Operation } from '#core/net/document.ts'
import { ApiRequestError } from '#core/net/failure.ts'
import { runGraphQlRequest } from '#core/net/request.ts'
import {
  type GradeLevel,
  type KnowledgePracticeCatalog,
  type ProblemSummary,
  parseGradeLevel,
  parseKnowledgePracticeCatalog,
  parseProblemSummary,
  parseReviewProblemPage,
  parseReviewStats,
  type ReviewProblemPage,
  type ReviewStats,
} from '#core/problems/lists.ts'
import { parseProblemContentEnvelope, problemContentFields } from '#core/problems/move-graph.ts'
import {
  moveGraphToProblem,
  type PracticeSessionPosition,
  type Problem,
  parseProblem,
  problemKey,
  withSessionPosition,
} from '#core/problems/problem.ts'

const favoriteProblems = gql`query favoriteProblems { favoriteProblems }`
const addFavorite = gql`mutation addFavorite($problem: ID!) { addFavorite(problem: $problem) { ok } }`.changes(
  'favourites',
)
const removeFavorite = gql`mutation removeFavorite($problem: ID!) { removeFavorite(problem: $problem) { ok } }`.changes(
  'favourites',
)
const dailyProblem = gql`query dailyProblem { dailyProblem }`
const problems = gql`query problems($filter: ProblemFilterInput) { problems(filter: $filter) }`
const nextPracticeProblem = gql`
  mutation nextPracticeProblem($input: PracticeProblemInput!) { nextPracticeProblem(input: $input) }`

const sessionFields = 'sessionId sessionKind problemCount expiresAtEpochMs'
const startPracticeSessionV2 = gql`
  mutation startPracticeSessionV2($input: StartPracticeSessionV2Input!) {
    startPracticeSessionV2(input: $input) { ${sessionFields} }
  }`
const startReviewSessionV2 = gql`
  mutation startReviewSessionV2($input: StartReviewSessionV2Input!) {
    startReviewSessionV2(input: $input) { ${sessionFields} }
  }`
const practiceSessionProblemV2 = gql`
  query practiceSessionProblemV2($sessionId: ID!, $positionNo: Int!) {
    practiceSessionProblemV2(sessionId: $sessionId, positionNo: $positionNo) {
      sessionId positionNo state problem { ${problemContentFields} }
    }
  }`

const submitProblemQuestion = gql`
  mutation submitProblemQuestion($input: ProblemQuestionInput!) { submitProblemQuestion(input: $input) { ok message } }`
const problemAttempts = gql`query problemAttempts($problem: ID) { problemAttempts(problem: $problem) }`

const catalogByGrade = gql`query problemCatalogByLevel { problemCatalogByLevel(pool: GRADE) }`
const catalogByLevel = gql`query problemCatalogByLevel { problemCatalogByLevel }`
const knowledgePracticeCatalog = gql`
  query knowledgePracticeCatalog($appLocale: AppLocale!) {
    knowledgePracticeCatalog(appLocale: $appLocale) {
      windowDays minAttemptsForAccuracy
      tags { slug name practiceProblemCount recentAttemptCount recentCorrectCount recentAccuracy }
    }
  }`

const reviewProblemStatsV2 = gql`
  query reviewProblemStatsV2 {
    reviewProblemStatsV2 { activeCount totalWrongCount byTag { tagSlug tagNameZh count } }
  }`
const reviewProblemStats = gql`query reviewProblemStats { reviewProblemStats }`
const reviewProblemsV2 = gql`
  query reviewProblemsV2($filter: ReviewProblemFilterV2, $after: String, $first: Int) {
    reviewProblemsV2(filter: $filter, after: $after, first: $first) {
      edges {
        cursor
        node {
          problemId title boardSize difficulty problemType wrongCount lastWrongAtEpochMs
          source sourceGameRecordId sourceMoveNumber
        }
      }
      pageInfo { hasNextPage endCursor }
    }
  }`
const dismissReviewProblemV2 = gql`
  mutation dismissReviewProblemV2($input: DismissReviewProblemV2Input!) {
    dismissReviewProblemV2(input: $input) { removed }
  }`.changes('review-problems', 'review-stats')
const dismissReviewProblem = gql`
  mutation dismissReviewProblem($problem: ID!) { dismissReviewProblem(problem: $problem) { ok } }`.changes(
  'review-problems',
  'review-stats',
)

/** There is no problem that fits what was asked for: nothing is broken. */
export class NoPracticeProblem extends Error {
  override name = 'NoPracticeProblem'
}

export interface ProblemListFilter {
  readonly problemIds?: readonly string[]
  readonly collection?: string | undefined
  readonly difficulty?: string | undefined
  readonly knowledgeTag?: string | undefined
  readonly reviewedOnly?: boolean
  readonly excludeSequence?: boolean
  readonly page?: number
  readonly size?: number
}

export interface PracticeFilter {
  /** An id or a slug. */
  readonly problem?: string | undefined
  readonly collection?: string | undefined
  readonly difficulty?: string | undefined
  readonly knowledgeTag?: string | undefined
  readonly sequenceCategory?: string | undefined
  readonly excludeSequence?: boolean
}

export interface PracticeSessionFilter {
  readonly problemId?: string | undefined
  readonly difficulty?: string | undefined
  readonly knowledgeTag?: string | undefined
  readonly pool?: string | undefined
  readonly count?: number
}

type SessionPlace = Pick<PracticeSessionPosition, 'sessionId' | 'sessionKind' | 'problemCount' | 'positionNo'>

/** What the history keeps of an attempt. */
export interface ProblemAttempt {
  readonly id: number
  readonly problemId: string
  readonly problemSlug: string
  readonly result: string
  readonly attemptedAt: string
}

export interface ProblemReport {
  readonly problem: string
  readonly type: 'WRONG_ANSWER' | 'MISSING_VARIATION' | 'UNCLEAR' | 'OTHER'
  readonly source: 'DAILY' | 'LADDER' | 'PRACTICE' | 'REVIEW'
  readonly revision?: number | undefined
  readonly note: string
}

const readProblemList = (value: unknown) => readList(value).map(parseProblemSummary)

/** Only what says something goes into an input: an empty text is no filter. */
const filled = (input: Readonly<Record<string, string | number | undefined>>): JsonMap =>
  Object.fromEntries(Object.entries(input).filter(([, value]) => value !== undefined && value !== ''))

/** The backend answers such changes with whether it made them. */
function ensureOk(value: unknown): void {
  if (readMap(value).ok === false) throw new FormatError('The backend did not do it')
}

/** All that the app asks the backend about problems. */
export class ProblemService {
  constructor(private readonly api: ApiClient) {}

  private ask<T>(operation: Operation, parse: (value: unknown) => T, variables?: JsonMap): Promise<T> {
    return runGraphQlRequest(this.api, operation, { parse, ...(variables && { variables }) })
  }

  fetchFavoriteProblems(): Promise<readonly ProblemSummary[]> {
    return this.ask(favoriteProblems, readProblemList)
  }

  addFavorite(problem: string): Promise<void> {
    return this.ask(addFavorite, ensureOk, { problem })
  }

  removeFavorite(problem: string): Promise<void> {
    return this.ask(removeFavorite, ensureOk, { problem })
  }

  fetchProblemList(filter: ProblemListFilter): Promise<readonly ProblemSummary[]> {
    const { problemIds = [], collection, difficulty, knowledgeTag, reviewedOnly, excludeSequence } = filter
    const { page = 0, size = 50 } = filter
    const ids = [...new Set(problemIds.map((id) => id.trim()).filter(Boolean))]
    return this.ask(problems, readProblemList, {
      filter: {
        ...(ids.length > 0 && { problemIds: ids }),
        ...filled({ collection, difficulty, knowledgeTag }),
        ...(reviewedOnly && { reviewedOnly }),
        ...(excludeSequence && { excludeSequence }),
        page,
        size: clamp(size, 1, 100),
      },
    })
  }

  /** A single problem, outside of any session; undefined when none fits. */
  fetchNextPracticeProblem({ excludeSequence, ...filter }: PracticeFilter): Promise<Problem | undefined> {
    return this.ask(
      nextPracticeProblem,
      (value) => {
        const { problem } = jsonMapOrEmpty(value)
        return isJsonMap(problem) ? parseProblem(problem) : undefined
      },
      { input: { ...filled({ ...filter }), reviewedOnly: true, ...(excludeSequence && { excludeSequence }) } },
    )
  }

  /** The one problem of the day, from before there were eight. */
  async fetchTodaysDailyProblem(): Promise<Problem | undefined> {
    const problem = await this.ask(dailyProblem, (value) => parseProblem(readMap(value)))
    return this.fetchNextPracticeProblem({ problem: problemKey(problem) })
  }

  /** Begins a series of problems on the server, and gives the first one. */
  startPracticeSession({ count = 20, ...filter }: PracticeSessionFilter): Promise<Problem> {
    return this.startSession(startPracticeSessionV2, { count, ...filled({ ...filter }) })
  }

  /** The same with problems that the player once got wrong. */
  startReviewSession(filter: Pick<PracticeSessionFilter, 'knowledgeTag' | 'difficulty'> = {}): Promise<Problem> {
    return this.startSession(startReviewSessionV2, { count: 20, ...filled({ ...filter }) })
  }

  private async startSession(operation: Operation, filter: JsonMap): Promise<Problem> {
    const place = await this.ask(
      operation,
      (value) => {
        const { sessionId, sessionKind, problemCount } = jsonMapOrEmpty(value)
        if (typeof sessionId !== 'string' || typeof sessionKind !== 'string' || typeof problemCount !== 'number') {
          throw new FormatError('Practice V2 session payload is invalid')
        }
        return { sessionId, sessionKind, problemCount, positionNo: 0 }
      },
      { input: { idempotencyKey: newIdempotencyKey(), ...filter } },
    )
    if (place.problemCount < 1) throw new NoPracticeProblem()
    return this.fetchSessionProblem(place)
  }

  fetchSessionProblem({ sessionId, sessionKind, problemCount, positionNo }: SessionPlace): Promise<Problem> {
    return this.ask(
      practiceSessionProblemV2,
      (value) => {
        const envelope = parseProblemContentEnvelope(readMap(readMap(value).problem, 'problem'))
        const { revision: problemRevision, variantKey, payloadHash } = envelope
        const variant = { problemRevision, variantKey, payloadHash }
        const place = { sessionId, sessionKind, problemCount, positionNo }
        return withSessionPosition(moveGraphToProblem(envelope), {
          ...place,
          ...variant,
          idempotencyKey: newIdempotencyKey(),
        })
      },
      { sessionId, positionNo },
    )
  }

  submitProblemQuestion({ note, revision, ...report }: ProblemReport): Promise<void> {
    const input = { ...report, ...filled({ revision, note: note.trim() }) }
    return this.ask(submitProblemQuestion, ensureOk, { input })
  }

  async fetchGradeLevels(): Promise<readonly GradeLevel[]> {
    const read = (value: unknown) =>
      readList(value)
        .map((level) => parseGradeLevel(readMap(level)))
        .filter(({ level }) => level !== '')
    try {
      return await this.ask(catalogByGrade, read)
    } catch (error) {
      const tooOld = error instanceof ApiRequestError && error.response?.status === 400
      if (!tooOld && !(error instanceof FormatError)) throw error
      return this.ask(catalogByLevel, read)
    }
  }

  fetchKnowledgePracticeCatalog(appLocale: string): Promise<KnowledgePracticeCatalog> {
    return this.ask(knowledgePracticeCatalog, (value) => parseKnowledgePracticeCatalog(readMap(value)), { appLocale })
  }

  async fetchReviewStats(): Promise<ReviewStats> {
    try {
      return await this.ask(reviewProblemStatsV2, (value) => parseReviewStats(readMap(value)))
    } catch (error) {
      if (!(error instanceof FormatError)) throw error
      return this.ask(reviewProblemStats, (value) => {
        const { total, byTag } = readMap(value)
        return parseReviewStats({ activeCount: total, byTag })
      })
    }
  }

  fetchReviewProblemPage(knowledgeTag?: string, after?: string): Promise<ReviewProblemPage> {
    return this.ask(reviewProblemsV2, (value) => parseReviewProblemPage(readMap(value)), {
      filter: filled({ knowledgeTag }),
      ...filled({ after }),
      first: 20,
    })
  }

  /** Takes a problem off the list of mistakes. */
  async dismissReviewProblem(problem: string): Promise<void> {
    try {
      const input = { problemId: problem, idempotencyKey: newIdempotencyKey() }
      await this.ask(dismissReviewProblemV2, (value) => void readMap(value), { input })
    } catch {
      await this.ask(dismissReviewProblem, ensureOk, { problem })
    }
  }

  fetchProblemAttempts(): Promise<readonly ProblemAttempt[]> {
    return this.ask(
      problemAttempts,
      (value) =>
        readList(value).map((item) => {
          const map = readMap(item)
          return {
            id: optionalInt(map.id, 'id') ?? 0,
            problemId: optionalText(map.problemId, 'problemId') ?? '',
            problemSlug: optionalText(map.problemSlug, 'problemSlug') ?? '',
            result: optionalText(map.result, 'result') ?? '',
            attemptedAt: optionalText(map.attemptedAt, 'attemptedAt') ?? '',
          }
        }),
      { problem: null },
    )
  }
}

export const problemServiceProvider = provider((get) => new ProblemService(get(apiClientProvider)))
