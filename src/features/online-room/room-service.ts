import { formatPointLabel } from '#core/go/notation.ts'
import type { BoardPoint } from '#core/go/stone.ts'
import { FormatError, intForm, isJsonMap, type JsonMap, parseIsoDate, readMap, trimmedText } from '#core/json.ts'
import { gql, type Operation } from '#core/net/document.ts'
import type { SubscriptionListener } from '#core/net/realtime.ts'
import { runGraphQlRequest } from '#core/net/request.ts'
import { type GameSession, moveFields, parseGameSession, sessionFields } from './session/game-session.ts'
import { parseCommandResult, parseRoomEvent, type RoomEvent, roomChannel, stateFields } from './session/room-event.ts'
import type { RoomLine } from './transport.ts'

const gameSession = gql`query gameSession($roomId: ID!) { gameSession(roomId: $roomId) { ${sessionFields} } }`

const joinRoomSession = gql`mutation joinRoomSession($roomId: ID!) { joinRoomSession(roomId: $roomId) { id roomId } }`

const resumeRoom = gql`
  mutation resumeRoom($input: ResumeRoomInput!) {
    resumeRoom(input: $input) {
      status connectionEpoch serverTime disconnectDeadline replayFromSequence session { ${sessionFields} }
    }
  }`

const roomHeartbeat = gql`
  mutation roomHeartbeat($input: RoomHeartbeatInput!) {
    roomHeartbeat(input: $input) {
      accepted code serverTime disconnectDeadline stateVersion gameVersion presenceVersion lastEventSequence
    }
  }`

const reportGameReady = gql`
  mutation reportGameReady($input: ReportGameReadyInput!) { reportGameReady(input: $input) { ${sessionFields} } }`

const setGameReady = gql`
  mutation setGameReady($input: SetGameReadyInput!) { setGameReady(input: $input) { ${sessionFields} } }`

const commandResult = `eventSequence gameVersion turnSequence clientCommandId
  move { ${moveFields} } state { ${stateFields} }`

const playMove = gql`mutation playMove($input: PlayMoveInput!) { playMove(input: $input) { ${commandResult} } }`

const passTurn = gql`mutation passTurn($input: PassTurnInput!) { passTurn(input: $input) { ${commandResult} } }`

const resignGame = gql`mutation resignGame($input: ResignGameInput!) { resignGame(input: $input) { ${sessionFields} } }`

const toggleDeadStone = gql`
  mutation toggleDeadStone($input: ToggleDeadStoneInput!) { toggleDeadStone(input: $input) { ${sessionFields} } }`

const confirmScore = gql`
  mutation confirmScore($input: ConfirmScoreInput!) { confirmScore(input: $input) { ${sessionFields} } }`

const continuePlay = gql`
  mutation continuePlay($input: ContinuePlayInput!) { continuePlay(input: $input) { ${sessionFields} } }`

const refereeGame = gql`
  mutation refereeGame($roomId: ID!, $expectedGameVersion: Long!) {
    refereeGame(roomId: $roomId, expectedGameVersion: $expectedGameVersion) { ${sessionFields} }
  }`

const adjudicateGame = gql`
  mutation adjudicateGame($input: GameAdjudicationInput!) {
    adjudicateGame(input: $input) {
      result
      score { black white winner margin }
      deadStones { allDeadStones { row col } }
      provisional
    }
  }`

const negotiationFields = `canDraw canUndo canScore
  pending { id kind scoreResult requestedByMe canRespond expiresAt status }`

const gameNegotiationState = gql`
  query gameNegotiationState($roomId: ID!) { gameNegotiationState(roomId: $roomId) { ${negotiationFields} } }`

const requestGameNegotiation = gql`
  mutation requestGameNegotiation($input: RequestGameNegotiationInput!) {
    requestGameNegotiation(input: $input) { ${negotiationFields} }
  }`

const respondGameNegotiation = gql`
  mutation respondGameNegotiation($input: RespondGameNegotiationInput!) {
    respondGameNegotiation(input: $input) { ${negotiationFields} }
  }`

export type RoomResumeStatus = 'resumed' | 'readOnlyFinished' | 'notAPlayer' | 'sessionReplaced'

const resumeStatuses: Readonly<Record<string, RoomResumeStatus>> = {
  READ_ONLY_FINISHED: 'readOnlyFinished',
  NOT_A_PLAYER: 'notAPlayer',
  SESSION_REPLACED: 'sessionReplaced',
}

export interface RoomResumeResult {
  readonly status: RoomResumeStatus
  readonly connectionEpoch: number | undefined
  readonly serverTime: Date | undefined
  readonly session: GameSession | undefined
}

export interface RoomHeartbeatResult {
  readonly accepted: boolean
  readonly code: string
  readonly serverTime: Date | undefined
  readonly gameVersion: number
  readonly presenceVersion: number
  readonly lastEventSequence: number
}

/** What a move or a pass tells of the game that the player saw. */
export interface TurnCommand {
  readonly expectedMoveNo: number
  readonly expectedTurnSequence: number
  readonly clientCommandId: string
  readonly clientThinkMs?: number | undefined
}

export interface GameCommand {
  readonly expectedGameVersion: number
  readonly clientCommandId: string
}

/** All that can be asked of the server about one room. */
export class RoomService {
  constructor(
    readonly roomId: string,
    private readonly line: RoomLine,
  ) {}

  get socket() {
    return this.line.socket
  }

  close() {
    this.line.close()
  }

  subscribeRoomChannel(afterSequence: () => number, listener: SubscriptionListener<RoomEvent>): () => void {
    const variables = () => ({ roomId: this.roomId, afterSequence: afterSequence() })
    return this.line.socket.subscribe({ ...roomChannel, variables, parse: parseRoomEvent }, listener)
  }

  gameSession(): Promise<GameSession> {
    return this.ask(gameSession, { roomId: this.roomId }, sessionOf(gameSession))
  }

  async joinRoomSession(): Promise<void> {
    await this.ask(joinRoomSession, { roomId: this.roomId }, readMap)
  }

  resumeRoom(
    deviceId: string,
    known: { gameVersion?: number | undefined; sequence: number },
  ): Promise<RoomResumeResult> {
    const { gameVersion, sequence } = known
    return this.command(
      resumeRoom,
      {
        deviceId,
        ...(gameVersion !== undefined && { lastKnownStateVersion: gameVersion }),
        ...(sequence > 0 && { lastEventSequence: sequence }),
      },
      (value) => {
        const json = readMap(value, 'resumeRoom')
        return {
          status: resumeStatuses[trimmedText(json.status)?.toUpperCase() ?? ''] ?? 'resumed',
          connectionEpoch: json.connectionEpoch == null ? undefined : intForm(json.connectionEpoch),
          serverTime: parseIsoDate(json.serverTime),
          session: isJsonMap(json.session) ? parseGameSession(json.session) : undefined,
        }
      },
    )
  }

  roomHeartbeat(connectionEpoch: number): Promise<RoomHeartbeatResult> {
    return this.command(roomHeartbeat, { connectionEpoch }, (value) => {
      const json = readMap(value, 'roomHeartbeat')
      return {
        accepted: json.accepted === true,
        code: trimmedText(json.code) ?? 'UNKNOWN',
        serverTime: parseIsoDate(json.serverTime),
        gameVersion: intForm(json.gameVersion ?? json.stateVersion),
        presenceVersion: intForm(json.presenceVersion),
        lastEventSequence: intForm(json.lastEventSequence),
      }
    })
  }

  /** The device has all it needs for the game. */
  reportGameReady(startRevision: number, userId: string): Promise<GameSession> {
    return this.command(
      reportGameReady,
      {
        startRevision,
        resourceRevision: 'static-fallback-v1',
        idempotencyKey: readinessIdempotencyKey(this.roomId, startRevision, userId, 'assets'),
      },
      sessionOf(reportGameReady),
    )
  }

  /** The player says so by hand. */
  setGameReady(ready: boolean, startRevision: number, userId: string): Promise<GameSession> {
    const idempotencyKey = readinessIdempotencyKey(this.roomId, startRevision, userId, `explicit:${ready}`)
    return this.command(setGameReady, { ready, startRevision, idempotencyKey }, sessionOf(setGameReady))
  }

  playMove(point: BoardPoint, boardSize: number, turn: TurnCommand, signal: AbortSignal): Promise<RoomEvent> {
    const vertex = formatPointLabel(boardSize, point.column, point.row)
    return this.command(playMove, { vertex, ...turn }, parseCommandResult, signal)
  }

  passTurn(turn: TurnCommand, signal: AbortSignal): Promise<RoomEvent> {
    return this.command(passTurn, { ...turn }, parseCommandResult, signal)
  }

  resignGame(command: GameCommand): Promise<GameSession> {
    return this.command(resignGame, { ...command }, sessionOf(resignGame))
  }

  toggleDeadStone(point: BoardPoint, boardSize: number, command: GameCommand): Promise<GameSession> {
    const vertex = formatPointLabel(boardSize, point.column, point.row)
    return this.command(toggleDeadStone, { vertex, ...command }, sessionOf(toggleDeadStone))
  }

  confirmScore(command: GameCommand): Promise<GameSession> {
    return this.command(confirmScore, { ...command }, sessionOf(confirmScore))
  }

  continuePlay(command: GameCommand): Promise<GameSession> {
    return this.command(continuePlay, { ...command }, sessionOf(continuePlay))
  }

  refereeGame(expectedGameVersion: number): Promise<GameSession> {
    return this.askEngine(refereeGame, { roomId: this.roomId, expectedGameVersion }, sessionOf(refereeGame))
  }

  adjudicateGame(boardSize: number): Promise<JsonMap> {
    return this.askEngine(adjudicateGame, { input: { roomId: this.roomId, boardSize } }, readMap)
  }

  gameNegotiationState(): Promise<JsonMap> {
    return this.ask(gameNegotiationState, { roomId: this.roomId }, readMap)
  }

  requestGameNegotiation(input: JsonMap): Promise<JsonMap> {
    return this.command(requestGameNegotiation, input, readMap)
  }

  respondGameNegotiation(input: JsonMap): Promise<JsonMap> {
    return this.command(respondGameNegotiation, input, readMap)
  }

  private command<T>(
    operation: Operation,
    input: JsonMap,
    parse: (value: unknown) => T,
    signal?: AbortSignal,
  ): Promise<T> {
    return this.ask(operation, { input: { roomId: this.roomId, ...input } }, parse, signal)
  }

  private ask<T>(
    operation: Operation,
    variables: JsonMap,
    parse: (value: unknown) => T,
    signal?: AbortSignal,
  ): Promise<T> {
    return this.line.ways.ask(operation, { variables, parse, signal })
  }

  /** Takes its time, and counts each time that it is asked. */
  private askEngine<T>(operation: Operation, variables: JsonMap, parse: (value: unknown) => T): Promise<T> {
    return runGraphQlRequest(this.line.api, operation, { variables, parse })
  }
}

function sessionOf({ name }: Operation): (value: unknown) => GameSession {
  return (value) => {
    if (isJsonMap(value)) return parseGameSession(value)
    throw new FormatError(`Invalid ${name} response`)
  }
}

/** Sent again, the same word about the same start counts once. */
function readinessIdempotencyKey(roomId: string, startRevision: number, userId: string, suffix: string): string {
  return [roomId, startRevision, userId, suffix].filter((part) => part !== '').join(':')
}
