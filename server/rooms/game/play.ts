import type { GoMoveRejectionReason } from '#core/go/board-position.ts'
import { passesEndGame } from '#core/go/rules.ts'
import { opponentOf } from '#core/go/stone.ts'
import { pressClock } from './clock.ts'
import { tell } from './event.ts'
import { abort, finish, lapsed } from './finish.ts'
import {
  boardAfterMove,
  labelOf,
  ownSeat,
  type PlayedMove,
  pointOf,
  type Room,
  refused,
  requireNotOver,
  requireStatus,
  toPlay,
  withSeat,
} from './room.ts'
import { countForGood, mostMoves, startScoring } from './scoring.ts'
import { present } from './seats.ts'
import { passesInRow } from './wire.ts'

interface MoveCommand {
  readonly playerId: string
  /** Missing for a pass. */
  readonly vertex?: string
  readonly moveNo: number
  readonly turn: number
  readonly commandId?: string
  /** How long the player thought, by the clock of the device. */
  readonly thinkMs?: number
}

const rejections = {
  outOfBounds: ['INVALID_MOVE', 'There is no such point'],
  occupied: ['OCCUPIED_POINT', 'A stone stands there'],
  suicide: ['SUICIDE_PROHIBITED', 'This stone would take itself'],
  ko: ['KO_PROHIBITED', 'The position would come back'],
} as const satisfies Record<GoMoveRejectionReason, readonly [string, string]>

function illegal(reason: GoMoveRejectionReason) {
  const [code, message] = rejections[reason]
  return refused(code, message)
}

export function playMove(room: Room, command: MoveCommand, now: number): Room {
  const seat = ownSeat(room, command.playerId)
  const { color } = seat
  requireStatus(room, 'PLAYING')
  if (toPlay(room) !== color) throw refused('NOT_YOUR_TURN', 'It is not your turn')
  if (command.turn !== room.turn || command.moveNo !== room.moves.length) {
    throw refused('STALE_GAME_VERSION', 'The position has changed')
  }
  const isPass = command.vertex === undefined
  const point = isPass ? undefined : pointOf(room, command.vertex)
  if (!isPass && !point) throw illegal('outOfBounds')
  const after = boardAfterMove(room.board, color, point)
  if (after.rejection) throw illegal(after.rejection)

  const move: PlayedMove = {
    color,
    vertex: point && labelOf(room, point),
    captured: after.taken.length > 0 ? after.taken.map((stone) => labelOf(room, stone)) : undefined,
    at: now,
    version: room.gameVersion + 1,
  }
  const there = seat.isOnline ? room : withSeat(room, color, present(seat, now))
  const played: Room = {
    ...there,
    ...pressClock(room, now, command.thinkMs),
    moves: [...room.moves, move],
    board: after.board,
    turn: room.turn + 1,
    negotiation: lapsed(room.negotiation),
  }
  const told = tell(played, isPass ? 'MOVE_PASSED' : 'MOVE_PLAYED', now, {
    changed: ['game', 'negotiation', ...(seat.isOnline ? [] : ['presence' as const])],
    commandId: command.commandId,
    move,
  })
  const isLast = isPass && passesEndGame(room.rules, passesInRow(played))
  if (!isLast && played.moves.length < mostMoves) return told
  // Who went on after a count, only to pass again, gets no other one.
  const { resumedAt } = room
  const isAsBefore = resumedAt !== undefined && !played.moves.slice(resumedAt).some(({ vertex }) => vertex)
  return isAsBefore ? countForGood(told, now) : startScoring(told, now)
}

/**
 * Good at any moment: whoever gives up does not mind what the opponent just played. Before the game has begun it only
 * closes the room.
 */
export function resign(room: Room, command: { playerId: string; commandId?: string }, now: number): Room {
  const { color } = ownSeat(room, command.playerId)
  requireNotOver(room)
  if (room.status === 'WAITING') return abort(room, 'RESIGN', now, command.commandId)
  return finish(room, 'RESIGN', now, { winner: opponentOf(color), commandId: command.commandId })
}
