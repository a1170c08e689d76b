import { clamp } from '#core/clamp.ts'
import { ranks } from '#core/rating/ranks.ts'

/** A rating value counts 100 for each rank from 30k up; what is beyond the last hundred are the points of the rank. */
export function rankAt(value: number): string {
  return ranks[indexAt(value)]!
}

export const pointsAt = (value: number): number => round(value - 100 * indexAt(value))

/** Who chooses a rank begins in its middle. */
export const valueOfRank = (rank: string): number => 100 * Math.max(ranks.indexOf(rank), 0) + 50

function indexAt(value: number): number {
  return clamp(Math.floor(value / 100), 0, ranks.length - 1)
}

export const round = (value: number) => Math.round(value * 100) / 100

const base = 10
const mostAdjusted = 1

export interface FinishedGame {
  /** 1 for a win, 0.5 for a draw, 0 for a loss. */
  readonly result: number
  /** The opponent's rank less the player's. */
  readonly rankGap: number
  readonly reason: string
  readonly margin?: number
  readonly moveCount: number
}

export interface Breakdown {
  readonly base: number
  readonly adjustment: number
  readonly performanceAdj: number
  readonly performanceBasis: 'NEUTRAL' | 'SCORE_MARGIN' | 'RESIGN_LENGTH' | 'DISCONNECT'
  readonly scoreMargin?: number
  readonly moveCount?: number
  readonly rankGapAdj: number
  readonly rankGap: number
  readonly capped: boolean
}

/** What a game is worth: ten points, and up to one for how clear it was and for who the opponent was. */
export function worthOf({ result, rankGap, reason, margin, moveCount }: FinishedGame): Breakdown {
  const side = Math.sign(result - 0.5)
  const rankGapAdj = 0.5 * Math.sign(rankGap)
  const byCount = reason === 'SCORE_CONFIRMED' || reason === 'ADMIN_ADJUDICATED'
  const clarity = byCount ? (margin ?? 0) / 60 : reason === 'RESIGN' ? 1 - moveCount / 250 : 0
  const performanceAdj = round(side * clamp(clarity))
  const adjustment = clamp(performanceAdj + rankGapAdj, -mostAdjusted, mostAdjusted)
  return {
    base: base * side,
    adjustment,
    performanceAdj,
    performanceBasis: byCount
      ? 'SCORE_MARGIN'
      : reason === 'RESIGN'
        ? 'RESIGN_LENGTH'
        : reason === 'DISCONNECT_FORFEIT'
          ? 'DISCONNECT'
          : 'NEUTRAL',
    scoreMargin: byCount ? margin : undefined,
    moveCount: reason === 'RESIGN' ? moveCount : undefined,
    rankGapAdj,
    rankGap,
    capped: adjustment !== performanceAdj + rankGapAdj,
  }
}

export const deltaOf = (worth: Breakdown): number => round(worth.base + worth.adjustment)
