import { provider } from '#core/container.ts'
import { gradeOf, isMistake, type JudgedMove } from '#core/engine/judged-move.ts'
import type { KeyMoveDetail } from '#core/engine/key-move.ts'
import { gameRulesWireName } from '#core/go/rules.ts'
import { sgfColorLetter, sgfMoveNode, sgfPointLetters } from '#core/go/sgf-text.ts'
import type { BoardPoint } from '#core/go/stone.ts'
import { ulid } from '#core/ids.ts'
import { isJsonMap, type JsonMap, jsonMapOrEmpty, readText } from '#core/json.ts'
import { type ApiClient, apiClientProvider } from '#core/net/api-client.ts'
import { gql } from '#core/net/document.ts'
import { runGraphQlRequest } from '#core/net/request.ts'
import {
  type CandidateMove,
  type ExplainedMistake,
  type GameRecheck,
  type MoveAssessment,
  type PvMove,
  parseGameRecheck,
} from '#features/review/analysis-result.ts'
import type { TrainingAnalysis } from '../data/analysis.ts'
import { recordOf } from '../data/config.ts'
import type { TrainingGameEnd, TrainingReviewInput } from '../data/training-game.ts'

const jobFields = `status progress errorCode result {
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
}`

const capabilities = gql`query gameAnalysisCapabilities { gameAnalysisCapabilities { specKey enabled maxMoves } }`

const upload = gql`mutation updateGameRecord($id: ID!, $input: GameRecordUpdateInput!) {
  updateGameRecord(id: $id, input: $input) { id }
}`.changes('game-records')

const known = gql`query gameAnalysisForRecord($recordId: ID!, $spec: GameAnalysisSpec!) {
  gameAnalysisForRecord(recordId: $recordId, spec: $spec) { ${jobFields} }
}`

const request = gql`mutation requestGameAnalysis($id: ID!, $spec: GameAnalysisSpec!, $confirm: Boolean!) {
  requestGameAnalysis(id: $id, spec: $spec, confirmQuotaCharge: $confirm) { analysisId status }
}`

const poll = gql`query gameAnalysis($id: ID!) { gameAnalysis(id: $id) { ${jobFields} } }`

const spec = 'REVIEW_FULL_V1'

export interface CloudReviewStatus {
  readonly status: string
  /** In percent. */
  readonly progress: number
  readonly result: GameRecheck | undefined
}

function parseCloudReviewStatus(value: unknown): CloudReviewStatus {
  const { status, progress, result } = jsonMapOrEmpty(value)
  return {
    status: typeof status === 'string' ? status : '',
    progress: typeof progress === 'number' ? Math.trunc(progress) : 0,
    result: isJsonMap(result) ? parseGameRecheck(result) : undefined,
  }
}

export const readyResult = ({ status, result }: CloudReviewStatus) => (status === 'SUCCEEDED' ? result : undefined)
export const hasEnded = ({ status }: CloudReviewStatus) => ['SUCCEEDED', 'FAILED', 'CANCELLED'].includes(status)

/** The server's closer look at a game that was played on this device. */
export class CloudReviewService {
  constructor(private readonly api: ApiClient) {}

  hasFullReviewCapability(moveCount: number): Promise<boolean> {
    return runGraphQlRequest(this.api, capabilities, {
      parse: (value) =>
        Array.isArray(value) &&
        value.some(
          (each) =>
            isJsonMap(each) &&
            each.specKey === 'review-full-v1' &&
            each.enabled === true &&
            typeof each.maxMoves === 'number' &&
            Math.trunc(each.maxMoves) >= moveCount,
        ),
    })
  }

  /** Gives the game's id as a record of the player. */
  async upload(input: TrainingReviewInput, playerName: string): Promise<string> {
    const id = ulid()
    await runGraphQlRequest(this.api, upload, {
      variables: { id, input: buildGameRecordInput(input, playerName) },
      parse: () => undefined,
    })
    return id
  }

  known(recordId: string): Promise<CloudReviewStatus> {
    return runGraphQlRequest(this.api, known, { variables: { recordId, spec }, parse: parseCloudReviewStatus })
  }

  request(recordId: string): Promise<string> {
    return runGraphQlRequest(this.api, request, {
      variables: { id: recordId, spec, confirm: true },
      parse: (value) => readText(jsonMapOrEmpty(value).analysisId, 'analysisId'),
    })
  }

  poll(id: string): Promise<CloudReviewStatus> {
    return runGraphQlRequest(this.api, poll, { variables: { id }, parse: parseCloudReviewStatus })
  }
}

export const cloudReviewServiceProvider = provider((get) => new CloudReviewService(get(apiClientProvider)))

export function buildGameRecordInput(input: TrainingReviewInput, playerName: string): JsonMap {
  const { config, human } = input
  const [blackLabel, whiteLabel] = human === 'black' ? [playerName, 'AI'] : ['AI', playerName]
  return {
    boardSize: config.boardSize,
    rules: gameRulesWireName(config.rules),
    komi: recordOf(config, []).komi,
    blackLabel,
    whiteLabel,
    playedAt: new Date().toISOString(),
    sgf: writeTrainingSgf(input),
    metadata: {
      origin: 'LOCAL_AI',
      playerColor: sgfColorLetter(human),
      aiLevel: config.level,
      aiStyle: config.style,
    },
  }
}

/** "B+R", "W+3.5", or a dash where nobody won. */
export function gameResultText({ winner, endedBy, black, white }: TrainingGameEnd): string {
  if (!winner) return '—'
  const letter = sgfColorLetter(winner)
  if (endedBy === 'resign') return `${letter}+R`
  const isCounted = endedBy === 'score' && black !== undefined && white !== undefined
  return isCounted ? `${letter}+${Math.abs(black - white).toFixed(1)}` : `${letter}+`
}

export function writeTrainingSgf({ config, moves, end }: TrainingReviewInput): string {
  const { size, rules, komi, firstStones: stones } = recordOf(config, moves)
  const name = gameRulesWireName(rules)
  const result = gameResultText(end)
  return [
    `(;GM[1]FF[4]CA[UTF-8]SZ[${size}]KM[${komi.toFixed(1)}]RU[${name[0]!.toUpperCase()}${name.slice(1)}]`,
    result === '—' ? '' : `RE[${result}]`,
    stones.length ? `HA[${stones.length}]` : '',
    ...stones.map((point) => `AB[${sgfPointLetters(point)}]`),
    ...moves.map(sgfMoveNode),
    ')',
  ].join('')
}

/** What the server says of win rates and losses takes the place of what the device has thought. */
export function applyCloudAssessments(
  analysis: TrainingAnalysis,
  recheck: GameRecheck,
  boardSize: number,
): TrainingAnalysis {
  const assessments = byMoveNumber(recheck.assessments)
  const mistakes = byMoveNumber(recheck.mistakes)
  const winRates = [...analysis.winRates]
  const moves = analysis.moves.map((move) => {
    const assessed = assess(move, assessments.get(move.moveNumber), boardSize)
    if (assessed !== move && assessed.rechecked) {
      winRates[move.moveNumber] = assessed.after.winrateBlack!
      if (move.moveNumber === 1) winRates[0] = assessed.before.winrateBlack!
    }
    return withLines(assessed, mistakes.get(move.moveNumber))
  })
  return { winRates, moves, settled: true, byServer: true }
}

function assess(move: JudgedMove, assessment: MoveAssessment | undefined, boardSize: number): JudgedMove {
  if (!assessment) return move
  const { before, after, evidenceStatus, winrateLoss = 0, scoreLoss } = assessment
  const seen: JudgedMove = {
    ...move,
    before: {
      winrateBlack: before?.winrateBlack ?? move.before.winrateBlack,
      scoreLeadBlack: before?.scoreLeadBlack ?? move.before.scoreLeadBlack,
    },
    after: {
      winrateBlack: after?.winrateBlack ?? move.after.winrateBlack,
      scoreLeadBlack: after?.scoreLeadBlack ?? move.after.scoreLeadBlack,
    },
  }
  if (evidenceStatus !== 'valid') return seen
  return { ...seen, winrateLoss, scoreLoss, rechecked: true, grade: gradeOf(boardSize, winrateLoss, scoreLoss) }
}

function withLines(move: JudgedMove, mistake: ExplainedMistake | undefined): JudgedMove {
  if (!mistake) return move
  const [first] = mistake.candidates
  const candidate = first && {
    points: [pointOf(first), ...first.pv.slice(1).map(pointOf)],
    visits: 0,
    winrateBlack: first.winrateBlack,
    scoreLeadBlack: first.scoreLeadBlack,
  }
  return {
    ...move,
    ...(mistake.punishLine.length > 0 && { punishment: mistake.punishLine.map(pointOf) }),
    ...(candidate && { candidates: [candidate] }),
  }
}

/** What the server has seen around the mistakes, by their move numbers. */
export function applyCloudKeyMoves({ moves }: TrainingAnalysis, { mistakes }: GameRecheck): Map<number, KeyMoveDetail> {
  const details = new Map<number, KeyMoveDetail>()
  for (const [number, { detail }] of byMoveNumber(mistakes)) {
    const move = moves[number - 1]
    if (detail && move && isMistake(move)) details.set(number, detail)
  }
  return details
}

const byMoveNumber = <T extends { readonly moveNumber?: number | undefined }>(all: readonly T[]) =>
  new Map(all.flatMap((each) => (each.moveNumber === undefined ? [] : [[each.moveNumber, each]])))

const pointOf = ({ row = 0, col, pass }: CandidateMove | PvMove): BoardPoint | undefined =>
  pass || col === undefined ? undefined : { column: col, row }
