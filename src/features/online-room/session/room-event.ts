import { parseBoardText, parseStoneColorWire } from '#core/go/notation.ts'
import type { BoardPoint, Move, StoneColor } from '#core/go/stone.ts'
import { intForm, isJsonMap, type JsonMap, optionalTextForm, parseIsoDate, readMap, trimmedText } from '#core/json.ts'
import { gql } from '#core/net/document.ts'
import {
  clockFields,
  type GameClock,
  type GameMove,
  type GameScoreState,
  type GameSeat,
  type GameSession,
  type GameStartPhase,
  type GameStartState,
  mapsIn,
  moveFields,
  parseClock,
  parseMove,
  parsePointOn,
  parseScore,
  parseSeat,
  parseSessionStatus,
  parseStartPhase,
  parseStones,
  type RoomSessionStatus,
  scoreFields,
  seatFields,
} from './game-session.ts'

/** Something that happened in a room, with what it changed. */
export interface RoomEvent {
  /** Its place in the room's log; 0 for what is in no log. */
  readonly sequence: number
  /** The server's word, as MOVE_PLAYED. What an event changes is told by its parts alone. */
  readonly type: string
  readonly gameVersion: number
  readonly presenceVersion: number
  readonly serverTime: Date | undefined
  readonly state: RoomEventState | undefined
  readonly presence: RoomPresenceUpdate | undefined
  readonly negotiation: JsonMap | undefined
  readonly snapshot: RoomSnapshot | undefined
}

/** The game after an event or a command. */
export interface RoomEventState {
  readonly boardSize: number
  /** Undefined when the board could not be read. */
  readonly stones: readonly Move[] | undefined
  readonly moveCount: number
  readonly turnSequence: number
  readonly toPlay: StoneColor | undefined
  readonly captured: Readonly<Record<StoneColor, number>>
  readonly koPoint: BoardPoint | undefined
  readonly status: RoomSessionStatus
  readonly clock: GameClock | undefined
  readonly score: GameScoreState | undefined
  /** The move that led here. */
  readonly move: GameMove | undefined
  readonly winner: StoneColor | undefined
  readonly result: string | undefined
  readonly finishReason: string | undefined
  readonly finishVersion: string | undefined
  readonly positionHash: string | undefined
}

export interface RoomPresenceUpdate {
  readonly players: readonly GameSeat[]
  readonly startPhase: GameStartPhase | undefined
  readonly startRevision: number | undefined
  readonly startsAt: Date | undefined
  readonly readyDeadline: Date | undefined
}

interface RoomSnapshot {
  readonly seats: readonly GameSeat[]
  readonly moves: readonly GameMove[]
  readonly initialStones: readonly Move[]
  readonly presence: RoomPresenceUpdate | undefined
}

export const stateFields = `boardSize board moveNo turnSequence toPlay capturedBlack capturedWhite koPoint phase
  consecutivePasses winnerColor result finishReason finishVersion recordId positionHash
  clock { ${clockFields} }
  score { ${scoreFields} }
  lastMove { ${moveFields} }`

const presenceFields = `startPhase startRevision startsAt readyDeadline
  players {
    userId seatColor connectionState connectionEpoch lastSeenAt offlineSince disconnectDeadline offlineBudgetUsedMs
  }`
const negotiationFields = `canDraw canUndo canScore
  pending { id kind requesterUserId responderUserId requesterColor baseGameVersion scoreResult expiresAt status }`
const resignFields = 'id roomId requesterUserId responderUserId status expiresAt'

export const roomChannel = gql`
  subscription RoomChannel($roomId: ID!, $afterSequence: Long) {
    roomChannel(roomId: $roomId, afterSequence: $afterSequence) {
      sequence roomId type gameVersion presenceVersion occurredAt serverTime clientCommandId
      state { ${stateFields} }
      move { ${moveFields} }
      presence { ${presenceFields} }
      negotiation { ${negotiationFields} }
      resignRequest { ${resignFields} }
      snapshot {
        roomId sessionId boardSize rules komi presentationKind ratingEligible startedAt finishedAt
        blackGoRank whiteGoRank matchRankDelta spectatorToken spectatorDelayMs
        seats { ${seatFields} }
        presence { ${presenceFields} }
        moves { ${moveFields} }
        initialStones { color vertex }
        negotiation { ${negotiationFields} }
        resignRequest { ${resignFields} }
      }
    }
  }`

export function parseRoomEvent({ roomChannel: value }: JsonMap): RoomEvent {
  const json = readMap(value, 'roomChannel')
  const snapshot = isJsonMap(json.snapshot) ? json.snapshot : undefined
  const serverTime = parseIsoDate(json.serverTime ?? json.occurredAt)
  return {
    sequence: intForm(json.sequence),
    type: trimmedText(json.type)?.toUpperCase() ?? '',
    gameVersion: intForm(json.gameVersion),
    presenceVersion: intForm(json.presenceVersion),
    serverTime,
    state: parseEventState(json.state, json.move, serverTime),
    presence: parsePresence(json.presence),
    negotiation: [json.negotiation, snapshot?.negotiation].find(isJsonMap),
    snapshot: snapshot && {
      seats: mapsIn(snapshot.seats).map(parseSeat),
      moves: mapsIn(snapshot.moves).map((move) => parseMove(move, intForm(snapshot.boardSize, 19))),
      initialStones: parseStones(snapshot.initialStones, intForm(snapshot.boardSize, 19)),
      presence: parsePresence(snapshot.presence),
    },
  }
}

/** The answer to a move or a pass tells the same as the event that it makes. */
export function parseCommandResult(value: unknown): RoomEvent {
  const json = readMap(value)
  return {
    // Its number counts only in the channel: events before it may still be on their way.
    sequence: 0,
    type: '',
    gameVersion: intForm(json.gameVersion),
    presenceVersion: 0,
    serverTime: undefined,
    state: parseEventState(json.state, json.move),
    presence: undefined,
    negotiation: undefined,
    snapshot: undefined,
  }
}

function parseEventState(json: unknown, move: unknown, serverTime?: Date): RoomEventState | undefined {
  if (!isJsonMap(json)) return undefined
  const boardSize = intForm(json.boardSize, 19)
  const lastMove = [move, json.lastMove].find(isJsonMap)
  return {
    boardSize,
    stones: parseBoardText(boardSize, optionalTextForm(json.board) ?? ''),
    moveCount: intForm(json.moveNo),
    turnSequence: intForm(json.turnSequence),
    toPlay: parseStoneColorWire(json.toPlay),
    captured: { black: intForm(json.capturedBlack), white: intForm(json.capturedWhite) },
    koPoint: parsePointOn(boardSize, json.koPoint),
    status: parseSessionStatus(json.phase),
    clock: parseClock(json.clock, serverTime),
    score: parseScore(json.score, boardSize),
    move: lastMove && parseMove(lastMove, boardSize),
    winner: parseStoneColorWire(json.winnerColor),
    result: trimmedText(json.result),
    finishReason: trimmedText(json.finishReason)?.toUpperCase(),
    finishVersion: trimmedText(json.finishVersion) ?? trimmedText(json.recordId),
    positionHash: trimmedText(json.positionHash),
  }
}

function parsePresence(json: unknown): RoomPresenceUpdate | undefined {
  if (!isJsonMap(json)) return undefined
  return {
    players: mapsIn(json.players).map(parseSeat),
    startPhase: json.startPhase == null ? undefined : parseStartPhase(json.startPhase),
    startRevision: json.startRevision == null ? undefined : intForm(json.startRevision),
    startsAt: parseIsoDate(json.startsAt),
    readyDeadline: parseIsoDate(json.readyDeadline),
  }
}

/** The room after an event. */
export function applyRoomEvent(session: GameSession, event: RoomEvent): GameSession {
  const { snapshot, state, presence, serverTime } = event
  let next = session
  if (snapshot) {
    next = { ...next, moves: snapshot.moves, initialStones: snapshot.initialStones }
    if (snapshot.seats.length > 0) next = { ...next, seats: snapshot.seats }
    if (snapshot.presence) next = applyRoomPresence(next, snapshot.presence, serverTime)
  }
  if (state) next = applyRoomEventState(next, state, event)
  if (presence) next = applyRoomPresence(next, presence, serverTime)
  return {
    ...next,
    lastEventSequence: Math.max(next.lastEventSequence, event.sequence),
    presenceVersion: Math.max(next.presenceVersion, event.presenceVersion),
  }
}

function applyRoomEventState(
  session: GameSession,
  { moveCount, move, stones, positionHash, toPlay, clock, finishVersion, ...state }: RoomEventState,
  { type, gameVersion }: Pick<RoomEvent, 'type' | 'gameVersion'>,
): GameSession {
  return {
    ...session,
    ...state,
    gameVersion,
    stateVersion: gameVersion,
    stones: stones ?? session.stones,
    moves: movesAfter(session.moves, moveCount, type === 'UNDO_APPLIED' ? undefined : move),
    positionHash: positionHash ?? session.positionHash,
    toPlay: toPlay ?? session.toPlay,
    clock: clock ?? session.clock,
    finishVersion: finishVersion ?? session.finishVersion,
  }
}

/** A move that does not follow the last one stays out; the caller sees by their number that some are missing. */
function movesAfter(moves: readonly GameMove[], count: number, move: GameMove | undefined): readonly GameMove[] {
  if (count < moves.length) return moves.slice(0, count)
  if (!move || move.number < 1 || move.number > moves.length + 1) return moves
  return [...moves.slice(0, move.number - 1), move, ...moves.slice(move.number)]
}

function applyRoomPresence(session: GameSession, presence: RoomPresenceUpdate, serverTime?: Date): GameSession {
  const { players } = presence
  const known = session.seats.map((seat) => {
    const player = players.find(({ userId }) => userId === seat.userId)
    if (!player) return seat
    const { color, connection, disconnectDeadline } = player
    return { ...seat, color, connection, disconnectDeadline }
  })
  const arrived = players.filter(({ userId }) => !session.seats.some((seat) => seat.userId === userId))
  return { ...session, seats: [...known, ...arrived], start: startAfter(session.start, presence, serverTime) }
}

function startAfter(start: GameStartState, presence: RoomPresenceUpdate, serverTime?: Date): GameStartState {
  const { startPhase, startRevision, startsAt, readyDeadline } = presence
  if (!startPhase) return start
  return {
    ...start,
    phase: startPhase,
    revision: startRevision ?? start.revision,
    serverTime: serverTime ?? start.serverTime,
    startsAt: startsAt ?? start.startsAt,
    readyDeadline: readyDeadline ?? start.readyDeadline,
  }
}
