import type { Line } from '#core/engine/analysis.ts'
import { gamePhaseOf } from '#core/engine/review-formulas.ts'
import { type BoardGroup, boardGroups, groupFrom, groupKey, neighbourPoints } from '#core/go/board-groups.ts'
import { BoardPosition } from '#core/go/board-position.ts'
import type { LocalGame } from '#core/go/local-game.ts'
import { type BoardPoint, opponentOf, type StoneColor, samePoint } from '#core/go/stone.ts'
import { savingMove } from '#core/position-features/techniques/chase.ts'
import { ReadingBoard } from '#core/position-features/techniques/reading-board.ts'
import { isSmallBoard } from '#features/coach/speech/game-lines.ts'
import type { Claim } from '#features/coach/speech/remark.ts'
import type { CoachEvent } from '#features/coach/speech/vocabulary.ts'
import type { RemarkCandidate } from './remark-pacer.ts'

/** Something that a move has done, with the stones to point at. */
export interface BoardRemark extends RemarkCandidate {
  readonly event: CoachEvent
  readonly stones: readonly BoardPoint[]
  /** Under which its lines stand, where they are not those of the key. */
  readonly words?: string
}

/** What matters most comes first. */
const priority = [
  'atari_self',
  'self_atari',
  'low_liberties',
  'cut',
  'capture',
  'atari_opponent',
  'endgame_start',
  'opening_corner',
]

/** What remarks say of the game that the engine has to agree with. */
export const claims: Readonly<Record<string, Claim>> = {
  atari_self: 'danger',
  low_liberties: 'danger',
  cut: 'unsettled',
  capture: 'praise',
  atari_opponent: 'praise',
  endgame_start: 'calm',
}

export const sortRemarks = (remarks: readonly BoardRemark[]): BoardRemark[] =>
  [...remarks].sort((a, b) => priority.indexOf(a.key) - priority.indexOf(b.key))

const general = (key: string, event: CoachEvent): BoardRemark => ({ key, event, groupKey: '', stones: [] })

const aboutGroup = (key: string, event: CoachEvent, { stones }: BoardGroup): BoardRemark => ({
  key,
  event,
  groupKey: groupKey(stones),
  stones,
})

const holds = ({ stones }: BoardGroup, point: BoardPoint) => stones.some((stone) => samePoint(stone, point))

const isInAtari = ({ liberties }: BoardGroup) => liberties.length === 1

/** What the player's last move did, seen against the board before it. */
export function remarksOnUserMove(game: LocalGame, before: BoardPosition): readonly BoardRemark[] {
  const move = game.lastMove
  if (!move?.point) return []
  const { color, point, captured } = move
  const { size } = game.settings
  const groupsBefore = boardGroups(before)
  const groups = boardGroups(game.board)
  const inAtari = groups.filter(isInAtari)
  const remarks = inAtari
    .filter((group) => group.color === color && !holds(group, point))
    .map((group) => aboutGroup('atari_self', 'userMove', group))

  const own = inAtari.find((group) => holds(group, point))
  const saves = groupsBefore.some(
    (group) =>
      group.color === color && isInAtari(group) && neighbourPoints(size, point).some((next) => holds(group, next)),
  )
  if (own && !saves && captured.length === 0) remarks.push(aboutGroup('self_atari', 'userMove', own))
  if (captured.length) remarks.push(general('capture', 'userMove'))

  const attacked = inAtari.find(
    (group) =>
      group.color !== color &&
      groupsBefore.some(
        (old) => old.color === group.color && old.liberties.length >= 2 && holds(old, topLeft(group.stones)),
      ),
  )
  if (attacked) remarks.push(aboutGroup('atari_opponent', 'userMove', attacked))
  if (beginsEndgame(game)) remarks.push(general('endgame_start', 'userMove'))
  return remarks
}

/** Tells of stones in atari whether a move gets them out of it for good. */
function savableOn(board: BoardPosition) {
  const reading = ReadingBoard.of(board)
  return ([stone]: readonly BoardPoint[]) => savingMove(reading, reading.numberOf(stone!)) !== undefined
}

/** What of it is still to be seen, now that the coach has answered: stones may have been taken, or saved. */
export function remarksThatHold({ board, toPlay }: LocalGame, remarks: readonly BoardRemark[]): readonly BoardRemark[] {
  const groups = boardGroups(board)
  const canBeSaved = savableOn(board)
  // Who is in danger has no use for praise.
  const isInDanger = groups.some((group) => group.color === toPlay && isInAtari(group))
  return remarks.filter(
    ({ key, stones }) =>
      !(isInDanger && claims[key] === 'praise') &&
      stones.every((stone) => {
        const group = groups.find((candidate) => holds(candidate, stone))
        return group && (!key.includes('atari') || isInAtari(group))
      }) &&
      // Of stones that are lost whatever happens there is nothing to decide.
      (key !== 'atari_self' || canBeSaved(stones)),
  )
}

function topLeft(stones: readonly BoardPoint[]): BoardPoint {
  const [column, row] = groupKey(stones).split(',').map(Number)
  return { column: column!, row: row! }
}

/** Both sides play along the edge, which on a small board they also do early; or one of them has passed. */
function beginsEndgame({ moves, settings: { size } }: LocalGame): boolean {
  const [previous, move] = [moves.at(-2), moves.at(-1)]
  if (!previous || !move?.point) return false
  if (!previous.point) return true
  const isAtEdge = ({ column, row }: BoardPoint) => Math.min(column, row, size - 1 - column, size - 1 - row) <= 1
  const isLate = gamePhaseOf(size, moves.length) === 'endgame'
  return isLate && move.captured.length === 0 && isAtEdge(move.point) && isAtEdge(previous.point)
}

/** What the coach's stone has done to the player's groups. */
export function remarksOnEngineMove(
  { board, settings }: LocalGame,
  point: BoardPoint,
  playerColor: StoneColor,
): readonly BoardRemark[] {
  const groups = boardGroups(board).filter(({ color }) => color === playerColor)
  const short = groups
    .filter(({ stones, liberties }) => stones.length >= 6 && liberties.length <= 2)
    .map((group) => aboutGroup('low_liberties', 'aiMove', group))
  const touched = new Set(
    neighbourPoints(settings.size, point).flatMap((next) => groups.find((group) => holds(group, next)) ?? []),
  )
  const [one, other] = [...touched].filter(({ liberties }) => liberties.length <= 3)
  if (!one || !other || canJoin(board, point, one, other)) return short
  const cut: BoardRemark = {
    key: 'cut',
    event: 'aiMove',
    groupKey: `${groupKey(one.stones)}|${groupKey(other.stones)}`,
    stones: [...one.stones, ...other.stones],
  }
  return [...short, cut]
}

/** With their next move the player can link the two groups, or take the stone between them. */
function canJoin(board: BoardPosition, between: BoardPoint, one: BoardGroup, other: BoardGroup): boolean {
  const { color } = one
  if (isInAtari(groupFrom(board, between, opponentOf(color)))) return true
  return one.liberties.some(({ column, row }) => {
    const next = BoardPosition.copyBoardFrom(board)
    if (!next.placeStoneCaptures(column, row, color)) return false
    const joined = groupFrom(next, one.stones[0]!, color)
    return holds(joined, other.stones[0]!) && !isInAtari(joined)
  })
}

/** In the first moves, while a corner is still free. On a small board the middle counts for more. */
export function remarkOnOpening({ board, moves, settings: { size } }: LocalGame): readonly BoardRemark[] {
  if (moves.length > 10) return []
  const side = size < 13 ? 3 : size < 19 ? 4 : 5
  const far = size - side
  const corners = [
    [0, 0],
    [far, 0],
    [0, far],
    [far, far],
  ] as const
  const stones = board.listPlacedStones()
  const isFree = corners.some(
    ([left, top]) =>
      !stones.some(({ column, row }) => column >= left && column < left + side && row >= top && row < top + side),
  )
  const remark = general('opening_corner', 'gameStarted')
  return isFree ? [isSmallBoard(size) ? { ...remark, words: 'opening_middle' } : remark] : []
}

const nameOfGroup = ({ stones }: BoardGroup) =>
  stones
    .map(({ column, row }) => `${column},${row}`)
    .sort()
    .join(';')

/** The player's groups that can be taken at once, can still be saved and were not pointed at before, each under its name. */
export function groupsToPointAt({ board }: LocalGame, playerColor: StoneColor, pointedAt: readonly string[]) {
  const canBeSaved = savableOn(board)
  return boardGroups(board)
    .filter((group) => group.color === playerColor && isInAtari(group) && canBeSaved(group.stones))
    .map((group) => ({ name: nameOfGroup(group), stones: group.stones }))
    .filter(({ name }) => !pointedAt.includes(name))
}

/** The player's groups that one of these moves gets out of atari. */
export function groupsHelpedBy({ board }: LocalGame, playerColor: StoneColor, moves: readonly Line[]) {
  const boards = moves.flatMap(({ points: [point] }) => {
    const next = BoardPosition.copyBoardFrom(board)
    return point && next.placeStoneCaptures(point.column, point.row, playerColor) ? next : []
  })
  return boardGroups(board).filter(
    (group) =>
      group.color === playerColor &&
      isInAtari(group) &&
      boards.some((next) => !isInAtari(groupFrom(next, group.stones[0]!, playerColor))),
  )
}
