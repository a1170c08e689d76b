import type { KeyMoveDetail, MistakeKind, ReviewKeyPoint } from '#core/engine/key-move.ts'
import type { BoardPoint } from '#core/go/stone.ts'
import {
  FormatError,
  finiteNumber,
  isJsonMap,
  type JsonMap,
  jsonMapOrEmpty,
  jsonMapsIn,
  optionalFlag,
  optionalNumber,
  optionalText,
  optionalTextForm,
  readFlag,
  readInt,
  readList,
  readMap,
  readText,
} from '#core/json.ts'

/** What the server's analysis of a game says. Win rates and leads are black's. */
export interface GameAnalysisResult {
  readonly gameRecordId: string
  readonly resultSummary: string
  readonly finalWinrateBlack?: number | undefined
  readonly finalScoreLeadBlack?: number | undefined
  readonly winrateCurve: readonly WinratePoint[]
  readonly keyMoves: readonly KeyMove[]
  readonly cached: boolean
  readonly specKey: string
  readonly specRevision?: string | undefined
  readonly resultSchemaVersion: number
  readonly sourceHash?: string | undefined
  readonly intervalSwings: readonly IntervalSwing[]
  readonly engineFingerprint?: EngineFingerprint | undefined
  readonly review?: ReviewAnalysisDetail | undefined
}

interface WinratePoint {
  readonly moveNumber: number
  readonly winrateBlack?: number | undefined
  readonly scoreLeadBlack?: number | undefined
}

/** Row and column are missing for a pass. */
interface Place {
  readonly row?: number | undefined
  readonly col?: number | undefined
}

export const severities = ['unknown', 'inaccuracy', 'mistake', 'blunder'] as const
type Severity = (typeof severities)[number]

export interface KeyMove extends Place {
  readonly moveNumber: number
  /** "B", "W", "BLACK" or "WHITE". */
  readonly color: string
  readonly pass: boolean
  readonly winrateLoss?: number | undefined
  readonly scoreLoss?: number | undefined
  readonly severity: Severity
  readonly candidates: readonly CandidateMove[]
  readonly keyPoints?: readonly ReviewKeyPoint[] | undefined
  /** How the opponent makes the most of it. */
  readonly punishLine: readonly PvMove[]
  /** Missing where the engine can't say what kind of mistake it was. */
  readonly detail?: KeyMoveDetail | undefined
}

export interface CandidateMove extends Place {
  readonly pass: boolean
  readonly winrateBlack?: number | undefined
  readonly scoreLeadBlack?: number | undefined
  readonly pv: readonly PvMove[]
}

export interface PvMove extends Place {
  readonly color: string
  readonly pass: boolean
}

interface IntervalSwing {
  readonly fromMoveNumber: number
  readonly toMoveNumber: number
}

export interface EngineFingerprint {
  readonly engineName: string
  readonly modelSha256: string
  readonly configSha256: string
  readonly binarySha256: string
}

/** What only the analyses of whole games tell. */
interface ReviewAnalysisDetail {
  readonly identity?: ReviewIdentity | undefined
  readonly coverage?: ReviewCoverage | undefined
  readonly completeness: 'unknown' | 'truncated' | 'complete'
  readonly totalDetectedProblemMoves?: number | undefined
  readonly moveAssessments?: readonly MoveAssessment[] | undefined
}

interface ReviewIdentity {
  readonly branchKey?: string | undefined
  readonly boardSize?: number | undefined
  readonly rules?: string | undefined
  readonly komi?: number | undefined
  readonly initialPositionIdentity?: string | undefined
  readonly analysisRevision?: string | undefined
  readonly reportPerspective?: string | undefined
  readonly positionHashScheme?: string | undefined
}

export interface ReviewCoverage {
  readonly state: 'unknown' | 'partial' | 'complete'
  readonly totalMoves?: number | undefined
  readonly evaluatedMoveCount?: number | undefined
  readonly targetMoveRanges?: readonly MoveRange[] | undefined
  readonly evaluatedMoveRanges?: readonly MoveRange[] | undefined
  readonly missingMoveRanges?: readonly MoveRange[] | undefined
  readonly unresolvedMoveRanges?: readonly MoveRange[] | undefined
}

export interface MoveRange {
  readonly fromMoveNumber?: number | undefined
  readonly toMoveNumber?: number | undefined
}

export interface MoveAssessment extends Place {
  readonly moveNumber?: number | undefined
  readonly color?: string | undefined
  readonly pass?: boolean | undefined
  readonly beforePositionHash?: string | undefined
  readonly afterPositionHash?: string | undefined
  readonly metricMethod: 'unknown' | 'adjacentPositionDelta' | 'samePositionMoveCompare'
  readonly signedWinrateDelta?: number | undefined
  readonly signedScoreDelta?: number | undefined
  readonly winrateLoss?: number | undefined
  readonly scoreLoss?: number | undefined
  readonly gradePolicyRevision?: string | undefined
  readonly severity: Severity
  readonly evidenceStatus: 'unknown' | 'valid' | 'insufficient' | 'invalid'
  readonly before?: PositionEvaluation | undefined
  readonly after?: PositionEvaluation | undefined
}

interface PositionEvaluation {
  readonly positionNumber?: number | undefined
  readonly winrateBlack?: number | undefined
  readonly scoreLeadBlack?: number | undefined
  readonly visits?: number | undefined
}

/** What is asked about a game that this device has reviewed already: the verdicts, and what was to be seen at the mistakes. */
export interface GameRecheck {
  readonly assessments: readonly MoveAssessment[]
  readonly mistakes: readonly ExplainedMistake[]
}

export interface ExplainedMistake {
  readonly moveNumber?: number | undefined
  readonly candidates: readonly CandidateMove[]
  /** How the opponent makes the most of it. */
  readonly punishLine: readonly PvMove[]
  /** Missing where the engine can't say what kind of mistake it was. */
  readonly detail?: KeyMoveDetail | undefined
}

export function parseGameRecheck(json: JsonMap): GameRecheck {
  return {
    assessments: jsonMapsIn(json.moveAssessments).map(readAssessment),
    mistakes: jsonMapsIn(json.keyMoves).map((keyMove) => ({
      moveNumber: wholeNumber(keyMove.moveNumber),
      candidates: jsonMapsIn(keyMove.candidates).map(readCandidate),
      punishLine: jsonMapsIn(keyMove.punishLine).map(readPvMove),
      detail: readDetail(keyMove),
    })),
  }
}

const mistakeKinds = ['general', 'onlyMove', 'wrongArea', 'wrongPoint', 'missedUrgent'] as const satisfies MistakeKind[]

function readDetail({ mistakeType, marks }: JsonMap): KeyMoveDetail | undefined {
  if (typeof mistakeType !== 'string' || !mistakeType) return undefined
  const { capturable, savable, endangered } = jsonMapOrEmpty(marks)
  return {
    kind: word(mistakeType, mistakeKinds),
    bestArea: [],
    capturable: pointsIn(capturable),
    savable: pointsIn(savable),
    endangered: pointsIn(endangered),
  }
}

export function parseGameAnalysisResult(json: JsonMap): GameAnalysisResult {
  const resultSchemaVersion = cutNumber(json.resultSchemaVersion) ?? 1
  const isReview = resultSchemaVersion === 3 || 'coverage' in json || 'reviewIdentity' in json
  return {
    gameRecordId: readText(json.gameRecordId, 'gameRecordId'),
    resultSummary: readText(json.resultSummary, 'resultSummary'),
    finalWinrateBlack: optionalNumber(json.finalWinrateBlack),
    finalScoreLeadBlack: optionalNumber(json.finalScoreLeadBlack),
    winrateCurve: readList(json.winrateCurve, 'winrateCurve').map(readCurvePoint),
    keyMoves: readList(json.keyMoves, 'keyMoves').map(readKeyMove),
    cached: readFlag(json.cached, 'cached'),
    specKey: optionalTextForm(json.specKey) ?? 'quick-v1',
    specRevision: optionalTextForm(json.specRevision),
    resultSchemaVersion,
    sourceHash: optionalTextForm(json.sourceHash),
    intervalSwings: jsonMapsIn(json.intervalSwings).map((swing) => ({
      fromMoveNumber: cutNumber(swing.fromMoveNumber) ?? 0,
      toMoveNumber: cutNumber(swing.toMoveNumber) ?? 0,
    })),
    engineFingerprint: whenMap(json.engineFingerprint, (fingerprint) => ({
      engineName: optionalTextForm(fingerprint.engineName) ?? '',
      modelSha256: optionalTextForm(fingerprint.modelSha256) ?? '',
      configSha256: optionalTextForm(fingerprint.configSha256) ?? '',
      binarySha256: optionalTextForm(fingerprint.binarySha256) ?? '',
    })),
    review: isReview ? readReview(json) : undefined,
  }
}

function readCurvePoint(value: unknown): WinratePoint {
  const { moveNumber, winrateBlack, scoreLeadBlack } = readMap(value)
  return {
    moveNumber: readInt(moveNumber, 'moveNumber'),
    winrateBlack: optionalNumber(winrateBlack),
    scoreLeadBlack: optionalNumber(scoreLeadBlack),
  }
}

function readKeyMove(value: unknown): KeyMove {
  const json = readMap(value)
  return {
    moveNumber: readInt(json.moveNumber, 'moveNumber'),
    color: readText(json.color, 'color'),
    row: cutNumber(json.row),
    col: cutNumber(json.col),
    pass: readFlag(json.pass, 'pass'),
    winrateLoss: optionalNumber(json.winrateLoss),
    scoreLoss: optionalNumber(json.scoreLoss),
    severity: word(json.severity, severities),
    candidates: jsonMapsIn(json.candidates).map(readCandidate),
    keyPoints: Array.isArray(json.keyPoints) ? jsonMapsIn(json.keyPoints).flatMap(readKeyPoint) : undefined,
    punishLine: jsonMapsIn(json.punishLine).map(readPvMove),
    detail: readDetail(json),
  }
}

const readCandidate = (json: JsonMap): CandidateMove => ({
  row: cutNumber(json.row),
  col: cutNumber(json.col),
  pass: json.pass === true,
  winrateBlack: finiteNumber(json.winrateBlack),
  scoreLeadBlack: finiteNumber(json.scoreLeadBlack),
  pv: jsonMapsIn(json.pv).map(readPvMove),
})

const readPvMove = ({ color, row, col, pass }: JsonMap): PvMove => ({
  color: optionalTextForm(color) ?? '',
  row: cutNumber(row),
  col: cutNumber(col),
  pass: pass === true,
})

const exposures = ['OBSERVE', 'HINT', 'REVEAL'] as const
const evidences: readonly unknown[] = ['RULE', 'SEARCH', 'PATTERN']

/** Nothing for one that this version doesn't know. */
function readKeyPoint({ code, exposure, evidence, stones, count }: JsonMap): ReviewKeyPoint[] {
  const shown = exposures.find((known) => known === exposure)
  if (typeof code !== 'string' || !code || !shown || !evidences.includes(evidence)) return []
  // Only this reason is about liberties; the others count stones.
  const counted = code === 'SHORT_LIBERTY_GROUP' ? 'libertyCount' : 'stoneCount'
  return [{ code, exposure: shown, stones: pointsIn(stones), [counted]: cutNumber(count) }]
}

const pointsIn = (value: unknown): BoardPoint[] =>
  jsonMapsIn(value).flatMap(({ row, col }) =>
    typeof row === 'number' && typeof col === 'number' ? { column: Math.trunc(col), row: Math.trunc(row) } : [],
  )

function readReview(json: JsonMap): ReviewAnalysisDetail {
  return {
    identity: whenMap(json.reviewIdentity, (identity) => ({
      branchKey: optionalText(identity.branchKey),
      boardSize: wholeNumber(identity.boardSize),
      rules: optionalText(identity.rules),
      komi: finiteNumber(identity.komi),
      initialPositionIdentity: optionalText(identity.initialPositionIdentity),
      analysisRevision: optionalText(identity.analysisRevision),
      reportPerspective: optionalText(identity.reportPerspective),
      positionHashScheme: optionalText(identity.positionHashScheme),
    })),
    coverage: whenMap(json.coverage, (coverage) => ({
      state: word(coverage.state, ['unknown', 'partial', 'complete']),
      totalMoves: wholeNumber(coverage.totalMoves),
      evaluatedMoveCount: wholeNumber(coverage.evaluatedMoveCount),
      targetMoveRanges: readEvidence(coverage.targetMoveRanges, readRange),
      evaluatedMoveRanges: readEvidence(coverage.evaluatedMoveRanges, readRange),
      missingMoveRanges: readEvidence(coverage.missingMoveRanges, readRange),
      unresolvedMoveRanges: readEvidence(coverage.unresolvedMoveRanges, readRange),
    })),
    completeness: word(json.resultCompleteness, ['unknown', 'truncated', 'complete']),
    totalDetectedProblemMoves: wholeNumber(json.totalDetectedProblemMoves),
    moveAssessments: readEvidence(json.moveAssessments, readAssessment),
  }
}

const readRange = ({ fromMoveNumber, toMoveNumber }: JsonMap): MoveRange => ({
  fromMoveNumber: wholeNumber(fromMoveNumber),
  toMoveNumber: wholeNumber(toMoveNumber),
})

const readAssessment = (json: JsonMap): MoveAssessment => ({
  moveNumber: wholeNumber(json.moveNumber),
  color: optionalText(json.color),
  row: wholeNumber(json.row),
  col: wholeNumber(json.col),
  pass: optionalFlag(json.pass),
  beforePositionHash: optionalText(json.beforePositionHash),
  afterPositionHash: optionalText(json.afterPositionHash),
  metricMethod: word(json.metricMethod, ['unknown', 'adjacentPositionDelta', 'samePositionMoveCompare']),
  signedWinrateDelta: finiteNumber(json.signedWinrateDelta),
  signedScoreDelta: finiteNumber(json.signedScoreDelta),
  winrateLoss: finiteNumber(json.winrateLoss),
  scoreLoss: finiteNumber(json.scoreLoss),
  gradePolicyRevision: optionalText(json.gradePolicyRevision),
  severity: word(json.severity, severities),
  evidenceStatus: word(json.evidenceStatus, ['unknown', 'valid', 'insufficient', 'invalid']),
  before: whenMap(json.before, readEvaluation),
  after: whenMap(json.after, readEvaluation),
})

const readEvaluation = (json: JsonMap): PositionEvaluation => ({
  positionNumber: wholeNumber(json.positionNumber),
  winrateBlack: finiteNumber(json.winrateBlack),
  scoreLeadBlack: finiteNumber(json.scoreLeadBlack),
  visits: wholeNumber(json.visits),
})

/** The server writes WORDS_LIKE_THIS; one that is not among the known is the first of them. */
function word<T extends string>(value: unknown, known: readonly [T, ...T[]]): T {
  const text = typeof value === 'string' ? value.toLowerCase().replaceAll('_', '') : ''
  return known.find((each) => each.toLowerCase() === text) ?? known[0]
}

function readEvidence<T>(value: unknown, read: (json: JsonMap) => T): T[] | undefined {
  if (value === undefined || value === null) return undefined
  if (!Array.isArray(value) || !value.every(isJsonMap)) throw new FormatError('Malformed review evidence list')
  return value.map(read)
}

const whenMap = <T>(value: unknown, read: (json: JsonMap) => T): T | undefined =>
  isJsonMap(value) ? read(value) : undefined

const cutNumber = (value: unknown) => (typeof value === 'number' ? Math.trunc(value) : undefined)
const wholeNumber = (value: unknown) => (Number.isInteger(value) ? (value as number) : undefined)
