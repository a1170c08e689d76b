import type { OfflineAiLevel } from '#core/engine/weights/grades.ts'
import { groupFrom, groupsBeside, neighbourPoints } from '#core/go/board-groups.ts'
import { BoardPosition } from '#core/go/board-position.ts'
import { type BoardPoint, numberedPoint, type StoneColor, samePoint } from '#core/go/stone.ts'

/** What can be seen of a move without reading ahead. */
interface Prospect {
  readonly point: BoardPoint
  readonly captures: number
  /** Own groups in atari that it touches. */
  readonly rescues: number
  /** Groups of the opponent that it puts into atari. */
  readonly ataris: number
  readonly opponentGroups: number
  readonly connects: boolean
  readonly liberties: number
  /** Stones next to it, and how many of them are own ones. */
  readonly contacts: number
  readonly ownNeighbours: number
  /** 0 in the middle of the board, less towards the edge. */
  readonly centrality: number
}

type Points = readonly (readonly [column: number, row: number])[]

/** First moves by board size, up to a number of stones on the board. */
// biome-ignore format: one opening a row
const openings: Readonly<Record<number, readonly { readonly stones: number; readonly points: Points }[]>> = {
  9: [
    { stones: 0, points: [[4, 4], [2, 2], [6, 6], [2, 6], [6, 2]] },
    { stones: 2, points: [[2, 2], [6, 6], [2, 6], [6, 2], [4, 4]] },
  ],
  13: [
    { stones: 1, points: [[3, 3], [9, 9], [6, 6], [3, 9], [9, 3]] },
    { stones: 4, points: [[3, 3], [9, 9], [6, 6]] },
  ],
  19: [
    { stones: 1, points: [[3, 3], [15, 3], [3, 15], [15, 15], [9, 9]] },
    { stones: 4, points: [[3, 3], [15, 15], [9, 9], [3, 15], [15, 3]] },
  ],
}

/** Scores this close are equally good. */
const closeScores = 1.5

/** A move for a coach without an engine, or nothing where none is left that the rules allow. */
export function chooseByRules(
  position: BoardPosition,
  color: StoneColor,
  level: OfflineAiLevel,
  random: () => number = Math.random,
): BoardPoint | undefined {
  const moves = prospectsOf(position, color)
  const pick = <T>(list: readonly T[]): T | undefined => list[Math.floor(random() * list.length)]
  const opening = openingMoves(position, moves)
  if (opening.length) return pick(opening.slice(0, { advanced: 1, intermediate: 3, beginner: 5 }[level]))
  const tactical = moves.filter((move) => move.captures || move.rescues || move.ataris)
  if (level !== 'beginner') {
    return pick(bestOf(tactical.length ? tactical : moves, level === 'advanced' ? 0.5 : 1.5, random))?.point
  }
  const captures = moves.filter((move) => move.captures)
  const wanted = [captures, tactical, moves].find((list) => list.length) ?? []
  const safe = preferred(wanted, (move) => move.liberties > 1 || move.captures > 0 || move.rescues > 0)
  return pick(preferred(safe, (move) => move.contacts > 0))?.point
}

function preferred(moves: readonly Prospect[], isPreferred: (move: Prospect) => boolean): readonly Prospect[] {
  const found = moves.filter(isPreferred)
  return found.length ? found : moves
}

function openingMoves(position: BoardPosition, moves: readonly Prospect[]): BoardPoint[] {
  const stones = position.listPlacedStones().length
  const points = openings[position.size]?.find((row) => stones <= row.stones)?.points ?? []
  return points
    .map(([column, row]) => ({ column, row }))
    .filter((point) => moves.some((move) => samePoint(move.point, point)))
}

/** The best move and those about as good that were met since. */
function bestOf(moves: readonly Prospect[], noise: number, random: () => number): readonly Prospect[] {
  let best = Number.NEGATIVE_INFINITY
  let found: Prospect[] = []
  for (const move of moves) {
    const score = scoreOf(move) + (random() - 0.5) * noise
    if (score > best + 0.000001) {
      best = score
      found = [move]
    } else if (best - score <= closeScores) found.push(move)
  }
  return found
}

function scoreOf(move: Prospect): number {
  const isLost = !move.captures && !move.rescues && move.liberties <= 1
  return (
    100 * move.captures +
    92 * move.rescues +
    22 * move.ataris +
    10 * move.ownNeighbours +
    (move.opponentGroups >= 2 ? 28 : 0) +
    (move.connects ? 22 : 0) +
    4 * move.liberties +
    0.08 * move.centrality -
    (isLost ? 120 : 0) -
    (move.contacts ? 0 : 90)
  )
}

/** All moves that the rules allow; one that takes the own stones off is none. */
function prospectsOf(position: BoardPosition, color: StoneColor): Prospect[] {
  const moves: Prospect[] = []
  for (let number = 0; number < position.size ** 2; number++) {
    const point = numberedPoint(number, position.size)
    if (position.checkMoveLegality(point.column, point.row, color)) continue
    const after = BoardPosition.copyBoardFrom(position)
    const captured = after.placeStoneCaptures(point.column, point.row, color)
    if (captured && after.stoneAt(point.column, point.row)) {
      moves.push(prospectOf(position, after, point, color, captured.length))
    }
  }
  return moves
}

function prospectOf(
  before: BoardPosition,
  after: BoardPosition,
  point: BoardPoint,
  color: StoneColor,
  captures: number,
): Prospect {
  const own = groupsBeside(before, point).filter((group) => group.color === color)
  const opponents = groupsBeside(after, point).filter((group) => group.color !== color)
  const neighbours = neighbourPoints(before.size, point).map(({ column, row }) => before.stoneAt(column, row))
  const middle = (before.size - 1) / 2
  return {
    point,
    captures,
    rescues: own.filter(({ liberties }) => liberties.length === 1).length,
    ataris: opponents.filter(({ liberties }) => liberties.length === 1).length,
    opponentGroups: opponents.length,
    connects: own.length >= 2,
    liberties: groupFrom(after, point, color).liberties.length,
    contacts: neighbours.filter((stone) => stone).length,
    ownNeighbours: neighbours.filter((stone) => stone === color).length,
    centrality: -((point.column - middle) ** 2 + (point.row - middle) ** 2),
  }
}
