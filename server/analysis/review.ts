import type { EngineAnalysis, Line } from '#core/engine/analysis.ts'
import { categoryOf, classifyKeyMove, type MistakeKind } from '#core/engine/key-move.ts'
import { severityOf } from '#core/engine/review-formulas.ts'
import { type Follow, thinkAgain } from '#core/engine/second-thoughts.ts'
import type { GamePosition } from '#core/go/game-position.ts'
import type { RecordMove } from '#core/go/game-record.ts'
import { digestAt, type ReplayedGame } from '#core/go/game-replay.ts'
import { gameRulesWireName } from '#core/go/rules.ts'
import { sgfColorLetter, sgfResult } from '#core/go/sgf-text.ts'
import { type BoardPoint, opponentOf, type StoneColor } from '#core/go/stone.ts'
import { listTurns, lookForTurns } from './turns.ts'

export const reviewSpec = {
  key: 'review-full-v1',
  /** The same for the moves around which a game turned. */
  locateKey: 'review-locate-v1',
  revision: 'review-adjacent-dev-r1-v80-f200-p64-m1000-t10800',
  schemaVersion: 3,
  maxMoves: 1000,
} as const

/** Every position gets the first; those around a mistake the second, so that none is told on a hasty look. */
const usualVisits = 80
const closeVisits = 200
/** So many positions are looked at to find where a game turned. */
const mostLocated = 64

/** What the engine thinks of the position after so many moves, or with another one in place of the last and more komi. */
export type Look = (
  moveNumber: number,
  visits: number,
  instead?: RecordMove,
  moreKomi?: number,
) => Promise<EngineAnalysis>

export interface Evaluation {
  readonly analysis: EngineAnalysis
  readonly visits: number
}

/** Judges a whole game by the positions before and after each of its moves. `onProgress` hears of it from 0 to 1. */
export const reviewGame = (game: ReplayedGame, look: Look, onProgress: (share: number) => Promise<void>) =>
  review(game, look, onProgress, reviewSpec.key)

/** The same for the moves around which the game turned, as far as so many looks find them. */
export const locateMistakes = (game: ReplayedGame, look: Look, onProgress: (share: number) => Promise<void>) =>
  review(game, look, onProgress, reviewSpec.locateKey)

async function review(game: ReplayedGame, look: Look, onProgress: (share: number) => Promise<void>, key: string) {
  const evaluations: Evaluation[] = []
  const { moves } = game.record
  const positionCount = Math.min(moves.length + 1, key === reviewSpec.key ? Number.POSITIVE_INFINITY : mostLocated)
  const evaluate = async (position: number, visits: number) => {
    evaluations[position] = { analysis: await look(position, visits), visits }
  }
  let looks = 0
  await lookForTurns(evaluations, moves.length, positionCount, async (position) => {
    await evaluate(position, usualVisits)
    await onProgress((0.7 * ++looks) / positionCount)
  })
  const lossOf = (number: number) => {
    const [before, after] = [evaluations[number - 1], evaluations[number]]
    return before && after && lossBetween(moves[number - 1]!.color, before, after)
  }
  const hasty = () => {
    const mistakes = moves.map((_, index) => index + 1).filter((number) => lossOf(number)?.severity)
    return [...new Set(mistakes.flatMap((number) => [number - 1, number]))].filter(
      (position) => evaluations[position]!.visits < closeVisits,
    )
  }
  // A closer look may find other mistakes beside the first ones.
  for (let positions = hasty(); positions.length; positions = hasty()) {
    for (const position of positions) {
      await evaluate(position, closeVisits)
      const close = evaluations.filter(({ visits }) => visits >= closeVisits).length
      await onProgress(0.7 + (0.15 * close) / positionCount)
    }
  }
  await followPromises(game, evaluations, look, (share) => onProgress(0.85 + 0.15 * share))
  return resultOf(game, evaluations, lossOf, key)
}

/** Replaces what a search has only promised of other moves than a mistake by what follows them. */
async function followPromises(
  { record, positions }: ReplayedGame,
  evaluations: Evaluation[],
  look: Look,
  onProgress: (share: number) => Promise<void>,
) {
  for (const [index, move] of record.moves.entries()) {
    const [before, after] = [evaluations[index], evaluations[index + 1]]
    if (!before || !after) continue
    const follow: Follow = (instead, visits = usualVisits, moreKomi) => look(index + 1, visits, instead, moreKomi)
    const moves = await thinkAgain(positions[index]!.board, move, before.analysis, after.analysis, follow)
    evaluations[index] = { ...before, analysis: { ...before.analysis, moves } }
    await onProgress((index + 1) / record.moves.length)
  }
}

export function lossBetween(
  color: StoneColor,
  { analysis: before }: Pick<Evaluation, 'analysis'>,
  { analysis: after }: Pick<Evaluation, 'analysis'>,
) {
  const difference = (a: number | undefined, b: number | undefined) =>
    a === undefined || b === undefined ? null : color === 'black' ? a - b : b - a
  const winrate = difference(before.winrateBlack, after.winrateBlack)
  const score = difference(before.scoreLeadBlack, after.scoreLeadBlack)
  return { winrate, score, severity: severityOf(winrate ?? 0, score ?? 0) }
}

const orNone = (loss: number | null) => (loss === null ? null : Math.max(loss, 0))

/** What every review tells. Only some positions may have been looked at, but the last one always was. */
export function outlineOf<Move>(
  { sourceDigest }: ReplayedGame['record'],
  evaluations: readonly Evaluation[],
  keyMoves: readonly Move[],
  { key, revision, schemaVersion }: { readonly key: string; readonly revision: string; readonly schemaVersion: number },
) {
  const last = evaluations.at(-1)!.analysis
  return {
    resultSummary: leadText(last.scoreLeadBlack),
    finalWinrateBlack: last.winrateBlack ?? null,
    finalScoreLeadBlack: last.scoreLeadBlack ?? null,
    // Unlike `map` this leaves out what was not looked at.
    winrateCurve: evaluations.flatMap(({ analysis }, moveNumber) => ({
      moveNumber,
      winrateBlack: analysis.winrateBlack ?? null,
      scoreLeadBlack: analysis.scoreLeadBlack ?? null,
    })),
    keyMoves,
    generatedAt: new Date().toISOString(),
    specKey: key,
    specRevision: revision,
    resultSchemaVersion: schemaVersion,
    sourceHash: sourceDigest,
  }
}

function resultOf(
  game: ReplayedGame,
  evaluations: readonly Evaluation[],
  lossOf: (moveNumber: number) => ReturnType<typeof lossBetween> | undefined,
  key: string,
) {
  const { record, positions } = game
  const total = record.moves.length
  const everyMove = [{ fromMoveNumber: 1, toMoveNumber: total }]
  const moveAssessments = record.moves.flatMap(({ color, point }, index) => {
    const number = index + 1
    const loss = lossOf(number)
    if (!loss) return []
    const { winrate, score, severity } = loss
    return {
      moveNumber: number,
      color: sgfColorLetter(color),
      ...placeOf(point),
      beforePositionHash: digestAt(game, index),
      afterPositionHash: digestAt(game, number),
      metricMethod: 'ADJACENT_POSITION_DELTA',
      signedWinrateDelta: winrate,
      signedScoreDelta: score,
      winrateLoss: orNone(winrate),
      scoreLoss: orNone(score),
      gradePolicyRevision: reviewSpec.revision,
      severity: severity?.toUpperCase() ?? null,
      evidenceStatus: 'VALID',
      warnings: [],
      before: evaluationAt(index, evaluations),
      after: evaluationAt(number, evaluations),
      comparison: null,
      candidates: [],
    }
  })
  const keyMoves = record.moves.flatMap((move, index) => {
    const loss = lossOf(index + 1)
    return loss?.severity ? judgeMove(index + 1, move, loss, record.size, positions, evaluations) : []
  })
  const evaluated = moveAssessments.map(({ moveNumber }) => moveNumber)
  const missing = record.moves.map((_, index) => index + 1).filter((number) => !evaluated.includes(number))
  return {
    ...outlineOf(record, evaluations, keyMoves, { ...reviewSpec, key }),
    intervalSwings: listTurns(evaluations),
    reviewIdentity: {
      branchKey: 'main',
      boardSize: record.size,
      rules: gameRulesWireName(record.rules),
      komi: record.komi,
      initialPositionIdentity: digestAt(game, 0),
      analysisRevision: '1',
      reportPerspective: 'BLACK',
      positionHashScheme: 'app-position-sha256-v1',
    },
    coverage: {
      state: missing.length ? 'PARTIAL' : 'COMPLETE',
      totalMoves: total,
      evaluatedMoveCount: evaluated.length,
      targetMoveRanges: everyMove,
      evaluatedMoveRanges: rangesOf(evaluated),
      missingMoveRanges: rangesOf(missing),
      unresolvedMoveRanges: [],
    },
    resultCompleteness: 'COMPLETE',
    totalDetectedProblemMoves: keyMoves.length,
    warnings: [],
    terminationReason: 'COMPLETED',
    moveAssessments,
  }
}

/** Numbers in their order, as ranges without gaps. */
function rangesOf(numbers: readonly number[]) {
  const starts = numbers.filter((number, index) => numbers[index - 1] !== number - 1)
  const ends = numbers.filter((number, index) => numbers[index + 1] !== number + 1)
  return starts.map((fromMoveNumber, index) => ({ fromMoveNumber, toMoveNumber: ends[index]! }))
}

const leadText = (lead = 0) =>
  Math.abs(lead) < 0.05 ? '0' : sgfResult(lead > 0 ? 'black' : 'white', Math.abs(lead).toFixed(1))

function evaluationAt(positionNumber: number, evaluations: readonly Evaluation[]) {
  const { analysis, visits } = evaluations[positionNumber]!
  const { winrateBlack = null, scoreLeadBlack = null } = analysis
  return { positionNumber, winrateBlack, scoreLeadBlack, visits }
}

/** What there is to know of a move that lost something. */
export const judgeMove = (
  moveNumber: number,
  { color, point }: RecordMove,
  { winrate, score, severity }: ReturnType<typeof lossBetween>,
  boardSize: number,
  positions: readonly GamePosition[],
  evaluations: readonly Evaluation[],
) => ({
  moveNumber,
  color: sgfColorLetter(color),
  ...placeOf(point),
  winrateLoss: orNone(winrate),
  scoreLoss: orNone(score),
  severity: severity?.toUpperCase(),
  ...explain(moveNumber, score, boardSize, positions, evaluations),
})

const shownCandidates = 3

/** What would have been better than a move, what it allowed, and what there was to see. */
function explain(
  moveNumber: number,
  score: number | null,
  boardSize: number,
  positions: readonly GamePosition[],
  evaluations: readonly Evaluation[],
) {
  const { toPlay: color, board, move: last, before: earlier } = positions[moveNumber - 1]!
  const before = evaluations[moveNumber - 1]!.analysis
  const [answer] = evaluations[moveNumber]!.analysis.moves
  const detail = classifyKeyMove(
    { color, point: positions[moveNumber]!.move!.point, candidates: before.moves, scoreLoss: score ?? undefined },
    { board, earlier: earlier?.board, lastPoint: last?.point },
  )
  const isUseful = before.moves[0]?.points[0] !== undefined
  return {
    reasonCode: categoryOf(detail, boardSize, moveNumber) ?? null,
    suggestedAction: isUseful ? 'PRACTICE_VARIATION' : 'REVIEW_POSITION',
    // Apps take an only move for a single one.
    mistakeType: mistakeTypes[detail.kind === 'onlyMove' && detail.bestArea.length > 1 ? 'general' : detail.kind],
    candidates: before.moves.slice(0, shownCandidates).map((move) => candidateOf(move, color, before)),
    punishLine: answer ? lineOf(answer.points, opponentOf(color)) : [],
    marks: {
      capturable: detail.capturable.map(pointOf),
      savable: detail.savable.map(pointOf),
      endangered: detail.endangered.map(pointOf),
    },
  }
}

const mistakeTypes: Readonly<Record<MistakeKind, string | null>> = {
  onlyMove: 'ONLY_MOVE',
  wrongArea: 'WRONG_AREA',
  wrongPoint: 'WRONG_POINT',
  missedUrgent: 'MISSED_URGENT',
  general: 'GENERAL',
  insufficient: null,
}

const candidateOf = (move: Line, color: StoneColor, { visits }: EngineAnalysis) => ({
  ...placeOf(move.points[0]),
  winrateBlack: move.winrateBlack ?? null,
  scoreLeadBlack: move.scoreLeadBlack ?? null,
  prior: visits ? Math.min(move.visits / visits, 1) : null,
  pv: lineOf(move.points, color),
})

const lineOf = (points: Line['points'], first: StoneColor) =>
  points.map((point, index) => ({
    color: sgfColorLetter(index % 2 ? opponentOf(first) : first),
    ...placeOf(point),
  }))

const pointOf = ({ column, row }: BoardPoint) => ({ row, col: column })
const placeOf = (point: BoardPoint | undefined) => ({
  row: point?.row ?? null,
  col: point?.column ?? null,
  pass: point === undefined,
})
