import { pause } from '#core/alarm.ts'
import { provider } from '#core/container.ts'
import { isJsonMap, type JsonMap, jsonMapOrEmpty, jsonMapsIn, readMap, readText } from '#core/json.ts'
import { type ApiClient, apiClientProvider } from '#core/net/api-client.ts'
import { gql, loudGql, type Operation } from '#core/net/document.ts'
import { orUnheard } from '#core/net/explain.ts'
import { runGraphQlRequest } from '#core/net/request.ts'
import { reviewRevision } from './accept-review.ts'
import {
  type GameAnalysisResult,
  type GameRecheck,
  parseGameAnalysisResult,
  parseGameRecheck,
} from './analysis-result.ts'

/** The ways in which the server looks at a whole game, the most thorough one last. */
export type ReviewMode = 'locate' | 'full'
type AnalysisSpec = 'QUICK_V1' | 'QUICK_V2' | 'REVIEW_LOCATE_V1' | 'REVIEW_FULL_V1'

const modes: readonly { readonly mode: ReviewMode; readonly specKey: string; readonly spec: AnalysisSpec }[] = [
  { mode: 'locate', specKey: 'review-locate-v1', spec: 'REVIEW_LOCATE_V1' },
  { mode: 'full', specKey: 'review-full-v1', spec: 'REVIEW_FULL_V1' },
]

type AnalysisStatus = 'queued' | 'running' | 'succeeded' | 'failed' | 'unknown'

export interface AnalysisJob<Result = GameAnalysisResult> {
  readonly id: string
  readonly status: AnalysisStatus
  /** In percent. */
  readonly progress: number
  readonly errorCode?: string | undefined
  /** Of one that has succeeded. */
  readonly result?: Result | undefined
}

const candidate = 'row col pass winrateBlack scoreLeadBlack prior pv { color row col pass }'
const result = `gameRecordId resultSummary finalWinrateBlack finalScoreLeadBlack
  winrateCurve { moveNumber winrateBlack scoreLeadBlack }
  keyMoves {
    moveNumber color row col pass winrateLoss severity reasonCode suggestedAction candidates { ${candidate} }
  }
  generatedAt cached specKey specRevision resultSchemaVersion sourceHash
  intervalSwings { fromMoveNumber toMoveNumber winrateSwingBlack scoreLeadSwingBlack }
  engineFingerprint { engineName modelSha256 configSha256 binarySha256 }`
const range = '{ fromMoveNumber toMoveNumber }'
const evaluation = '{ positionNumber winrateBlack scoreLeadBlack visits }'
/** What only servers that judge whole games know. */
const review = `keyMoves {
    scoreLoss mistakeType punishLine { color row col pass }
    marks { capturable { row col } savable { row col } endangered { row col } }
  }
  reviewIdentity {
    branchKey boardSize rules komi initialPositionIdentity analysisRevision reportPerspective positionHashScheme
  }
  coverage {
    state totalMoves evaluatedMoveCount targetMoveRanges ${range} evaluatedMoveRanges ${range}
    missingMoveRanges ${range} unresolvedMoveRanges ${range}
  }
  resultCompleteness totalDetectedProblemMoves
  moveAssessments {
    moveNumber color row col pass beforePositionHash afterPositionHash metricMethod signedWinrateDelta signedScoreDelta
    winrateLoss scoreLoss gradePolicyRevision severity evidenceStatus before ${evaluation} after ${evaluation}
  }`
const keyPoints = 'keyMoves { keyPoints { code exposure evidence stones { row col } count } }'

/** What is asked of a job, and how its result is read. */
interface Question<Result> {
  readonly job: Operation
  readonly jobOfRecord: Operation
  readonly read: (result: JsonMap) => Result
}

const asking = <Result>(fields: string, read: Question<Result>['read']): Question<Result> => ({
  job: gql`query gameAnalysis($id: ID!) { gameAnalysis(id: $id) { ${fields} } }`,
  jobOfRecord: loudGql`query gameAnalysisForRecord($recordId: ID!, $spec: GameAnalysisSpec!) {
    gameAnalysisForRecord(recordId: $recordId, spec: $spec) { ${fields} }
  }`,
  read,
})

const askingFor = (selection: string) =>
  asking(`analysisId status progress result { ${selection} } errorCode`, parseGameAnalysisResult)

const questions = {
  basic: askingFor(result),
  review: askingFor(`${result} ${review}`),
  withKeyPoints: askingFor(`${result} ${review} ${keyPoints}`),
}

const recheck = asking(
  `status progress errorCode result {
    moveAssessments {
      moveNumber evidenceStatus winrateLoss scoreLoss
      before { winrateBlack scoreLeadBlack }
      after { winrateBlack scoreLeadBlack }
    }
    keyMoves {
      moveNumber mistakeType reasonCode
      candidates { row col pass winrateBlack scoreLeadBlack pv { row col pass } }
      punishLine { row col pass }
      marks { capturable { row col } savable { row col } endangered { row col } }
    }
  }`,
  parseGameRecheck,
)

const capabilities = loudGql`query gameAnalysisCapabilities {
  gameAnalysisCapabilities { specKey specRevision resultSchemaVersion enabled }
}`
const longestGames = gql`query gameAnalysisCapabilities { gameAnalysisCapabilities { specKey enabled maxMoves } }`
const keyPointsSupported = gql`query reviewKeyPointsSupported { reviewKeyPointsSupported }`
const request = loudGql`mutation requestGameAnalysis($id: ID!, $spec: GameAnalysisSpec!, $confirm: Boolean!) {
  requestGameAnalysis(id: $id, spec: $spec, confirmQuotaCharge: $confirm) { analysisId status }
}`
const requestQuick = loudGql`mutation requestQuickAnalysis($id: ID!) {
  requestQuickAnalysis(id: $id) { analysisId status }
}`

const statuses: Readonly<Record<string, AnalysisStatus>> = {
  QUEUED: 'queued',
  RUNNING: 'running',
  SUCCEEDED: 'succeeded',
  FAILED: 'failed',
  CANCELLED: 'failed',
}
const statusOf = (value: unknown) => statuses[String(value).toUpperCase()] ?? 'unknown'

function readJob<Result>(json: JsonMap, read: Question<Result>['read']): AnalysisJob<Result> {
  const { analysisId, progress, errorCode, result } = json
  const status = statusOf(json.status)
  return {
    id: typeof analysisId === 'string' ? analysisId : '',
    status,
    progress: typeof progress === 'number' ? Math.min(Math.max(Math.trunc(progress), 0), 100) : 0,
    errorCode: typeof errorCode === 'string' ? errorCode : undefined,
    result: status === 'succeeded' && isJsonMap(result) ? read(result) : undefined,
  }
}

function readReceipt(value: unknown): AnalysisJob {
  const { analysisId, status } = jsonMapOrEmpty(value)
  return { id: readText(analysisId, 'analysisId'), status: statusOf(status), progress: 0 }
}

interface Patience {
  readonly isWanted: () => boolean
  /** In milliseconds. After the last one somebody has waited long enough. */
  readonly pauses: Iterable<number>
}

/**
 * Tells again and again how a job goes:
 *
 *     for await (const job of follow(() => analyses.fetch(id), { isWanted, pauses })) …
 */
export async function* follow<Job>(ask: () => Promise<Job>, { isWanted, pauses }: Patience): AsyncGenerator<Job> {
  const left = pauses[Symbol.iterator]()
  while (isWanted()) {
    // The server goes on with it, whether or not there is a network just now.
    const job = await ask().catch(orUnheard)
    if (!isWanted()) return
    if (job) yield job
    const { done, value } = left.next()
    if (done) return
    await pause(value)
  }
}

/** The server's analyses of games that it keeps. */
export class GameAnalyses {
  private question = questions.basic
  private offered: Promise<readonly ReviewMode[]> | undefined

  constructor(private readonly api: ApiClient) {}

  /** What the server can do for whole games, asked until it has said so; nothing where it doesn't. */
  async findModes(): Promise<readonly ReviewMode[]> {
    this.offered ??= this.askForModes()
    try {
      return await this.offered
    } catch {
      this.offered = undefined
      return []
    }
  }

  /** The server has said what it can do. */
  get hasModes(): boolean {
    return this.offered !== undefined
  }

  /** The best analysis that there is of a game, finished or not. */
  async find(recordId: string, offered: readonly ReviewMode[]): Promise<AnalysisJob | undefined> {
    const findOne = (spec: AnalysisSpec) => this.findOne(recordId, spec, this.question)
    for (const { mode, spec } of [...modes].reverse()) {
      const job = offered.includes(mode) ? await findOne(spec) : undefined
      if (job && job.status !== 'failed') return job
    }
    return (await findOne('QUICK_V2')) ?? (await findOne('QUICK_V1'))
  }

  fetch(id: string): Promise<AnalysisJob> {
    return this.fetchOne(id, this.question)
  }

  /** Counts as one of the player's analyses. Without a mode the game is looked at in a few places. */
  request(recordId: string, mode: ReviewMode | undefined, { silent = false } = {}): Promise<AnalysisJob> {
    const spec = modes.find((known) => known.mode === mode)?.spec ?? 'QUICK_V2'
    const variables = { id: recordId, spec, confirm: true }
    return runGraphQlRequest(this.api, request, { variables, parse: readReceipt, silent })
  }

  /** The same for its worst moves only, where the server has not seen all of them already. */
  requestQuick(recordId: string): Promise<AnalysisJob> {
    return runGraphQlRequest(this.api, requestQuick, { variables: { id: recordId }, parse: readReceipt })
  }

  /** Whether the server looks at every move of games that are so long. */
  canRecheck(moveCount: number): Promise<boolean> {
    return runGraphQlRequest(this.api, longestGames, {
      parse: (value) =>
        jsonMapsIn(value).some(
          ({ specKey, enabled, maxMoves }) =>
            specKey === 'review-full-v1' && enabled === true && typeof maxMoves === 'number' && maxMoves >= moveCount,
        ),
    })
  }

  /** Without it the device's own review goes on: then there is nothing to tell the player of. */
  findRecheck(recordId: string): Promise<AnalysisJob<GameRecheck> | undefined> {
    return this.findOne(recordId, 'REVIEW_FULL_V1', recheck, { silent: true })
  }

  requestRecheck(recordId: string): Promise<AnalysisJob> {
    return this.request(recordId, 'full', { silent: true })
  }

  fetchRecheck(id: string): Promise<AnalysisJob<GameRecheck>> {
    return this.fetchOne(id, recheck)
  }

  private async askForModes(): Promise<readonly ReviewMode[]> {
    const [offered, hasKeyPoints] = await Promise.all([
      runGraphQlRequest(this.api, capabilities, { parse: jsonMapsIn }),
      runGraphQlRequest(this.api, keyPointsSupported, { parse: (value) => value === true }).catch(() => false),
    ])
    this.question = hasKeyPoints ? questions.withKeyPoints : questions.review
    return modes
      .filter(({ specKey }) =>
        offered.some(
          (each) =>
            each.enabled === true &&
            each.specKey === specKey &&
            each.specRevision === reviewRevision &&
            each.resultSchemaVersion === 3,
        ),
      )
      .map(({ mode }) => mode)
  }

  private findOne<Result>(
    recordId: string,
    spec: AnalysisSpec,
    { jobOfRecord, read }: Question<Result>,
    { silent = false } = {},
  ) {
    return runGraphQlRequest(this.api, jobOfRecord, {
      silent,
      variables: { recordId, spec },
      parse: (value) => (isJsonMap(value) ? readJob(value, read) : undefined),
    })
  }

  private fetchOne<Result>(id: string, { job, read }: Question<Result>) {
    return runGraphQlRequest(this.api, job, { variables: { id }, parse: (value) => readJob(readMap(value), read) })
  }
}

export const gameAnalysesProvider = provider((get) => new GameAnalyses(get(apiClientProvider)))
