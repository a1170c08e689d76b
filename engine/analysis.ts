import { BLACK, columnOf, PASS, rowOf } from './points.ts'

/** How a game stands, as callers are told. */
interface Prospects {
  readonly winrateBlack: number
  readonly scoreLeadBlack: number
}

export interface Analysis extends Prospects {
  readonly visits: number
  readonly moves: readonly Candidate[]
}

export interface Candidate extends Prospects {
  readonly x: number
  readonly y: number
  readonly visits: number
  /** Columns and rows in turn. */
  readonly pv: readonly number[]
}

export interface Estimate extends Prospects {
  readonly ownership: readonly number[]
}

/**
 * Quick random moves throw a won game away more often than people do. Real games say that the odds of winning are those of
 * the search to this power.
 */
const ODDS = 1.5

/**
 * When all is settled, each lead of so many points makes the odds e times as good. Every hundredth of the board that is
 * open takes another point.
 */
const CLEAR_LEAD = 5

/** `open` is the share of the board that is still anybody's. */
export function forBlack(colour: number, winShare: number, lead: number, open: number): Prospects {
  const share = colour === BLACK ? winShare : 1 - winShare
  const scoreLeadBlack = colour === BLACK ? lead : -lead
  const wins = share ** ODDS * Math.exp(scoreLeadBlack / (CLEAR_LEAD + 100 * open))
  return { winrateBlack: wins / (wins + (1 - share) ** ODDS), scoreLeadBlack }
}

export const coordinates = (point: number) =>
  point === PASS ? { x: -1, y: -1 } : { x: columnOf(point), y: rowOf(point) }

/** A pass gives away a point at least while there is any move left. What it costs more is guessed from few playouts. */
const COST_OF_PASS = 1.05

/**
 * Puts one move first, whatever the search has tried most, with what the best one promises. No other one promises more, and a
 * pass less, as long as it isn't the first itself.
 */
export function rankMoves(moves: readonly Candidate[], colour: number, first: number, best: Prospects): Candidate[] {
  const { winrateBlack, scoreLeadBlack } = best
  const { x, y } = coordinates(first)
  const isFirst = (move: Candidate) => move.x === x && move.y === y
  const { pv } = moves.find(isFirst) ?? { pv: [x, y] }
  const visits = Math.max(...moves.map((move) => move.visits))
  const sign = colour === BLACK ? 1 : -1
  const leadAfter = (move: Candidate) =>
    Math.min(sign * move.scoreLeadBlack, sign * scoreLeadBlack - (move.x < 0 ? COST_OF_PASS : 0))
  const others = moves.filter((move) => !isFirst(move))
  return [
    { x, y, visits, winrateBlack, scoreLeadBlack, pv },
    ...others.map((move) => ({ ...move, scoreLeadBlack: sign * leadAfter(move) })),
  ]
}
