import { sgfResult } from '#core/go/sgf-text.ts'
import type { StoneColor } from '#core/go/stone.ts'
import { stopClock } from './clock.ts'
import { tell } from './event.ts'
import type { FinishReason, Negotiation, Room } from './room.ts'

/** A game of fewer moves counts for nothing. */
export const fewestMoves = 11

interface Outcome {
  /** Nobody where it is a draw. */
  readonly winner?: StoneColor
  readonly margin?: number
  readonly commandId?: string
}

const letters: Readonly<Partial<Record<FinishReason, string>>> = {
  RESIGN: 'R',
  CLOCK_TIMEOUT: 'T',
  DISCONNECT_FORFEIT: 'F',
}

export function finish(room: Room, reason: FinishReason, now: number, outcome: Outcome = {}): Room {
  const { winner, margin, commandId } = outcome
  const isLongEnough = room.moves.length >= fewestMoves
  const finished: Room = {
    ...room,
    ...stopClock(room, now),
    status: isLongEnough ? 'FINISHED' : 'ABORTED',
    negotiation: lapsed(room.negotiation),
    end: isLongEnough
      ? { reason, winner, margin, result: sgfResult(winner, letters[reason] ?? margin), at: now, hasRecord: true }
      : { reason: 'TOO_FEW_MOVES', at: now, hasRecord: false },
  }
  return tellEnd(finished, reason, now, commandId)
}

/** Ends a game that nobody won. What was played stays with both: they may have broken off a long evening. */
export function abort(room: Room, reason: FinishReason, now: number, commandId?: string): Room {
  const aborted: Room = {
    ...room,
    ...stopClock(room, now),
    status: 'ABORTED',
    start: room.status === 'WAITING' ? { ...room.start, phase: 'CANCELLED' } : room.start,
    negotiation: lapsed(room.negotiation),
    end: { reason, at: now, hasRecord: room.moves.length >= fewestMoves },
  }
  return tellEnd(aborted, reason, now, commandId)
}

const tellEnd = (room: Room, reason: FinishReason, now: number, commandId?: string) =>
  tell(room, reason === 'CLOCK_TIMEOUT' ? 'CLOCK_TIMEOUT' : 'GAME_ENDED', now, {
    changed: ['game', 'presence', 'negotiation'],
    commandId,
  })

/** What a request becomes when the game goes on without an answer. */
export function lapsed(negotiation: Negotiation | undefined): Negotiation | undefined {
  return negotiation?.status === 'PENDING' ? { ...negotiation, status: 'EXPIRED' } : negotiation
}
