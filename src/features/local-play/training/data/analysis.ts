import type { Line } from '#core/engine/analysis.ts'
import {
  bestPointOf,
  gradeOf,
  isBestMove,
  isMistake,
  type JudgedGame,
  type JudgedMove,
  judgeTogether,
  moveGrades,
} from '#core/engine/judged-move.ts'
import { severityOf } from '#core/engine/review-formulas.ts'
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

/** The review of a game as it is kept on the device. */
export interface TrainingAnalysis extends JudgedGame {
  /** The mistakes have been looked at a second time. */
  readonly settled: boolean
  /** The server did it, not this device. */
  readonly byServer?: boolean
}

/** Names what each move was, now that all are known. */
export const settleGrades = (analysis: TrainingAnalysis, boardSize: number, copiedMoves: number): TrainingAnalysis => {
  const regraded = analysis.moves.map((move) => ({
    ...move,
    grade: gradeOf(boardSize, move.winrateLoss, move.scoreLoss),
  }))
  return { ...analysis, moves: judgeTogether(regraded, copiedMoves) }
}

/** In a file a pass is a point of its own, with both coordinates at -1. */
export const writePointList = (points: readonly (BoardPoint | undefined)[]): number[] =>
  points.flatMap((point) => (point ? [point.column, point.row] : [-1, -1]))

export function readPointList(value: unknown): (BoardPoint | undefined)[] {
  const numbers = (optionalList(value) ?? []).map((number) => readInt(number))
  return Array.from({ length: numbers.length >> 1 }, (_, index) =>
    pointAt(numbers[2 * index]!, numbers[2 * index + 1]!),
  )
}

const pointAt = (column: number, row: number) => (column < 0 || row < 0 ? undefined : { column, row })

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

export function writeTrainingAnalysis({ winRates, moves, settled, byServer }: TrainingAnalysis): JsonMap {
  return { winrates: winRates, moves: moves.map(writeMoveAnalysis), settled, byServer }
}

export function readTrainingAnalysis(json: JsonMap, boardSize: number): TrainingAnalysis {
  return {
    winRates: readList(json.winrates).map((rate) => readNumber(rate)),
    moves: readList(json.moves).map((move) => readMoveAnalysis(readMap(move), boardSize)),
    settled: json.settled === true,
    byServer: json.byServer === true,
  }
}

/** Lines and candidates take much room: only mistakes keep theirs, and finds what they were better than. */
export function writeMoveAnalysis(move: JudgedMove): JsonMap {
  const { candidates, before, after, winrateLoss } = move
  const [best] = candidates
  return {
    n: move.moveNumber,
    c: move.color,
    p: writePoint(move.point),
    sg: best ? writePointList([bestPointOf(move)]) : null,
    w: after.winrateBlack ?? 0.5,
    bw: before.winrateBlack ?? 0.5,
    l: winrateLoss,
    // What the points say is worked out again when it is read.
    g: severityOf(winrateLoss) ?? 'good',
    hc: best !== undefined,
    mt: isBestMove(move),
    bs: before.scoreLeadBlack ?? null,
    as: after.scoreLeadBlack ?? null,
    sl: move.scoreLoss ?? null,
    rc: move.rechecked,
    ...(isMistake(move)
      ? { pv: writePointList(best?.points ?? []), ppv: writePointList(move.punishment), cs: candidates.map(writeLine) }
      : isBestMove(move) && candidates.length > 1 && { cs: candidates.slice(0, 2).map(writeLine) }),
  }
}

export function readMoveAnalysis(json: JsonMap, boardSize: number): JudgedMove {
  if (!moveGrades.some((known) => known === json.g)) throw new FormatError(`No such grade: ${json.g}`)
  const isThere = (value: unknown) => value !== undefined && value !== null
  const winrateLoss = readNumber(json.l)
  const scoreLoss = optionalNumber(json.sl)
  const candidates = (optionalList(json.cs) ?? []).map((line) => readLine(readMap(line)))
  if (!candidates.length && isThere(json.sg)) candidates.push({ points: readPointList(json.sg), visits: 0 })
  return {
    moveNumber: readInt(json.n),
    color: readColor(json.c),
    ...(isThere(json.p) && { point: readPoint(json.p) }),
    before: { winrateBlack: readNumber(json.bw), scoreLeadBlack: optionalNumber(json.bs) },
    after: { winrateBlack: readNumber(json.w), scoreLeadBlack: optionalNumber(json.as) },
    winrateLoss,
    scoreLoss,
    grade: gradeOf(boardSize, winrateLoss, scoreLoss),
    candidates,
    punishment: readPointList(json.ppv),
    rechecked: json.rc === true,
  }
}

const writeLine = ({ points, visits, winrateBlack, scoreLeadBlack }: Line): JsonMap => {
  const [x, y] = writePointList(points.slice(0, 1))
  return { x, y, v: visits, w: winrateBlack ?? null, s: scoreLeadBlack ?? null, pv: writePointList(points) }
}

const readLine = (json: JsonMap): Line => ({
  points: [pointAt(readInt(json.x), readInt(json.y)), ...readPointList(json.pv).slice(1)],
  visits: readInt(json.v),
  winrateBlack: optionalNumber(json.w),
  scoreLeadBlack: optionalNumber(json.s),
})
