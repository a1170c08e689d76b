import { isBestMove, isMistake, type JudgedGame, type JudgedMove } from '#core/engine/judged-move.ts'
import {
  accuracyOf,
  decidingMove,
  type GamePhase,
  gamePhaseOf,
  isOpen,
  leadFor,
  mostPointsLost,
  type RankBucket,
  rankBucketOf,
  winRateFor,
} from '#core/engine/review-formulas.ts'
import type { GameRecord } from '#core/go/game-record.ts'
import { opponentOf, type StoneColor } from '#core/go/stone.ts'

/** From the best down. */
export const trainingTiers = ['best', 'good', 'acceptable', 'dubious', 'mistake', 'blunder'] as const
export type TrainingTier = (typeof trainingTiers)[number]

/** A move that was better than all others, and was found. */
export interface Find {
  readonly moveNumber: number
  readonly quality: 'divine' | 'brilliant'
}

interface BestRun {
  readonly length: number
  readonly first: number
  readonly last: number
}

/** One side's game in figures. */
export interface ColourReviewSummary {
  /**
   * From 0 to 100, while the game was open, and for every mistake; missing where it never was open, or where not every move
   * was looked at.
   */
  readonly accuracy: number | undefined
  readonly byPhase: Readonly<Record<GamePhase, number | undefined>>
  readonly counts: Readonly<Record<TrainingTier, number>>
  /** How often it played what the engine would have, in percent. */
  readonly matchRate: number | undefined
  readonly pointsLost: number | undefined
  readonly rank: RankBucket | undefined
  readonly finds: readonly Find[]
  readonly longestRun: BestRun | undefined
}

export interface GameReviewSummary {
  readonly black: ColourReviewSummary
  readonly white: ColourReviewSummary
  /** The move that lost the game. */
  readonly decidingMove: number | undefined
}

export function summarizeGameReview(
  { moves, winRates }: JudgedGame,
  { size, firstStones, moves: played }: Pick<GameRecord, 'size' | 'firstStones' | 'moves'>,
  winner: StoneColor | undefined,
): GameReviewSummary {
  const counted = moves.filter(({ excluded }) => !excluded)
  // Where only some moves were looked at, they are those around mistakes: they don't tell how well anybody played.
  const isWhole = moves.length === played.length
  const sideOf = (color: StoneColor) => {
    const side = summarizeSide(
      counted.filter((move) => move.color === color),
      size,
      firstStones.length > 0,
    )
    return isWhole ? side : { ...side, ...untold }
  }
  const loser = winner && opponentOf(winner)
  const decided =
    loser && winRates.length === moves.length + 1
      ? decidingMove(winRates, loser, (number) => {
          const move = moves[number - 1]!
          return move.color === loser && isMistake(move)
        })
      : undefined
  return {
    black: sideOf('black'),
    white: sideOf('white'),
    decidingMove: decided,
  }
}

const untold = {
  accuracy: undefined,
  byPhase: { opening: undefined, middleGame: undefined, endgame: undefined },
  rank: undefined,
}

function summarizeSide(moves: readonly JudgedMove[], boardSize: number, hasHandicap: boolean): ColourReviewSummary {
  const phaseOf = ({ moveNumber }: JudgedMove) => gamePhaseOf(boardSize, moveNumber)
  const open = moves.filter((move) => isOpen(boardSize, move.before) || phaseOf(move) === 'opening')
  // A decided game says little, but no phase with mistakes in it was played without a fault.
  const telling = moves.filter((move) => open.includes(move) || isMistake(move))
  const accuracyIn = (phase?: GamePhase) => {
    const isThen = (move: JudgedMove) => !phase || phaseOf(move) === phase
    const accuracies = telling.filter(isThen).map(({ winrateLoss, scoreLoss }) => accuracyOf(winrateLoss, scoreLoss))
    return open.some(isThen) ? mean(accuracies) : undefined
  }
  const counts = { best: 0, good: 0, acceptable: 0, dubious: 0, mistake: 0, blunder: 0 }
  for (const move of moves) counts[qualityOf(move)]++
  const withBest = moves.filter(({ candidates }) => candidates.length)
  const losses = open.flatMap(({ scoreLoss }) => (scoreLoss === undefined ? [] : Math.min(scoreLoss, mostPointsLost)))
  const pointsLost = mean(losses)
  return {
    accuracy: accuracyIn(),
    byPhase: { opening: accuracyIn('opening'), middleGame: accuracyIn('middleGame'), endgame: accuracyIn('endgame') },
    counts,
    matchRate: mean(withBest.map((move) => (isBestMove(move) ? 100 : 0))),
    pointsLost,
    rank: hasHandicap ? undefined : rankBucketOf(boardSize, { moves: losses.length, pointsLost }),
    finds: findsOf(moves, boardSize),
    longestRun: longestRunOf(withBest),
  }
}

function qualityOf(move: JudgedMove): TrainingTier {
  const { grade } = move
  if (grade === 'inaccuracy') return 'dubious'
  if (grade !== 'good') return grade
  if (isBestMove(move)) return 'best'
  return move.winrateLoss < 0.02 ? 'good' : 'acceptable'
}

const mean = (values: readonly number[]) =>
  values.length ? values.reduce((sum, value) => sum + value, 0) / values.length : undefined

/** The three moves that stood out most from what else there was to play. */
function findsOf(moves: readonly JudgedMove[], boardSize: number): Find[] {
  return moves
    .flatMap((move) => {
      const gap = gapOf(move, boardSize)
      return gap === undefined ? [] : { moveNumber: move.moveNumber, gap }
    })
    .sort((a, b) => b.gap - a.gap || a.moveNumber - b.moveNumber)
    .slice(0, 3)
    .map(({ moveNumber, gap }) => ({ moveNumber, quality: gap >= divineGap ? 'divine' : 'brilliant' }))
}

const divineGap = 0.25

/** How much the best move was ahead of the second, in win rate; nothing when that was no find. */
function gapOf(move: JudgedMove, boardSize: number) {
  const { color, point, candidates } = move
  const [best, second] = candidates
  const before = winRateFor(color, move.before.winrateBlack ?? 0.5)
  if (!point || !isBestMove(move) || before <= 0.05 || before >= 0.95 || !best || !second || best.visits <= 7)
    return undefined
  const rateGap = difference(best.winrateBlack, second.winrateBlack, (rate) => winRateFor(color, rate)) ?? 0
  const scoreGap = difference(best.scoreLeadBlack, second.scoreLeadBlack, (lead) => leadFor(color, lead)) ?? 0
  return rateGap >= 0.1 || scoreGap >= (boardSize < 13 ? 2 : 3) ? rateGap : undefined
}

function difference(a: number | undefined, b: number | undefined, view: (value: number) => number) {
  return a === undefined || b === undefined ? undefined : view(a) - view(b)
}

/** Passes neither make a run nor end one. */
function longestRunOf(moves: readonly JudgedMove[]): BestRun | undefined {
  let longest: BestRun | undefined
  let run: BestRun | undefined
  for (const move of moves) {
    const { moveNumber } = move
    if (!move.point) continue
    run = isBestMove(move)
      ? { length: (run?.length ?? 0) + 1, first: run?.first ?? moveNumber, last: moveNumber }
      : undefined
    if (run && run.length > (longest?.length ?? 2)) longest = run
  }
  return longest
}
