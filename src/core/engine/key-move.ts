import type { Line } from '#core/engine/analysis.ts'
import { isWellSeen, type JudgedMove } from '#core/engine/judged-move.ts'
import { gamePhaseOf, leadFor } from '#core/engine/review-formulas.ts'
import { type BoardGroup, boardGroups } from '#core/go/board-groups.ts'
import { BoardPosition } from '#core/go/board-position.ts'
import { type BoardPoint, pointDistance, type StoneColor, samePoint } from '#core/go/stone.ts'

/** What kind of mistake it was; `insufficient` when the engine hasn't looked closely enough to say. */
export type MistakeKind = 'insufficient' | 'onlyMove' | 'wrongArea' | 'wrongPoint' | 'missedUrgent' | 'general'

/** What there was to see on the board around a mistake. */
export interface KeyMoveDetail {
  readonly kind: MistakeKind
  /** The moves that were about as good as the best. */
  readonly bestArea: readonly BoardPoint[]
  readonly capturable: readonly BoardPoint[]
  readonly savable: readonly BoardPoint[]
  readonly endangered: readonly BoardPoint[]
}

/** What a mistake was about, where that can be told. */
export type MistakeCategory = 'CAPTURE_OVERSIGHT' | 'LIFE_AND_DEATH' | 'ENDGAME_LOSS' | 'OPENING_DIRECTION'

/** A reason why a move of a reviewed game was good or bad. */
export interface ReviewKeyPoint {
  readonly code: string
  /** How much of the solution it gives away. */
  readonly exposure: 'OBSERVE' | 'HINT' | 'REVEAL'
  readonly stoneCount?: number | undefined
  readonly libertyCount?: number | undefined
  /** The group it is about. */
  readonly stones: readonly BoardPoint[]
}

/** Trouble of one's own may be pointed at before the player has tried anything; a chance only when they ask for a hint. */
const trouble = ['OBSERVE', 'REVEAL'] as const
const chance = ['HINT', 'REVEAL'] as const

const exposures: Readonly<Record<string, readonly ReviewKeyPoint['exposure'][]>> = {
  OWN_IN_ATARI: trouble,
  OWN_ATARI_AFTER: ['OBSERVE'],
  OWN_GROUP_DIES: trouble,
  SHORT_LIBERTY_GROUP: trouble,
  TACTIC_LADDER_AGAINST: trouble,
}

/** When a coach may speak of a reason. */
export const exposuresOf = (code: string): readonly ReviewKeyPoint['exposure'][] => exposures[code] ?? chance

const noMarks = { capturable: [], savable: [], endangered: [] }

/** Points so far apart lie in different areas of the board. */
export const otherArea = (boardSize: number): number => (boardSize < 19 ? 3 : 4)

const mostMarked = 6

/** Where only some moves hold, every other one costs so many points. */
export const lostElsewhere = 8

/** The first six by their distance, then from the top left. */
export function nearestPoints(points: readonly BoardPoint[], to?: BoardPoint): BoardPoint[] {
  const sorted = to
    ? [...points].sort((a, b) => pointDistance(a, to) - pointDistance(b, to) || a.row - b.row || a.column - b.column)
    : points
  return sorted.slice(0, mostMarked)
}

/** The engine has more than a first guess of it. */
export const isReliable = ({ points, scoreLeadBlack, visits }: Line): boolean =>
  points[0] !== undefined && scoreLeadBlack !== undefined && visits >= 3

interface Situation {
  /** Before the mistake. */
  readonly board: BoardPosition
  /** Before the opponent's move ahead of it. */
  readonly earlier?: BoardPosition | undefined
  readonly lastPoint?: BoardPoint | undefined
}

export function classifyKeyMove(
  {
    color,
    point: played,
    candidates,
    scoreLoss = lostElsewhere,
  }: Pick<JudgedMove, 'color' | 'point' | 'candidates' | 'scoreLoss'>,
  situation: Situation,
): KeyMoveDetail {
  const detail = { kind: 'insufficient', bestArea: [], ...noMarks } as const
  const [best] = candidates
  if (!best?.points[0] || best.scoreLeadBlack === undefined || best.visits <= 19) return detail
  const reliable = candidates.filter(isReliable)
  const behindBest = ({ scoreLeadBlack = 0 }: Line) =>
    leadFor(color, best.scoreLeadBlack!) - leadFor(color, scoreLeadBlack)
  const isInArea = (candidate: Line) => behindBest(candidate) <= 1.5
  const bestArea = reliable.filter(isInArea).map(({ points }) => points[0]!)
  // The mistake itself is known better than what was never played.
  const lost = [scoreLoss, ...reliable.filter((candidate) => !isInArea(candidate)).map(behindBest)]
  const isOnlyMove =
    reliable.filter(isWellSeen).length > 2 && bestArea.length < 3 && lost.every((points) => points >= lostElsewhere)
  return {
    ...detail,
    kind: kindOf(played, bestArea, isOnlyMove, color, situation),
    bestArea,
    ...marksOf(played, bestArea, color, situation.board),
  }
}

export function categoryOf(
  { capturable, savable, endangered, kind }: KeyMoveDetail,
  boardSize: number,
  moveNumber: number,
): MistakeCategory | undefined {
  if (capturable.length) return 'CAPTURE_OVERSIGHT'
  if (savable.length || endangered.length) return 'LIFE_AND_DEATH'
  const phase = gamePhaseOf(boardSize, moveNumber)
  if (phase === 'endgame') return 'ENDGAME_LOSS'
  return phase === 'opening' && kind === 'wrongArea' ? 'OPENING_DIRECTION' : undefined
}

function kindOf(
  played: BoardPoint | undefined,
  bestArea: readonly BoardPoint[],
  isOnlyMove: boolean,
  color: StoneColor,
  situation: Situation,
): MistakeKind {
  const { size } = situation.board
  const near = otherArea(size)
  const close = size < 13 ? 1 : 2
  if (played) {
    if (bestArea.some((point) => samePoint(point, played))) return 'general'
    if (missesUrgent(played, bestArea, color, situation, { near, close })) return 'missedUrgent'
  }
  if (isOnlyMove) return 'onlyMove'
  if (!played) return 'general'
  const distances = bestArea.map((point) => pointDistance(point, played))
  if (distances.every((distance) => distance >= near)) return 'wrongArea'
  return distances.some((distance) => distance <= close) ? 'wrongPoint' : 'general'
}

/** The opponent's last move threatened something, and the answer went elsewhere. */
function missesUrgent(
  played: BoardPoint,
  bestArea: readonly BoardPoint[],
  color: StoneColor,
  { board, earlier, lastPoint }: Situation,
  { near, close }: { near: number; close: number },
): boolean {
  if (!earlier || !lastPoint) return false
  const earlierGroups = boardGroups(earlier)
  const own = boardGroups(board).filter((group) => group.color === color)
  const urgent = own.filter(({ stones, liberties }) => {
    const had = groupAt(earlierGroups, stones[0]!)
    const libertiesBefore = had?.color === color ? had.liberties.length : Number.POSITIVE_INFINITY
    const isNowInAtari = liberties.length === 1 && libertiesBefore >= 2
    return isNowInAtari || (stones.length >= 4 && liberties.length <= 2 && libertiesBefore >= 3)
  })
  const threatened = urgent.flatMap(({ stones, liberties }) => [...stones, ...liberties])
  const pressed = own.filter(
    ({ stones, liberties }) => liberties.length < 4 && stones.some((stone) => isNextTo(stone, lastPoint)),
  )
  if (!threatened.length && pressed.length < 2) return false
  const places = [...threatened, lastPoint]
  return (
    bestArea.some((point) => places.some((place) => pointDistance(point, place) <= close)) &&
    places.every((place) => pointDistance(place, played) >= near)
  )
}

/** What the better moves would have taken or saved, and what the played one left to be taken. */
function marksOf(
  played: BoardPoint | undefined,
  bestArea: readonly BoardPoint[],
  color: StoneColor,
  board: BoardPosition,
): Pick<KeyMoveDetail, 'capturable' | 'savable' | 'endangered'> {
  if (played && bestArea.some((point) => samePoint(point, played))) return noMarks
  const after = played ? playedOn(board, played, color)?.board : board
  if (!after) return noMarks
  const before = boardGroups(board)
  const afterwards = boardGroups(after)
  const isInAtari = (group: BoardGroup | undefined) => group?.liberties.length === 1
  const capturable = new Map<string, BoardPoint>()
  const savable = new Map<string, BoardPoint>()
  for (const better of bestArea) {
    const instead = playedOn(board, better, color)
    if (!instead) continue
    for (const stone of instead.captured) {
      if (isInAtari(groupAt(before, stone)) && !(played && samePoint(stone, played)))
        capturable.set(keyOf(stone), stone)
    }
    const saved = boardGroups(instead.board)
    for (const group of before) {
      const [first] = group.stones
      if (group.color !== color || !isInAtari(group) || !isInAtari(groupAt(afterwards, first!))) continue
      if ((groupAt(saved, first!)?.liberties.length ?? 0) > 1) {
        for (const stone of group.stones) savable.set(keyOf(stone), stone)
      }
    }
  }
  const endangered = afterwards
    .filter((group) => played && group.color === color && isInAtari(group))
    .filter(
      ({ stones }) =>
        stones.some((stone) => samePoint(stone, played!)) || (groupAt(before, stones[0]!)?.liberties.length ?? 0) > 1,
    )
    .flatMap(({ stones }) => stones)
    .filter((stone) => !savable.has(keyOf(stone)))
  return {
    capturable: nearestPoints([...capturable.values()], played),
    savable: nearestPoints([...savable.values()], played),
    endangered: nearestPoints(endangered, played),
  }
}

const keyOf = ({ column, row }: BoardPoint) => `${column},${row}`

const isNextTo = (a: BoardPoint, b: BoardPoint) => Math.abs(a.column - b.column) + Math.abs(a.row - b.row) === 1

const groupAt = (groups: readonly BoardGroup[], point: BoardPoint) =>
  groups.find(({ stones }) => stones.some((stone) => samePoint(stone, point)))

function playedOn(board: BoardPosition, { column, row }: BoardPoint, color: StoneColor) {
  const copy = BoardPosition.copyBoardFrom(board)
  const captured = copy.placeStoneCaptures(column, row, color)
  return captured && { board: copy, captured }
}
