import { positionsOf } from '#core/go/game-position.ts'
import type { GameRecord } from '#core/go/game-record.ts'
import type { BoardPoint, StoneColor } from '#core/go/stone.ts'

/** How one side played one game, each as a share from 0 to 1. What the game cannot tell is missing. */
export interface Traits {
  /** Moves that touch a stone of the opponent. */
  readonly contact?: number
  /** Moves near an own stone that jump instead of touching it. */
  readonly jumps?: number
  /** Opening moves on the third line and below, of all that stand near an edge. */
  readonly low?: number
  /** Moves far from the opponent's last one. */
  readonly elsewhere?: number
  /** Moves that ended a fight for a ko. */
  readonly kos?: number
}

const distance = (a: BoardPoint, b: BoardPoint) => Math.max(Math.abs(a.column - b.column), Math.abs(a.row - b.row))
const touches = (a: BoardPoint, b: BoardPoint) => Math.abs(a.column - b.column) + Math.abs(a.row - b.row) === 1

const share = (list: readonly boolean[], least: number) =>
  list.length < least ? undefined : list.filter(Boolean).length / list.length

export function traitsOf(game: GameRecord, side: StoneColor): Traits {
  const { size } = game
  const opening = Math.round(size * 2.5)
  const far = Math.round(size / 3)
  const contact: boolean[] = []
  const jumps: boolean[] = []
  /** A board of 9 lines has room for neither. */
  const hasRoom = size > 9
  const low: boolean[] = []
  const elsewhere: boolean[] = []
  let kos = 0
  let lastTaken: BoardPoint | undefined
  for (const [number, { before, move }] of positionsOf(game).entries()) {
    const point = move?.point
    if (!before || !point || move.color !== side) continue
    const isEnemy = (color: StoneColor) => color !== side
    contact.push(before.stones.some((stone) => isEnemy(stone.color) && touches(stone, point)))
    const friends = before.stones.filter((stone) => !isEnemy(stone.color) && distance(stone, point) <= 2)
    if (friends.length > 0) jumps.push(!friends.some((stone) => touches(stone, point)))
    const line = Math.min(point.column, point.row, size - 1 - point.column, size - 1 - point.row) + 1
    if (hasRoom && number <= opening && line <= 5) low.push(line <= 3)
    if (before.move?.point) elsewhere.push(distance(before.move.point, point) > far)
    const [taken, ...more] = move.captured
    if (taken && more.length === 0) {
      if (lastTaken && distance(lastTaken, taken) === 0) kos++
      lastTaken = taken
    }
  }
  return {
    contact: share(contact, 10),
    jumps: share(jumps, 10),
    low: share(low, 4),
    elsewhere: share(elsewhere, 10),
    kos: contact.length < 10 ? undefined : Math.min(1, kos / 10),
  }
}
