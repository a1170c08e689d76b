import type { EngineCandidate } from '#core/engine/analysis.ts'
import { winRateFor } from '#core/engine/review-formulas.ts'
import type { BoardPoint, StoneColor } from '#core/go/stone.ts'
import {
  FormatError,
  type JsonMap,
  optionalList,
  optionalNumber,
  readInt,
  readList,
  readMap,
  readNumber,
} from '#core/json.ts'

export const reviewGrades = ['good', 'inaccuracy', 'mistake', 'blunder'] as const
export type TrainingReviewGrade = (typeof reviewGrades)[number]

/** In a line a pass is a point of its own, with both coordinates at -1. */
export const passPoint: BoardPoint = { column: -1, row: -1 }
export const isPass = ({ column, row }: BoardPoint) => column < 0 || row < 0

/** A move that the engine thought of. Win rate and lead are black's after it. */
export interface AnalysisCandidate extends BoardPoint {
  readonly visits: number
  readonly winRate?: number | undefined
  readonly scoreLead?: number | undefined
  /** How the game would go on, this move included. */
  readonly line: readonly BoardPoint[]
}

/** What a review knows of one move. Win rates and leads are black's, losses those of whoever moved. */
export interface MoveAnalysis {
  readonly moveNumber: number
  readonly color: StoneColor
  /** Missing for a pass. */
  readonly played?: BoardPoint | undefined
  /** What the engine would have played; unknown when it had no idea. */
  readonly best?: BoardPoint | undefined
  readonly winRateBefore: number
  readonly winRateAfter: number
  readonly loss: number
  readonly grade: TrainingReviewGrade
  readonly playedIsBest: boolean
  readonly scoreLeadBefore?: number | undefined
  readonly scoreLeadAfter?: number | undefined
  readonly scoreLoss?: number | undefined
  /** Looked at a second time, more closely. */
  readonly rechecked: boolean
  readonly bestLine: readonly BoardPoint[]
  /** How the opponent makes the most of it. */
  readonly punishLine: readonly BoardPoint[]
  /** Best first. */
  readonly candidates: readonly AnalysisCandidate[]
  /** Taken over from another game, so nobody's mistake here. */
  readonly excluded: boolean
  /** The game was decided, but the move lost points enough to be a mistake all the same. */
  readonly pointsLoss: boolean
}

export interface TrainingAnalysis {
  /** Black's, for the start and after each move. */
  readonly winRates: readonly number[]
  readonly moves: readonly MoveAnalysis[]
  /** The mistakes have been looked at a second time. */
  readonly settled: boolean
}

export const effectiveGrade = ({
  grade,
  pointsLoss,
}: Pick<MoveAnalysis, 'grade' | 'pointsLoss'>): TrainingReviewGrade =>
  pointsLoss && (grade === 'good' || grade === 'inaccuracy') ? 'mistake' : grade

export const isReviewMistake = (move: Pick<MoveAnalysis, 'grade' | 'pointsLoss' | 'excluded'>): boolean =>
  !move.excluded && ['mistake', 'blunder'].includes(effectiveGrade(move))

/** Sets what follows from the rest of an analysis: it is not stored. */
export function markExcludedAndPointsLoss(
  analysis: TrainingAnalysis,
  boardSize: number,
  copiedMoves: number,
): TrainingAnalysis {
  const limit = boardSize < 13 ? 2 : boardSize < 19 ? 3 : 5
  const losesPoints = ({ color, grade, scoreLoss, winRateBefore, rechecked }: MoveAnalysis) => {
    if (grade === 'mistake' || grade === 'blunder' || scoreLoss === undefined || scoreLoss < limit) return false
    const before = winRateFor(color, winRateBefore)
    return (before < 0.1 || before > 0.9) && (!analysis.settled || rechecked)
  }
  const moves = analysis.moves.map((move) => ({
    ...move,
    excluded: move.moveNumber <= copiedMoves,
    pointsLoss: losesPoints(move),
  }))
  return { ...analysis, moves }
}

export const candidateOf = (move: EngineCandidate): AnalysisCandidate => ({
  column: move.x,
  row: move.y,
  visits: move.visits,
  winRate: move.winrateBlack,
  scoreLead: move.scoreLeadBlack,
  line: move.variation.map(({ x, y }) => ({ column: x, row: y })),
})

export const writePointList = (points: readonly BoardPoint[]): number[] =>
  points.flatMap(({ column, row }) => [column, row])

export function readPointList(value: unknown): BoardPoint[] {
  const numbers = (optionalList(value) ?? []).map((number) => readInt(number))
  return Array.from({ length: numbers.length >> 1 }, (_, index) => ({
    column: numbers[2 * index]!,
    row: numbers[2 * index + 1]!,
  }))
}

export const writePoint = (point: BoardPoint | undefined) => (point ? [point.column, point.row] : null)

/** The first two numbers of a list. */
export function readPoint(value: unknown): BoardPoint {
  const [column, row] = readList(value)
  return { column: readInt(column), row: readInt(row) }
}

export function readColor(value: unknown): StoneColor {
  if (value === 'black' || value === 'white') return value
  throw new FormatError(`No such colour: ${value}`)
}

export function writeTrainingAnalysis({ winRates, moves, settled }: TrainingAnalysis): JsonMap {
  return { winrates: winRates, moves: moves.map(writeMoveAnalysis), settled }
}

/** The flags that follow from the rest are still to be set. */
export function readTrainingAnalysis(json: JsonMap): TrainingAnalysis {
  return {
    winRates: readList(json.winrates).map((rate) => readNumber(rate)),
    moves: readList(json.moves).map((move) => readMoveAnalysis(readMap(move))),
    settled: json.settled === true,
  }
}

/** Lines and candidates take much room: only mistakes keep theirs, and finds what they were better than. */
export function writeMoveAnalysis(move: MoveAnalysis): JsonMap {
  const { candidates, playedIsBest } = move
  const isMistake = isReviewMistake(move)
  return {
    n: move.moveNumber,
    c: move.color,
    p: writePoint(move.played),
    sg: writePoint(move.best),
    w: move.winRateAfter,
    bw: move.winRateBefore,
    l: move.loss,
    g: move.grade,
    hc: move.best !== undefined,
    mt: playedIsBest,
    bs: move.scoreLeadBefore ?? null,
    as: move.scoreLeadAfter ?? null,
    sl: move.scoreLoss ?? null,
    rc: move.rechecked,
    ...(isMistake && {
      pv: writePointList(move.bestLine),
      ppv: writePointList(move.punishLine),
      cs: candidates.map(writeAnalysisCandidate),
    }),
    ...(!isMistake &&
      playedIsBest &&
      candidates.length > 1 && { cs: candidates.slice(0, 2).map(writeAnalysisCandidate) }),
  }
}

export function readMoveAnalysis(json: JsonMap): MoveAnalysis {
  const grade = reviewGrades.find((known) => known === json.g)
  if (!grade) throw new FormatError(`No such grade: ${json.g}`)
  const pointOrNone = (value: unknown) => (value === undefined || value === null ? undefined : readPoint(value))
  return {
    moveNumber: readInt(json.n),
    color: readColor(json.c),
    played: pointOrNone(json.p),
    best: pointOrNone(json.sg),
    winRateBefore: readNumber(json.bw),
    winRateAfter: readNumber(json.w),
    loss: readNumber(json.l),
    grade,
    playedIsBest: json.mt === true,
    scoreLeadBefore: optionalNumber(json.bs),
    scoreLeadAfter: optionalNumber(json.as),
    scoreLoss: optionalNumber(json.sl),
    rechecked: json.rc === true,
    bestLine: readPointList(json.pv),
    punishLine: readPointList(json.ppv),
    candidates: (optionalList(json.cs) ?? []).map((candidate) => readAnalysisCandidate(readMap(candidate))),
    excluded: false,
    pointsLoss: false,
  }
}

const writeAnalysisCandidate = ({ column, row, visits, winRate, scoreLead, line }: AnalysisCandidate): JsonMap => ({
  x: column,
  y: row,
  v: visits,
  w: winRate ?? null,
  s: scoreLead ?? null,
  pv: writePointList(line),
})

const readAnalysisCandidate = (json: JsonMap): AnalysisCandidate => ({
  column: readInt(json.x),
  row: readInt(json.y),
  visits: readInt(json.v),
  winRate: optionalNumber(json.w),
  scoreLead: optionalNumber(json.s),
  line: readPointList(json.pv),
})
