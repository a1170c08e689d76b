import { BoardPosition, type GoMoveRejectionReason } from '#core/go/board-position.ts'
import type { ClockTime } from '#core/go/game-clock.ts'
import { handicapPointsBySize } from '#core/go/handicap.ts'
import { formatPointLabel, parsePointLabel } from '#core/go/notation.ts'
import type { GameRule } from '#core/go/rules.ts'
import { type BoardPoint, type Move, opponentOf, type StoneColor } from '#core/go/stone.ts'
import type { RatingSettlement } from '../../ranks/strength.ts'
import { Refusal } from '../../refusal.ts'
import type { RoomEvent } from './event.ts'

/** Everything about one online game. Rooms never change: whatever happens makes a new one. Times are milliseconds. */
export interface Room {
  readonly id: string
  readonly mode: 'CASUAL' | 'RANKED'
  readonly size: number
  readonly rules: GameRule
  readonly komi: number
  readonly handicap: number
  readonly estimate: 'DISABLED' | 'AI_CASUAL' | 'ASSISTED_CASUAL'
  /** What the game is part of; missing for a usual one. */
  readonly presentation?: 'AI_RANK_ASSESSMENT'
  readonly time: TimeControl
  readonly createdAt: number
  readonly seats: readonly Seat[]
  readonly status: 'WAITING' | 'PLAYING' | 'SCORING' | 'FINISHED' | 'ABORTED'
  /** Grows with every change of the game, the next one with every change of who is there. */
  readonly gameVersion: number
  readonly presenceVersion: number
  /** Grows with every turn and never comes back, not even by a takeback. */
  readonly turn: number
  /** The number of the last event. */
  readonly sequence: number
  readonly start: Start
  readonly startedAt?: number
  readonly moves: readonly PlayedMove[]
  readonly clocks: Readonly<Record<StoneColor, ClockTime>>
  /** Whose clock runs, and since when. */
  readonly running?: { readonly color: StoneColor; readonly since: number }
  /** Since when the stones are being counted. */
  readonly scoringSince?: number
  /** Nobody can mark stones or go on any more: the game ends with what the server takes for dead. */
  readonly isFinalCount?: boolean
  readonly score?: Score
  /** How many moves there were when the players went on after a count: earlier passes no longer end the game. */
  readonly resumedAt?: number
  /** Who wanted to go on, count by count. */
  readonly resumedBy?: readonly StoneColor[]
  readonly negotiation?: Negotiation
  readonly end?: End
  /** The board after all moves: made of them, never kept. */
  readonly board: Board
  /** What happened since the room was last kept. */
  readonly news: readonly RoomEvent[]
}

export interface TimeControl {
  readonly mainMs: number
  readonly periods: number
  readonly periodMs: number
}

/** Somebody who sits down. */
export interface Sitter {
  readonly playerId: string
  readonly name: string | null
  readonly avatarUrl: string | null
  readonly rank: string | null
  /** One of the server's own players. */
  readonly isHouse: boolean
  /** The region of the player's account, told where the two come from different ones. */
  readonly home?: string
}

export interface Seat extends Sitter {
  readonly color: StoneColor
  readonly readiness: 'NOT_JOINED' | 'LOADING' | 'READY' | 'AUTO_READY'
  readonly isOnline: boolean
  /** Counts the runs of the app that took this seat. */
  readonly epoch: number
  /** The run of the app that has the seat now, and the device that it runs on. */
  readonly run?: string
  readonly device?: string
  /** Runs that lost the seat to another one. */
  readonly replaced: readonly string[]
  readonly offlineSince?: number
  readonly offlineUntil?: number
  readonly offlineMs: number
}

export interface Start {
  readonly phase: 'WAITING_FOR_PLAYERS' | 'PREPARING' | 'COUNTDOWN' | 'STARTED' | 'CANCELLED'
  readonly revision: number
  /** Whether players say by hand that they are ready. */
  readonly byHand: boolean
  readonly readyUntil?: number
  readonly startsAt?: number
}

export interface PlayedMove {
  readonly color: StoneColor
  /** Missing for a pass. */
  readonly vertex?: string
  readonly captured?: readonly string[]
  readonly at: number
  /** The game's version after it. */
  readonly version: number
}

export interface Score {
  readonly dead: readonly string[]
  /** What the server took for dead: it holds when the players never agree. */
  readonly proposed: readonly string[]
  readonly black: number
  readonly white: number
  readonly result: string
  readonly confirmed: readonly StoneColor[]
  readonly at: number
  /** The game's version when the dead stones last changed. */
  readonly version: number
}

export interface Negotiation {
  readonly id: string
  readonly kind: 'DRAW' | 'UNDO' | 'SCORE'
  readonly by: StoneColor
  readonly scoreResult?: string
  readonly version: number
  readonly askedAt: number
  readonly expiresAt: number
  readonly status: 'PENDING' | 'ACCEPTED' | 'DECLINED' | 'EXPIRED'
}

export interface End {
  readonly reason: FinishReason
  readonly winner?: StoneColor
  readonly result?: string
  readonly at: number
  /** Points between the two, when they were counted. */
  readonly margin?: number
  readonly hasRecord: boolean
  /** What the game did to the players' ratings. */
  readonly settlements?: readonly RatingSettlement[]
}

export type FinishReason =
  | 'RESIGN'
  | 'CLOCK_TIMEOUT'
  | 'DISCONNECT_FORFEIT'
  | 'SCORE_CONFIRMED'
  | 'DRAW_AGREED'
  | 'ADMIN_ADJUDICATED'
  | 'MUTUAL_DISCONNECT'
  | 'WAITING_TIMEOUT'
  | 'SESSION_EXPIRED'
  | 'TOO_FEW_MOVES'

export interface Board {
  readonly position: BoardPosition
  /** Stones of each colour that were taken. */
  readonly captured: Readonly<Record<StoneColor, number>>
  /** Where a ko forbids to take back right now. */
  readonly ko?: string
}

export const isOver = ({ status }: Room) => status === 'FINISHED' || status === 'ABORTED'

/** Only the full board counts, between players who have a rank. */
export const isRated = ({ mode, size, seats }: Room) =>
  mode === 'RANKED' && size === 19 && seats.every(({ rank }) => rank !== null)

/** White begins where black has stones on the board already. */
export const firstPlayer = ({ handicap }: Pick<Room, 'handicap'>): StoneColor => (handicap > 0 ? 'white' : 'black')

export const toPlay = (room: Room): StoneColor => {
  const last = room.moves.at(-1)
  return last ? opponentOf(last.color) : firstPlayer(room)
}

export function initialStones({ size, handicap }: Pick<Room, 'size' | 'handicap'>): Move[] {
  return handicapPointsBySize(size, handicap).map((point) => ({ ...point, color: 'black' }))
}

export const seatOf = (room: Room, playerId: string): Seat | undefined =>
  room.seats.find((seat) => seat.playerId === playerId)

/** The seat that a command comes from. */
export function ownSeat(room: Room, playerId: string): Seat {
  const seat = seatOf(room, playerId)
  if (!seat) throw refused('ROOM_FORBIDDEN', 'You have no seat in this room')
  return seat
}

export function requireNotOver(room: Room): void {
  if (isOver(room)) throw refused('GAME_FINISHED', 'The game is over')
}

export function requireStatus(room: Room, ...statuses: readonly Room['status'][]): void {
  requireNotOver(room)
  if (!statuses.includes(room.status)) throw refused('ROOM_NOT_PLAYING', 'The game does not take this now')
}

export function withSeat(room: Room, color: StoneColor, changes: Partial<Seat>): Room {
  return { ...room, seats: room.seats.map((seat) => (seat.color === color ? { ...seat, ...changes } : seat)) }
}

export const refused = (code: string, message: string) => new Refusal(code, message, { httpStatus: 409 })

export function pointOf(room: Room, vertex: unknown): BoardPoint | undefined {
  const point = parsePointLabel(room.size, vertex)
  return point && point.column < room.size ? point : undefined
}

export const labelOf = ({ size }: Pick<Room, 'size'>, { column, row }: BoardPoint): string =>
  formatPointLabel(size, column, row)

/** Plays moves that were legal once. */
export function boardAfter(room: Omit<Room, 'board'>, moves: readonly PlayedMove[]): Board {
  const { size, rules } = room
  const position = new BoardPosition(size, { toPlay: firstPlayer(room), stones: initialStones(room), rules })
  const captured = { black: 0, white: 0 }
  let ko: string | undefined
  for (const { color, vertex } of moves) {
    const taken = play(position, color, parsePointLabel(size, vertex)).captured ?? []
    for (const stone of taken) captured[stone.color]++
    ko = koPoint(position, taken, color)
  }
  return { position, captured, ko }
}

type AfterMove =
  | { readonly board: Board; readonly taken: readonly Move[]; readonly rejection?: undefined }
  | { readonly rejection: GoMoveRejectionReason }

/** The board after one more move, and the stones that it took; or why the rules refuse it. */
export function boardAfterMove(board: Board, color: StoneColor, point?: BoardPoint): AfterMove {
  const position = BoardPosition.copyBoardFrom(board.position)
  const outcome = play(position, color, point)
  if (outcome.rejection) return outcome
  const taken = outcome.captured
  const captured = { ...board.captured }
  for (const stone of taken) captured[stone.color]++
  return { board: { position, captured, ko: koPoint(position, taken, color) }, taken }
}

type Outcome =
  | { readonly captured: readonly Move[]; readonly rejection?: undefined }
  | { readonly captured?: undefined; readonly rejection: GoMoveRejectionReason }

function play(position: BoardPosition, color: StoneColor, point?: BoardPoint): Outcome {
  if (!point) {
    position.recordPass(color)
    return { captured: [] }
  }
  const outcome = position.tryPlayStone(point.column, point.row, color)
  if (outcome.rejection) return outcome
  const isSuicide = outcome.captured.some(({ column, row }) => column === point.column && row === point.row)
  const loser = isSuicide ? color : opponentOf(color)
  return { captured: outcome.captured.map((stone) => ({ ...stone, color: loser })) }
}

/** A single stone was taken, and its owner may not take back at once. */
function koPoint(position: BoardPosition, taken: readonly Move[], color: StoneColor): string | undefined {
  const [stone, another] = taken
  if (!stone || another || stone.color === color) return undefined
  const isKo = position.checkMoveLegality(stone.column, stone.row, stone.color) === 'ko'
  return isKo ? labelOf(position, stone) : undefined
}
