import { clamp } from '../clamp.ts'
import type { StoneColor } from '../go/stone.ts'
import type { Outlook } from './analysis.ts'

/** What every review of a game calculates alike, whoever analysed it. Win rates are shares from 0 to 1. */

export type GamePhase = 'opening' | 'middleGame' | 'endgame'

/** The last moves of the opening and of the middle game: 40 and 160 on 19 lines. */
export function gamePhaseLimits(boardSize: number): { readonly opening: number; readonly middleGame: number } {
  const share = boardSize ** 2 / 361
  return { opening: Math.round(share * 40), middleGame: Math.round(share * 160) }
}

export function gamePhaseOf(boardSize: number, moveNumber: number): GamePhase {
  const { opening, middleGame } = gamePhaseLimits(boardSize)
  if (moveNumber <= opening) return 'opening'
  return moveNumber <= middleGame ? 'middleGame' : 'endgame'
}

/** What lost points would cost in an even game of good players. A quick look may be off by half a point. */
const costOfPoints = (points: number) => clamp((points - 0.5) / 2)

/**
 * How well a move was played, from 0 to 100, by the win rate that it lost or by its points, whichever is worse: who is far
 * behind has hardly any win rate left to lose.
 */
export function accuracyOf(winRateLoss: number, scoreLoss = 0): number {
  const loss = Math.max(winRateLoss, costOfPoints(scoreLoss))
  return loss <= 0.001 ? 100 : 100 * Math.exp(-4 * loss)
}

/** Once a game is decided, moves no longer tell how well somebody plays. */
export const isOpen = (boardSize: number, { winrateBlack = 0.5, scoreLeadBlack = 0 }: Outlook): boolean =>
  winrateBlack >= 0.05 && winrateBlack <= 0.95 && Math.abs(scoreLeadBlack) <= 2 * boardSize

/** No move counts as more points lost than this, else one blunder would outweigh a whole game. */
export const mostPointsLost = 20

/** By the points that players of these ranks lose with a move in the eyes of our engine. */
const rankBuckets = [
  ['pro', 0.08],
  ['dan5', 0.15],
  ['dan1', 0.28],
  ['kyu1', 0.42],
  ['kyu5', 0.78],
  ['kyu10', 1.05],
  ['kyu15', Number.POSITIVE_INFINITY],
] as const

export type RankBucket = (typeof rankBuckets)[number][0]

const fewestMovesForRank = 40

/**
 * A rough guess at a rank from the points lost while a game was open. Small boards don't tell, nor do games that were short
 * or soon decided.
 */
export function rankBucketOf(
  boardSize: number,
  { moves, pointsLost }: { readonly moves: number; readonly pointsLost: number | undefined },
): RankBucket | undefined {
  if (boardSize !== 19 || moves < fewestMovesForRank || pointsLost === undefined) return undefined
  return rankBuckets.find(([, limit]) => pointsLost < limit)![0]
}

export type MistakeSeverity = 'inaccuracy' | 'mistake' | 'blunder'

const severities: readonly (readonly [MistakeSeverity, winRateLoss: number, scoreLoss: number])[] = [
  ['blunder', 0.2, 6],
  ['mistake', 0.1, 3],
  ['inaccuracy', 0.05, 1],
]

/** How bad a move was, by the win rate that it lost, or by its points where these are to count too. */
export function severityOf(winRateLoss: number, scoreLoss = 0): MistakeSeverity | undefined {
  return severities.find(([, rate, score]) => winRateLoss >= rate || scoreLoss >= score)?.[0]
}

/** A move that loses so many points is a mistake, whatever the chances are. */
export const pointsOfMistake = (boardSize: number): number => (boardSize < 13 ? 2 : boardSize < 19 ? 3 : 5)

/** A share of black's, as this side sees it. */
export const winRateFor = (color: StoneColor, winRateBlack: number) =>
  color === 'black' ? winRateBlack : 1 - winRateBlack

/** A lead of black's in points, as this side sees it. */
export const leadFor = (color: StoneColor, leadBlack: number) => (color === 'black' ? leadBlack : -leadBlack)

/** A game turns where the loser's chances fall by so much. */
const turn = 0.1

/**
 * The last move after which the loser was never even again, when it threw the game away. `winRates` are black's: one for
 * the start and one for the position after each move. `isMistake` tells whether a move was one of the loser's mistakes.
 */
export function decidingMove(
  winRates: readonly number[],
  loser: StoneColor,
  isMistake: (moveNumber: number) => boolean,
): number | undefined {
  const chances = winRates.map((rate) => winRateFor(loser, rate))
  const even = chances.findLastIndex((chance) => chance >= 0.5)
  const decided = even + 1
  const hasTurned = even >= 0 && decided < chances.length && chances[even]! - chances[decided]! >= turn
  return hasTurned && isMistake(decided) ? decided : undefined
}
