import { severityOf } from '#core/engine/review-formulas.ts'
import { digestAt, type ReplayedGame } from '#core/go/game-replay.ts'
import { gameRulesWireName } from '#core/go/rules.ts'
import { sgfColorLetter } from '#core/go/sgf-text.ts'
import type {
  EngineFingerprint,
  GameAnalysisResult,
  KeyMove,
  MoveAssessment,
  MoveRange,
  ReviewCoverage,
} from './analysis-result.ts'

const quickV1Revision = 'quick-v1-r1'
const quickV2Revision = 'quick-v2-r1-p64-c24-f40-v80-s080-e050-100-200-k12-c3-pv8-t180'
export const reviewRevision = 'review-adjacent-dev-r1-v80-f200-p64-m1000-t10800'

/**
 * Whether an analysis belongs to the game on this device and agrees with itself. One that does not is never shown: the
 * record may have changed, or another server may answer.
 */
export function acceptsAnalysis(result: GameAnalysisResult, game: ReplayedGame | undefined): boolean {
  if (result.specKey === 'quick-v1') {
    return result.resultSchemaVersion === 1 && [undefined, quickV1Revision].includes(result.specRevision)
  }
  if (!game || result.sourceHash !== game.record.sourceDigest || !isKnownEngine(result.engineFingerprint)) return false
  if (result.specKey === 'quick-v2') {
    return result.resultSchemaVersion === 2 && result.specRevision === quickV2Revision
  }
  return acceptsReview(result, game)
}

const isDigest = (text: string) => /^[0-9a-f]{64}$/.test(text)

const isKnownEngine = (engine: EngineFingerprint | undefined) =>
  engine !== undefined &&
  engine.engineName.trim() !== '' &&
  [engine.modelSha256, engine.configSha256, engine.binarySha256].every(isDigest)

function acceptsReview(result: GameAnalysisResult, game: ReplayedGame): boolean {
  const { specKey, specRevision, resultSchemaVersion, review, keyMoves } = result
  const isReview = specKey === 'review-locate-v1' || specKey === 'review-full-v1'
  if (!isReview || specRevision !== reviewRevision || resultSchemaVersion !== 3) return false
  const { coverage, moveAssessments, completeness, totalDetectedProblemMoves } = review ?? {}
  const { length: total } = game.record.moves
  if (!coverage || !moveAssessments || total < 1 || total > 1000 || !isOfGame(result, game)) return false
  if (coverage.totalMoves !== total || completeness !== 'complete') return false

  const covered = coveredMoves(coverage, total, specKey === 'review-full-v1')
  if (!covered) return false
  const seen = new Set<number>()
  const problems = new Map<number, MoveAssessment>()
  for (const assessment of moveAssessments) {
    const { moveNumber = 0, severity } = assessment
    if (seen.has(moveNumber) || covered.missing.has(moveNumber) || !isOfMove(assessment, game)) return false
    seen.add(moveNumber)
    if (!covered.evaluated.has(moveNumber)) {
      if (assessment.evidenceStatus !== 'insufficient' || severity !== 'unknown') return false
    } else if (!isSound(assessment)) return false
    if (severity !== 'unknown') problems.set(moveNumber, assessment)
  }
  return (
    seen.size === covered.evaluated.size + covered.unresolved.size &&
    totalDetectedProblemMoves === problems.size &&
    keyMoves.length === problems.size &&
    keyMoves.every((move) => isSameMove(move, problems.get(move.moveNumber)))
  )
}

function isOfGame({ review }: GameAnalysisResult, game: ReplayedGame): boolean {
  const { record } = game
  const identity = review?.identity
  return (
    identity?.branchKey === 'main' &&
    identity.boardSize === record.size &&
    identity.rules === gameRulesWireName(record.rules) &&
    identity.komi === record.komi &&
    identity.initialPositionIdentity === digestAt(game, 0) &&
    identity.reportPerspective === 'BLACK' &&
    identity.positionHashScheme === 'app-position-sha256-v1' &&
    /^[+-]?\d+$/.test(identity.analysisRevision ?? '')
  )
}

/** Which moves were judged, and which could not be; nothing when that doesn't add up. */
function coveredMoves(coverage: ReviewCoverage, total: number, isFull: boolean) {
  const target = movesIn(coverage.targetMoveRanges, total)
  const evaluated = movesIn(coverage.evaluatedMoveRanges, total)
  const missing = movesIn(coverage.missingMoveRanges, total)
  const unresolved = movesIn(coverage.unresolvedMoveRanges, total)
  if (target?.size !== total || !evaluated || !missing || !unresolved) return undefined
  const all = new Set([...evaluated, ...missing, ...unresolved])
  const isDisjoint = all.size === evaluated.size + missing.size + unresolved.size
  const isWhole = evaluated.size === total
  if (!isDisjoint || all.size !== total || evaluated.size === 0 || coverage.evaluatedMoveCount !== evaluated.size) {
    return undefined
  }
  if (coverage.state !== (isWhole ? 'complete' : 'partial') || (isFull && !isWhole)) return undefined
  return { evaluated, missing, unresolved }
}

function movesIn(ranges: readonly MoveRange[] | undefined, total: number): Set<number> | undefined {
  if (!ranges) return undefined
  const moves = new Set<number>()
  for (const { fromMoveNumber: from = 0, toMoveNumber: to = 0 } of ranges) {
    if (from < 1 || to > total || to < from) return undefined
    for (let move = from; move <= to; move++) {
      if (moves.has(move)) return undefined
      moves.add(move)
    }
  }
  return moves
}

function isOfMove(assessment: MoveAssessment, game: ReplayedGame): boolean {
  const { moveNumber = 0, color, pass, row, col } = assessment
  const move = game.record.moves[moveNumber - 1]
  return (
    move !== undefined &&
    color === sgfColorLetter(move.color) &&
    pass === (move.point === undefined) &&
    row === move.point?.row &&
    col === move.point?.column &&
    assessment.beforePositionHash === digestAt(game, moveNumber - 1) &&
    assessment.afterPositionHash === digestAt(game, moveNumber) &&
    assessment.metricMethod === 'adjacentPositionDelta' &&
    assessment.gradePolicyRevision === reviewRevision
  )
}

/** Whether the losses and the verdict follow from the positions before and after, and these were looked at enough. */
function isSound(assessment: MoveAssessment): boolean {
  const { moveNumber, color, before, after, severity, evidenceStatus } = assessment
  if (evidenceStatus !== 'valid' || !before || !after) return false
  if (before.positionNumber !== moveNumber! - 1 || after.positionNumber !== moveNumber) return false
  const isRate = (rate: number | undefined) => rate === undefined || (rate >= 0 && rate <= 1)
  if (!isRate(before.winrateBlack) || !isRate(after.winrateBlack)) return false
  const visits = Math.min(before.visits ?? 0, after.visits ?? 0)
  const sign = color === 'B' ? 1 : -1
  const delta = (from: number | undefined, to: number | undefined) =>
    from === undefined || to === undefined ? undefined : sign * (from - to)
  const rate = delta(before.winrateBlack, after.winrateBlack)
  const score = delta(before.scoreLeadBlack, after.scoreLeadBlack)
  if (rate === undefined && score === undefined) return false
  const loss = (value: number | undefined) => value && Math.max(value, 0)
  return (
    agree(assessment.signedWinrateDelta, rate) &&
    agree(assessment.signedScoreDelta, score) &&
    agree(assessment.winrateLoss, loss(rate)) &&
    agree(assessment.scoreLoss, loss(score)) &&
    severity === (severityOf(rate ?? 0, score ?? 0) ?? 'unknown') &&
    visits >= (severity === 'unknown' ? 80 : 200)
  )
}

const agree = (a: number | undefined, b: number | undefined) =>
  a === undefined || b === undefined ? a === b : Math.abs(a - b) < 1e-8

const isSameMove = (move: KeyMove, assessed: MoveAssessment | undefined) =>
  assessed !== undefined &&
  move.color === assessed.color &&
  move.row === assessed.row &&
  move.col === assessed.col &&
  move.pass === assessed.pass &&
  move.severity === assessed.severity &&
  agree(move.winrateLoss, assessed.winrateLoss) &&
  agree(move.scoreLoss, assessed.scoreLoss)
