import { clamp } from '../clamp.ts'
import type { StoneColor } from '../go/stone.ts'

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

/** How well a move was played, from 0 to 100, by the win rate that it lost. */
export function accuracyOf(winRateLoss: number): number {
  if (winRateLoss <= 0.001) return 100
  return clamp(100 * Math.exp(-4 * winRateLoss), 0, 100)
}

/** No move counts as more points lost than this, else one blunder would outweigh a whole game. */
export const mostPointsLost = 20

const rankBuckets = [
  ['pro', 0.6],
  ['dan5', 1],
  ['dan1', 1.5],
  ['kyu1', 2.2],
  ['kyu5', 3.2],
  ['kyu10', 4.5],
  ['kyu15', Number.POSITIVE_INFINITY],
] as const

export type RankBucket = (typeof rankBuckets)[number][0]

/** A rough guess at a rank from the points lost in a game. Small boards and short games don't tell. */
export function rankBucketOf(
  boardSize: number,
  { moves, pointsLost }: { readonly moves: number; readonly pointsLost: number | undefined },
): RankBucket | undefined {
  if (boardSize !== 19 || moves < 30 || pointsLost === undefined) return undefined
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

/**
 * The last move after which the loser was never even again, when it threw the game away. `winRates` are black's: one for
 * the start and one for the position after each move. `lossOf` tells what the loser lost with a move; nothing with one
 * of the winner's.
 */
export function decidingMove(
  winRates: readonly number[],
  loser: StoneColor,
  lossOf: (moveNumber: number) => number,
): number | undefined {
  const even = winRates.findLastIndex((rate) => winRateFor(loser, rate) >= 0.5)
  const decided = even + 1
  return even >= 0 && decided < winRates.length && lossOf(decided) >= 0.1 ? decided : undefined
}
