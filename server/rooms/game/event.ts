import type { PlayedMove, Room } from './room.ts'
import { iso, moveOf, negotiationOf, presenceOf, seatsOf, settingsOf, stateOf, stonesAtStart } from './wire.ts'

export type EventType =
  | 'ROOM_CREATED'
  | 'PLAYER_JOINED'
  | 'MATCH_CONFIRMED'
  | 'START_COUNTDOWN'
  | 'START_REVOKED'
  | 'GAME_STARTED'
  | 'MOVE_PLAYED'
  | 'MOVE_PASSED'
  | 'UNDO_APPLIED'
  | 'SCORING_STARTED'
  | 'SCORE_CONFIRMED'
  | 'DEAD_STONES_UPDATED'
  | 'PLAY_CONTINUED'
  | 'NEGOTIATION_CHANGED'
  | 'PRESENCE_CHANGED'
  | 'CLOCK_TIMEOUT'
  | 'GAME_ENDED'
  | 'SNAPSHOT'

/** An event as it is kept and sent. Its clock is that of its moment: `currentClock` brings it up to date. */
export interface RoomEvent {
  readonly sequence: number
  readonly roomId: string
  readonly type: EventType
  readonly gameVersion: number
  readonly presenceVersion: number
  readonly occurredAt: string
  readonly clientCommandId?: string
  readonly state?: ReturnType<typeof stateOf>
  readonly move?: ReturnType<typeof moveOf>
  readonly presence?: ReturnType<typeof presenceOf>
  readonly negotiation?: ReturnType<typeof negotiationOf>
  readonly snapshot?: object
}

type Change = 'game' | 'presence' | 'negotiation'

interface Happening {
  readonly changed: readonly Change[]
  readonly commandId?: string
  readonly move?: PlayedMove
}

/** Adds the event that tells of what the room already shows. */
export function tell(room: Room, type: EventType, at: number, { changed, commandId, move }: Happening): Room {
  const changesGame = changed.includes('game')
  const next: Room = {
    ...room,
    sequence: room.sequence + 1,
    gameVersion: room.gameVersion + (changesGame ? 1 : 0),
    presenceVersion: room.presenceVersion + (changesGame ? 0 : 1),
  }
  const event: RoomEvent = {
    sequence: next.sequence,
    roomId: room.id,
    type,
    gameVersion: next.gameVersion,
    presenceVersion: next.presenceVersion,
    occurredAt: iso(at),
    clientCommandId: commandId,
    state: changesGame ? stateOf(next) : undefined,
    move: move && moveOf(move, next.moves.length),
    presence: changed.includes('presence') ? presenceOf(next) : undefined,
    negotiation: changed.includes('negotiation') ? negotiationOf(next) : undefined,
  }
  return { ...next, news: [...room.news, event] }
}

/** The whole room as one event, for somebody who missed too much. */
export function snapshotOf(room: Room, at: number): RoomEvent {
  return {
    sequence: room.sequence,
    roomId: room.id,
    type: 'SNAPSHOT',
    gameVersion: room.gameVersion,
    presenceVersion: room.presenceVersion,
    occurredAt: iso(at),
    state: stateOf(room),
    presence: presenceOf(room),
    negotiation: negotiationOf(room),
    snapshot: {
      roomId: room.id,
      sessionId: room.id,
      ...settingsOf(room),
      seats: seatsOf(room),
      presence: presenceOf(room),
      moves: room.moves.map((move, index) => moveOf(move, index + 1)),
      initialStones: stonesAtStart(room),
      negotiation: negotiationOf(room),
    },
  }
}
