import { groupsBeside } from '#core/go/board-groups.ts'
import { timeUntilUp } from '#core/go/game-clock.ts'
import { type BoardPoint, samePoint } from '#core/go/stone.ts'
import { pointOf, type Room, type Seat } from '../game/room.ts'

const second = 1000
/** In the opening people play from memory. */
const opening = 0.08
/** Of so many moves that ask for thought one gets a long one. */
const longThoughts = 1 / 12

/** What a move asks of who finds it. */
export type MoveKind = 'forced' | 'near' | 'free'

/** A stone in atari is saved or taken at once; an answer nearby comes sooner than a move somewhere else. */
export function kindOf(room: Room, color: Seat['color'], point: BoardPoint | undefined): MoveKind {
  const last = room.moves.at(-1)
  const answered = last && pointOf(room, last.vertex)
  if (!point || !answered) return 'near'
  const { position } = room.board
  const beside = [...groupsBeside(position, answered), ...groupsBeside(position, point)]
  const isAtari = beside.some(({ liberties }) => liberties.length === 1 && samePoint(liberties[0]!, point))
  const isSavedByCapture = groupsBeside(position, answered).some(
    (group) => group.color === color && group.liberties.length === 1,
  )
  if (isAtari || isSavedByCapture) return 'forced'
  const distance = Math.max(Math.abs(point.column - answered.column), Math.abs(point.row - answered.row))
  return distance <= 3 ? 'near' : 'free'
}

/** How long one of the server's players takes for a move, in milliseconds; `chance` is a number from 0 to 1. */
export function paceOf({ size, moves, clocks, time }: Room, { color }: Seat, kind: MoveKind, chance: number): number {
  const left = clocks[color]
  const mayThink = left.mainMs > 0
  const bearable = mayThink ? timeUntilUp(left, time.periodMs) / 12 : time.periodMs / 3
  if (kind === 'forced') return Math.min((0.7 + chance) * second, bearable)
  const isOpening = moves.length < size * size * opening
  const usual = (size === 19 ? 4.5 : size === 13 ? 3.5 : 2.8) * (kind === 'free' ? 1.6 : 1) * (isOpening ? 0.5 : 1)
  const isLong = mayThink && !isOpening && kind === 'free' && chance > 1 - longThoughts
  const thought = isLong ? 20 + 240 * (chance - 1 + longThoughts) : usual * (0.45 + 1.6 * chance ** 3)
  return Math.min(thought * second, bearable)
}
