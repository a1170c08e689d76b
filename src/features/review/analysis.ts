import type { Line, Outlook } from '#core/engine/analysis.ts'
import { type JudgedMove, judgeTogether } from '#core/engine/judged-move.ts'
import { classifyKeyMove } from '#core/engine/key-move.ts'
import type { GamePosition } from '#core/go/game-position.ts'
import type { GameRecord } from '#core/go/game-record.ts'
import { isSamePlace, type StoneColor } from '#core/go/stone.ts'
import { type GameReviewSummary, summarizeGameReview } from './summary.ts'
import { type Why, whyOf } from './why.ts'

/** A move of a reviewed game that one should look at. */
export interface ReviewKeyMove extends JudgedMove {
  readonly why: Why
}

/** Moves between which a game turned, though nobody has looked at each of them. */
export interface Swing {
  readonly fromMove: number
  readonly toMove: number
}

/** What is known of a finished game, whoever has looked at it. */
export interface ReviewAnalysis {
  /** The server move by move, the server with a few looks, or this device. */
  readonly by: 'review' | 'quick' | 'device'
  /** The server's name for the way in which it has looked. */
  readonly specKey?: string | undefined
  /** Of the first kind that servers made: no coach leads through it. */
  readonly isUnguided?: boolean
  /** After so many moves. Where nobody has looked there is none; one without chances was looked at in vain. */
  readonly curve: readonly (Outlook | undefined)[]
  /** In the order of the game. */
  readonly keyMoves: readonly ReviewKeyMove[]
  readonly swings: readonly Swing[]
  /** Every move was looked at. */
  readonly isComplete: boolean
  readonly summary: GameReviewSummary
}

/** A finished game, with the position after each of its moves. */
export interface PlayedGame {
  readonly record: GameRecord
  readonly positions: readonly GamePosition[]
  readonly winner: StoneColor | undefined
  /** Whose game it is; nothing for a game of others. */
  readonly viewer?: StoneColor | undefined
}

interface Findings extends Pick<ReviewAnalysis, 'by' | 'specKey' | 'curve' | 'swings' | 'isUnguided'> {
  /** Those that were looked at, in the order of the game. */
  readonly moves: readonly JudgedMove[]
  /** What the server has seen around its mistakes, by their numbers. */
  readonly whys?: ReadonlyMap<number, Why>
}

export function reviewOf(game: PlayedGame, { moves, whys, ...rest }: Findings): ReviewAnalysis {
  const { record, positions, winner } = game
  const checked = moves.map((move) => ({ ...move, candidates: playableLines(positions[move.moveNumber - 1]!, move) }))
  const judged = judgeTogether(checked)
  return {
    ...rest,
    keyMoves: judged
      .filter(({ grade }) => grade !== 'good')
      .map((move) => ({ ...move, why: whys?.get(move.moveNumber) ?? seenOnBoard(game, move) })),
    isComplete: record.moves.length > 0 && moves.length === record.moves.length,
    summary: summarizeGameReview({ winRates: winRatesOf(rest.curve), moves: judged }, record, winner),
  }
}

/** For the curve of a game: positions that were left out on purpose leave no gap. */
export const curvePoints = (curve: ReviewAnalysis['curve']) =>
  curve.flatMap((outlook, move) => (outlook ? { move, winRate: outlook.winrateBlack } : []))

/** Nothing where a position was left out. */
const winRatesOf = (curve: readonly (Outlook | undefined)[]): number[] => {
  const known = Array.from(curve, (outlook) => outlook?.winrateBlack)
  return known.every((rate) => rate !== undefined) ? known : []
}

/**
 * Nothing is ever shown that can't be played, nor the move of the game as something better; nor a pass, of which a hasty look
 * promises too much.
 */
function playableLines(before: GamePosition, { color, point, grade, candidates, rechecked }: JudgedMove): Line[] {
  if (before.toPlay !== color) return []
  return candidates.flatMap((line) => {
    const [first] = line.points
    if (grade !== 'good' && (isSamePlace(first, point) || !(first || rechecked))) return []
    const playable = before.along(line.points.map((point) => ({ point }))).length - 1
    return playable > 0 ? { ...line, points: line.points.slice(0, playable) } : []
  })
}

function seenOnBoard({ positions }: PlayedGame, move: JudgedMove): Why {
  const { board, before, move: last } = positions[move.moveNumber - 1]!
  return whyOf(classifyKeyMove(move, { board, earlier: before?.board, lastPoint: last?.point }), move, board)
}
