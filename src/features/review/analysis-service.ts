import { provider } from '#core/container.ts'
import { isJsonMap, type JsonMap, jsonMapOrEmpty, jsonMapsIn, readMap, readText } from '#core/json.ts'
import { type ApiClient, apiClientProvider } from '#core/net/api-client.ts'
import { gql } from '#core/net/document.ts'
import { runGraphQlRequest } from '#core/net/request.ts'
import { reviewRevision } from './accept-review.ts'
import { type GameAnalysisResult, parseGameAnalysisResult } from './analysis-result.ts'

/** The ways in which the server looks at a whole game, the most thorough one last. */
export type ReviewMode = 'locate' | 'full'
type AnalysisSpec = 'QUICK_V1' | 'QUICK_V2' | 'REVIEW_LOCATE_V1' | 'REVIEW_FULL_V1'

const modes: readonly { readonly mode: ReviewMode; readonly specKey: string; readonly spec: AnalysisSpec }[] = [
  { mode: 'locate', specKey: 'review-locate-v1', spec: 'REVIEW_LOCATE_V1' },
  { mode: 'full', specKey: 'review-full-v1', spec: 'REVIEW_FULL_V1' },
]

export type AnalysisStatus = 'queued' | 'running' | 'succeeded' | 'failed' | 'unknown'

export interface AnalysisJob {
  readonly id: string
  readonly status: AnalysisStatus
  /** In percent. */
  readonly progress: number
  readonly errorCode?: string | undefined
  readonly result?: GameAnalysisResult | undefined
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

const asking = (selection: string) => ({
  job: gql`query gameAnalysis($id: ID!) {
    gameAnalysis(id: $id) { analysisId status progress result { ${selection} } errorCode }
  }`,
  jobOfRecord: gql`query gameAnalysisForRecord($recordId: ID!, $spec: GameAnalysisSpec!) {
    gameAnalysisForRecord(recordId: $recordId, spec: $spec) {
      analysisId status progress result { ${selection} } errorCode
    }
  }`,
})

const answers = {
  basic: asking(result),
  review: asking(`${result} ${review}`),
  withKeyPoints: asking(`${result} ${review} ${keyPoints}`),
}

const capabilities = gql`query gameAnalysisCapabilities {
  gameAnalysisCapabilities { specKey specRevision resultSchemaVersion enabled }
}`
const keyPointsSupported = gql`query reviewKeyPointsSupported { reviewKeyPointsSupported }`
const request = gql`mutation requestGameAnalysis($id: ID!, $spec: GameAnalysisSpec!, $confirm: Boolean!) {
  requestGameAnalysis(id: $id, spec: $spec, confirmQuotaCharge: $confirm) { analysisId status }
}`

const statuses: readonly AnalysisStatus[] = ['queued', 'running', 'succeeded', 'failed']
const statusOf = (value: unknown): AnalysisStatus =>
  statuses.find((status) => status === String(value).toLowerCase()) ?? 'unknown'

export function parseAnalysisJob(json: JsonMap): AnalysisJob {
  const { analysisId, status, progress, errorCode, result } = json
  return {
    id: typeof analysisId === 'string' ? analysisId : '',
    status: statusOf(status),
    progress: typeof progress === 'number' ? Math.min(Math.max(Math.trunc(progress), 0), 100) : 0,
    errorCode: typeof errorCode === 'string' ? errorCode : undefined,
    result: isJsonMap(result) ? parseGameAnalysisResult(result) : undefined,
  }
}

/** The server's analyses of games that it keeps. */
export class GameAnalyses {
  private answers = answers.basic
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

  /** The best analysis that there is of a game, finished or not. */
  async find(recordId: string, offered: readonly ReviewMode[]): Promise<AnalysisJob | undefined> {
    for (const { mode, spec } of [...modes].reverse()) {
      const job = offered.includes(mode) ? await this.findOne(recordId, spec) : undefined
      if (job && job.status !== 'failed') return job
    }
    return (await this.findOne(recordId, 'QUICK_V2')) ?? (await this.findOne(recordId, 'QUICK_V1'))
  }

  fetch(id: string): Promise<AnalysisJob> {
    return runGraphQlRequest(this.api, this.answers.job, {
      variables: { id },
      parse: (value) => parseAnalysisJob(readMap(value)),
    })
  }

  /** Counts as one of the player's analyses. Without a mode the game is looked at in a few places. */
  request(recordId: string, mode: ReviewMode | undefined): Promise<AnalysisJob> {
    const spec = modes.find((known) => known.mode === mode)?.spec ?? 'QUICK_V2'
    return runGraphQlRequest(this.api, request, {
      variables: { id: recordId, spec, confirm: true },
      parse: (value) => {
        const { analysisId, status } = jsonMapOrEmpty(value)
        return { id: readText(analysisId, 'analysisId'), status: statusOf(status), progress: 0 }
      },
    })
  }

  private async askForModes(): Promise<readonly ReviewMode[]> {
    const [offered, hasKeyPoints] = await Promise.all([
      runGraphQlRequest(this.api, capabilities, { parse: jsonMapsIn }),
      runGraphQlRequest(this.api, keyPointsSupported, { parse: (value) => value === true }).catch(() => false),
    ])
    this.answers = hasKeyPoints ? answers.withKeyPoints : answers.review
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

  private findOne(recordId: string, spec: AnalysisSpec): Promise<AnalysisJob | undefined> {
    return runGraphQlRequest(this.api, this.answers.jobOfRecord, {
      variables: { recordId, spec },
      parse: (value) => (isJsonMap(value) ? parseAnalysisJob(value) : undefined),
    })
  }
}

export const gameAnalysesProvider = provider((get) => new GameAnalyses(get(apiClientProvider)))
