import { type Context, signedIn } from '../context.ts'
import { Refusal } from '../refusal.ts'
import { roomAbroad } from './across/ways.ts'
import { roomsOf } from './all.ts'
import { RoomFeed, toldNow } from './feed.ts'
import type { RoomEvent } from './game/event.ts'
import { answerNegotiation, requestNegotiation } from './game/negotiation.ts'
import { playMove, resign } from './game/play.ts'
import { isOver, ownSeat, type Room, refused } from './game/room.ts'
import { confirmScore, continuePlay, toggleDeadStone } from './game/scoring.ts'
import { markBack, type ResumeStatus, setReadiness, takeSeat } from './game/seats.ts'
import { iso, negotiationOf, sessionOf } from './game/wire.ts'
import { countBoardOf, refereeRoom, wasCounted } from './referee.ts'
import { activeRoom } from './seating.ts'
import { steadyNow } from './steady-now.ts'
import type { Action } from './store.ts'

type Input<T> = { readonly input: T }
type InRoom = { readonly roomId: string }
type Command = InRoom & { readonly clientCommandId: string }

const longestCommandId = 64

/** Refuses a device that lost the seat to another one of the same player. */
function requireHolder(room: Room, { client }: Context, playerId: string): Room {
  const { device } = ownSeat(room, playerId)
  if (device && client.deviceId && device !== client.deviceId && !isOver(room)) {
    throw refused('SESSION_REPLACED', 'You play this game on another device')
  }
  return room
}

/** Does what a player asks for, once: a command that comes again finds its event in the room's log. */
async function command({ roomId, clientCommandId }: Command, context: Context, action: (playerId: string) => Action) {
  const { id: playerId } = signedIn(context)
  if (clientCommandId.length > longestCommandId) throw new Refusal('INVALID_REQUEST', 'The command id is too long')
  const rooms = roomsOf(context.region)
  const act = action(playerId)
  try {
    const room = await rooms.change(roomId, (before, now) => act(requireHolder(before, context, playerId), now))
    return { playerId, room, repeated: undefined }
  } catch (error) {
    const repeated = error instanceof Refusal ? await rooms.eventOf(roomId, clientCommandId) : undefined
    if (!repeated) throw error
    const room = await rooms.get(roomId)
    ownSeat(room, playerId)
    return { playerId, room, repeated }
  }
}

const session = ({ region }: Context, { room, playerId }: { room: Room; playerId: string }) =>
  sessionOf(room, playerId, steadyNow(region))

interface TurnInput extends Command {
  readonly vertex?: string
  readonly expectedMoveNo: number
  readonly expectedTurnSequence: number
  readonly clientThinkMs?: number
}

/** A stone or a pass. The answer is the event that tells everybody of it. */
async function takeTurn(input: TurnInput, context: Context) {
  const { clientCommandId: commandId } = input
  const { room, repeated } = await command(
    input,
    context,
    (playerId) => (before, now) =>
      playMove(
        before,
        {
          playerId,
          vertex: input.vertex,
          moveNo: input.expectedMoveNo,
          turn: input.expectedTurnSequence,
          thinkMs: input.clientThinkMs,
          commandId,
        },
        now,
      ),
  )
  const event = repeated ?? (await roomsOf(context.region).eventOf(room.id, commandId))
  const told = toldNow(context.region, event!)
  return { ...told, eventSequence: told.sequence, turnSequence: told.state?.turnSequence }
}

export const queries = {
  async gameSession({ roomId }: InRoom, context: Context) {
    const { id: playerId } = signedIn(context)
    const room = await roomsOf(context.region).get(roomId)
    ownSeat(room, playerId)
    return session(context, { room, playerId })
  },

  async activeGameSession(_: unknown, context: Context) {
    const { id: playerId } = signedIn(context)
    const { region } = context
    const room = (await activeRoom(region, roomsOf(region), playerId)) ?? (await roomAbroad(region, playerId))
    return room && session(context, { room, playerId })
  },

  async gameNegotiationState({ roomId }: InRoom, context: Context) {
    const { id: playerId } = signedIn(context)
    return negotiationFor(await roomsOf(context.region).get(roomId), playerId)
  },
}

/** What may be asked, as one of the two sees it. */
function negotiationFor(room: Room, playerId: string) {
  const { color } = ownSeat(room, playerId)
  const state = negotiationOf(room)
  const { pending } = state
  const requestedByMe = pending?.requesterUserId === playerId
  return {
    ...state,
    canUndo: state.canUndo && room.moves.some((move) => move.color === color),
    pending: pending && {
      ...pending,
      requestedByMe,
      canRespond: pending.status === 'PENDING' && !requestedByMe,
    },
  }
}

interface ResumeInput extends InRoom {
  readonly deviceId: string
  readonly lastKnownStateVersion?: number
}

interface ReadyInput extends InRoom {
  readonly startRevision: number
  readonly ready?: boolean
}

export const mutations = {
  /** Seats are taken by invitation or ticket; whoever has one gets the room. */
  joinRoomSession: (input: InRoom, context: Context) => queries.gameSession(input, context),

  async resumeRoom({ input }: Input<ResumeInput>, context: Context) {
    const { roomId, deviceId, lastKnownStateVersion } = input
    const { id: playerId } = signedIn(context)
    const who = { playerId, run: deviceId.slice(0, 128), device: context.client.deviceId }
    let status: ResumeStatus = 'NOT_A_PLAYER'
    const rooms = roomsOf(context.region)
    await rooms.pulse.serve(roomId, playerId)
    const room = await rooms.change(roomId, (before, now) => {
      const [after, outcome] = takeSeat(before, { ...who, isOpening: lastKnownStateVersion === undefined }, now)
      status = outcome
      return after
    })
    const own = room.seats.find((other) => other.playerId === playerId)
    if (!own) throw refused('ROOM_FORBIDDEN', 'You have no seat in this room')
    return {
      status,
      connectionEpoch: own.epoch,
      serverTime: iso(steadyNow(context.region)),
      disconnectDeadline: own.offlineUntil && iso(own.offlineUntil),
      session: session(context, { room, playerId }),
    }
  },

  async roomHeartbeat({ input }: Input<InRoom & { connectionEpoch: number }>, context: Context) {
    const { region } = context
    const { roomId, connectionEpoch } = input
    const { id: playerId } = signedIn(context)
    const [heard] = await region.database.query<{
      readonly is_online: boolean
      readonly sequence: number
      readonly game_version: number
      readonly presence_version: number
    }>(
      `update room_seats set last_seen_at = now() from rooms
       where rooms.id = room_id and room_id = $1 and player_id = $2 and epoch = $3
       returning is_online, sequence, game_version, presence_version`,
      [roomId, playerId, connectionEpoch],
    )
    const serverTime = iso(steadyNow(region))
    if (!heard) {
      const room = await roomsOf(region).get(roomId)
      const own = room.seats.find((other) => other.playerId === playerId)
      // Of two runs on one device the older one may be about to end.
      const isElsewhere = own && own.epoch > connectionEpoch && own.device !== context.client.deviceId
      const code = isElsewhere ? 'SESSION_REPLACED' : 'RESUME_REQUIRED'
      return { accepted: false, code, serverTime }
    }
    if (!heard.is_online) await roomsOf(region).change(roomId, (room, now) => markBack(room, playerId, now))
    return {
      accepted: true,
      code: 'OK',
      serverTime,
      stateVersion: heard.game_version + heard.presence_version,
      gameVersion: heard.game_version,
      presenceVersion: heard.presence_version,
      lastEventSequence: heard.sequence,
    }
  },

  reportGameReady: ({ input }: Input<ReadyInput>, context: Context) => reportReady(input, context, undefined),
  setGameReady: ({ input }: Input<ReadyInput>, context: Context) => reportReady(input, context, input.ready),

  playMove: ({ input }: Input<TurnInput>, context: Context) => takeTurn(input, context),
  passTurn: ({ input }: Input<TurnInput>, context: Context) => takeTurn({ ...input, vertex: undefined }, context),

  resignGame: async ({ input }: Input<Command>, context: Context) =>
    session(
      context,
      await command(
        input,
        context,
        (playerId) => (room, now) => resign(room, { playerId, commandId: input.clientCommandId }, now),
      ),
    ),

  toggleDeadStone: ({ input }: Input<ScoringInput & { vertex: string }>, context: Context) =>
    score(toggleDeadStone, input, context),
  confirmScore: ({ input }: Input<ScoringInput>, context: Context) => score(confirmScore, input, context),
  continuePlay: ({ input }: Input<ScoringInput>, context: Context) => score(continuePlay, input, context),

  async requestGameNegotiation({ input }: Input<NegotiationInput>, context: Context) {
    const { roomId, requestId, kind, scoreResult, expectedGameVersion: version } = input
    const { id: playerId } = signedIn(context)
    if (kind !== 'DRAW' && kind !== 'UNDO' && kind !== 'SCORE') throw new Refusal('INVALID_REQUEST', 'Unknown kind')
    const rooms = roomsOf(context.region)
    if (kind === 'SCORE' && !(await wasCounted(context.region, await rooms.get(roomId), scoreResult))) {
      throw refused('NEGOTIATION_NOT_ALLOWED', 'Only a counted result can be proposed')
    }
    const id = requestId.slice(0, longestCommandId)
    const room = await rooms.change(roomId, (before, now) =>
      requestNegotiation(requireHolder(before, context, playerId), { id, playerId, kind, version, scoreResult }, now),
    )
    return negotiationFor(room, playerId)
  },

  async respondGameNegotiation({ input }: Input<InRoom & { requestId: string; accept: boolean }>, context: Context) {
    const { roomId, requestId: id, accept } = input
    const { id: playerId } = signedIn(context)
    const room = await roomsOf(context.region).change(roomId, (before, now) =>
      answerNegotiation(requireHolder(before, context, playerId), { id, playerId, accept }, now),
    )
    return negotiationFor(room, playerId)
  },

  async adjudicateGame({ input }: Input<InRoom>, context: Context) {
    const room = await roomsOf(context.region).get(input.roomId)
    ownSeat(room, signedIn(context).id)
    return countBoardOf(context.region, room)
  },

  async refereeGame(input: InRoom & { expectedGameVersion: number }, context: Context) {
    const { id: playerId } = signedIn(context)
    const rooms = roomsOf(context.region)
    const before = await rooms.get(input.roomId)
    ownSeat(before, playerId)
    if (before.gameVersion !== input.expectedGameVersion) {
      throw refused('STALE_GAME_VERSION', 'The position has changed')
    }
    return session(context, { room: await refereeRoom(context.region, rooms, before), playerId })
  },
}

async function reportReady({ roomId, startRevision }: ReadyInput, context: Context, byHand: boolean | undefined) {
  const { id: playerId } = signedIn(context)
  const room = await roomsOf(context.region).change(roomId, (before, now) =>
    setReadiness(before, { playerId, revision: startRevision, byHand }, now),
  )
  return session(context, { room, playerId })
}

interface ScoringInput extends Command {
  readonly vertex?: string
  readonly expectedGameVersion: number
}

type ScoringAction = typeof toggleDeadStone

async function score(action: ScoringAction, input: ScoringInput, context: Context) {
  const { vertex = '', expectedGameVersion: version, clientCommandId: commandId } = input
  const done = await command(
    input,
    context,
    (playerId) => (room, now) => action(room, { playerId, vertex, version, commandId }, now),
  )
  return session(context, done)
}

interface NegotiationInput extends InRoom {
  readonly kind: string
  readonly scoreResult?: string
  readonly expectedGameVersion: number
  readonly requestId: string
}

export const subscriptions = {
  roomChannel: {
    async follow({ roomId, afterSequence }: InRoom & { afterSequence?: number }, context: Context) {
      const { id: playerId } = signedIn(context)
      const rooms = roomsOf(context.region)
      ownSeat(await rooms.get(roomId), playerId)
      return new RoomFeed(context.region, rooms, roomId, Math.max(afterSequence ?? 0, 0))
    },
    answer: (event: RoomEvent, _: unknown, { region }: Context) => toldNow(region, event),
  },
}
