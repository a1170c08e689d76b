import type { ClockTime } from '#core/go/game-clock.ts'
import { parseBoardText, parsePointLabel, parseStoneColorWire } from '#core/go/notation.ts'
import { type GameRule, parseGameRules } from '#core/go/rules.ts'
import type { BoardPoint, Move, StoneColor } from '#core/go/stone.ts'
import {
  FormatError,
  intForm,
  isJsonMap,
  type JsonMap,
  jsonMapOrEmpty,
  numberForm,
  optionalNumber,
  optionalTextForm,
  parseIsoDate,
  readMap,
  textForm,
  trimmedText,
} from '#core/json.ts'
import { reportKnownFault } from '#core/known-fault.ts'

const statuses = {
  PLAYING: 'playing',
  SCORING: 'scoring',
  SUSPENDED: 'suspended',
  FINISHED: 'finished',
  ABORTED: 'aborted',
} as const
export type RoomSessionStatus = 'waiting' | (typeof statuses)[keyof typeof statuses]

const connectionStates = {
  SUSPECTED: 'suspected',
  OFFLINE_GRACE: 'offlineGrace',
  FORFEIT_PENDING: 'forfeitPending',
  REPLACED: 'replaced',
} as const
export type RoomConnectionState = 'online' | (typeof connectionStates)[keyof typeof connectionStates]

const startPhases = {
  WAITING_FOR_PLAYERS: 'waitingForPlayers',
  PREPARING: 'preparing',
  COUNTDOWN: 'countdown',
  STARTED: 'started',
  CANCELLED: 'cancelled',
} as const
export type GameStartPhase = 'unknown' | (typeof startPhases)[keyof typeof startPhases]

const readyStates = {
  NOT_JOINED: 'notJoined',
  LOADING: 'loading',
  READY: 'ready',
  AUTO_READY: 'autoReady',
  DISCONNECTED: 'disconnected',
} as const
export type GameReadyState = 'unknown' | (typeof readyStates)[keyof typeof readyStates]

export const isReady = (state: GameReadyState) => state === 'ready' || state === 'autoReady'

const presentationKinds = { STANDARD: 'standard', AI_RANK_ASSESSMENT: 'aiRankAssessment' } as const
export type GamePresentationKind = 'unknown' | (typeof presentationKinds)[keyof typeof presentationKinds]

const modes = { RANKED: 'ranked', TOURNAMENT: 'tournament' } as const
export type RoomMode = 'casual' | (typeof modes)[keyof typeof modes]

const estimatePolicies = { AI_CASUAL: 'aiCasual', ASSISTED_CASUAL: 'assistedCasual' } as const
export type GamePositionEstimatePolicy = 'disabled' | (typeof estimatePolicies)[keyof typeof estimatePolicies]

/** An online game as the server last told of it. A member that an answer leaves out has its default. */
export interface GameSession {
  readonly roomId: string
  readonly mode: RoomMode
  readonly presentationKind: GamePresentationKind
  readonly status: RoomSessionStatus
  /** Counts the changes of anything. */
  readonly stateVersion: number
  /** Counts the changes of the game itself. */
  readonly gameVersion: number
  /** Counts the changes of who is there. */
  readonly presenceVersion: number
  readonly turnSequence: number
  /** The last event that this picture holds. */
  readonly lastEventSequence: number
  readonly boardSize: number
  /** Undefined for rules that this app does not know. */
  readonly rules: GameRule | undefined
  readonly komi: number
  readonly toPlay: StoneColor | undefined
  readonly initialStones: readonly Move[]
  readonly stones: readonly Move[]
  readonly moves: readonly GameMove[]
  readonly captured: Readonly<Record<StoneColor, number>>
  readonly koPoint: BoardPoint | undefined
  readonly positionHash: string
  readonly clock: GameClock | undefined
  readonly seats: readonly GameSeat[]
  readonly start: GameStartState
  readonly score: GameScoreState | undefined
  readonly winner: StoneColor | undefined
  readonly result: string | undefined
  readonly finishReason: string | undefined
  /** The finished game's record. */
  readonly finishVersion: string | undefined
  readonly ratingEligible: boolean
  readonly ratingSettlements: readonly RatingSettlement[]
  readonly positionEstimate: GamePositionEstimate
}

export interface GameSeat {
  readonly userId: string
  readonly color: StoneColor
  readonly connection: RoomConnectionState
  /** When an absent player loses the game. */
  readonly disconnectDeadline: Date | undefined
  readonly displayName: string | undefined
  /** As the server names it. */
  readonly avatarUrl: string | undefined
  readonly goRank: string | undefined
  /** Where the player is at home, when the two come from different regions. */
  readonly region?: string | undefined
}

export interface GameMove {
  /** 1 for the first. */
  readonly number: number
  readonly color: StoneColor
  /** Absent for a pass. */
  readonly point: BoardPoint | undefined
  readonly captured: readonly BoardPoint[]
}

export interface GameClock extends Readonly<Record<StoneColor, ClockTime>> {
  /** What each side began with. */
  readonly setting: { readonly mainMs: number; readonly periods: number }
  readonly periodLengthMs: number
  readonly running: StoneColor | undefined
  /** When these times held, by the device's steady clock. */
  readonly readAt: number
}

export interface GameStartState {
  readonly phase: GameStartPhase
  readonly revision: number
  readonly serverTime: Date | undefined
  readonly myReadyState: GameReadyState
  readonly opponentReadyState: GameReadyState
  readonly explicitReadyRequired: boolean
  readonly readyDeadline: Date | undefined
  readonly startsAt: Date | undefined
}

export interface GameScoreState {
  readonly area: Readonly<Record<StoneColor, number>>
  readonly result: string
  readonly deadStones: readonly BoardPoint[]
  /** What the server took for dead, before any player marked stones. */
  readonly proposedDeadStones: readonly BoardPoint[]
  readonly confirmed: Readonly<Record<StoneColor, boolean>>
}

export interface RatingSettlement {
  readonly userId: string
  readonly delta: number
  readonly goRankBefore: string
  readonly goRankAfter: string
  readonly rankPointsBefore: number | undefined
  readonly rankPointsAfter: number | undefined
  readonly rankChange: string | undefined
}

export interface GamePositionEstimate {
  readonly allowed: boolean
  readonly policy: GamePositionEstimatePolicy
  readonly revision: string
  readonly reasonCode: string | undefined
}

/** A room without what no room can be without. */
export class GameSessionContractError extends FormatError {
  override name = 'GameSessionContractError'
}

export const moveFields = 'moveNo color vertex pass captured playedAt'
export const clockFields = `mainTimeMs byoPeriods byoPeriodMs blackMainMs whiteMainMs blackByoLeft whiteByoLeft
  blackByoTimeMs whiteByoTimeMs runningColor lastTickAt`
export const scoreFields = `blackArea whiteArea result deadStones proposedDeadStones
  blackConfirmed whiteConfirmed proposedAt`
export const seatFields =
  'userId seatColor displayName avatarUrl goRank connectionState disconnectDeadline homeRegionId'

const startFields = `start {
    phase revision readyDeadline startsAt serverTime myReadyState opponentReadyState explicitReadyRequired
  }
  setup { kind handicap initialStones { color vertex } nextToPlay komi revision }
  researchCapability { allowed maxVariationMoves exportAllowed reasonCode revision }
  finalization { phase recordId retryAfterMs errorCode }`

const boardFields = `id roomId mode status stateVersion gameVersion presenceVersion turnSequence
  boardSize board rules komi nextToPlay lastEventSequence presentationKind`

/** What the hub asks of a room. */
export const lobbySessionFields = `${boardFields} startedAt finishedAt winnerColor result finishReason finishVersion
  seats { ${seatFields} }
  ${startFields}`

/** What comes with the news of a match. */
export const matchSessionFields = `${boardFields} ${startFields}`

/** All that a room's own page shows. */
export const sessionFields = `${lobbySessionFields}
  consecutivePasses blackGoRank whiteGoRank matchRankDelta ratingEligible
  positionEstimate { allowed policy revision reasonCode }
  spectatorToken spectatorDelayMs
  ratingSettlements {
    userId delta ratingBefore ratingAfter goRankBefore goRankAfter performance
    rankPointsBefore rankPointsAfter rankChange
  }
  score { ${scoreFields} }
  position { boardSize stones { color vertex } capturedBlack capturedWhite koPoint positionHash }
  clock { ${clockFields} }
  lastMove { ${moveFields} stateVersion }
  moves { ${moveFields} stateVersion }`

export function parseGameSession(value: unknown): GameSession {
  const json = readMap(value, 'session')
  const boardSize = intForm(json.boardSize, 19)
  const position = jsonMapOrEmpty(json.position)
  const fallbackVersion = intForm(json.stateVersion)
  const gameVersion = intForm(json.gameVersion, fallbackVersion)
  const goRanks = { black: json.blackGoRank, white: json.whiteGoRank }
  const start = parseStart(required(json, 'start'))
  return {
    roomId: trimmedText(json.roomId) ?? '',
    mode: named(json.mode, modes, 'casual'),
    presentationKind: parsePresentationKind(json.presentationKind),
    status: parseSessionStatus(json.status),
    stateVersion: intForm(json.stateVersion, gameVersion),
    gameVersion,
    presenceVersion: intForm(json.presenceVersion),
    turnSequence: intForm(json.turnSequence),
    lastEventSequence: intForm(json.lastEventSequence),
    boardSize,
    rules: knownRules(json.rules),
    komi: numberForm(json.komi, 7.5),
    toPlay: parseStoneColorWire(json.nextToPlay ?? 'BLACK'),
    stones: parseBoardText(boardSize, optionalTextForm(json.board) ?? '') ?? parseStones(position.stones, boardSize),
    initialStones: parseStones(required(json, 'setup').initialStones, boardSize),
    moves: mapsIn(json.moves).map((move) => parseMove(move, boardSize)),
    captured: { black: intForm(position.capturedBlack), white: intForm(position.capturedWhite) },
    koPoint: parsePointOn(boardSize, position.koPoint),
    positionHash: optionalTextForm(position.positionHash) ?? '',
    clock: parseClock(json.clock, start.serverTime),
    seats: mapsIn(json.seats ?? json.players)
      .map(parseSeat)
      .map((seat) => ({ ...seat, goRank: seat.goRank ?? trimmedText(goRanks[seat.color]) })),
    start,
    score: parseScore(json.score, boardSize),
    winner: parseStoneColorWire(json.winnerColor),
    result: trimmedText(json.result),
    finishReason: trimmedText(json.finishReason)?.toUpperCase(),
    finishVersion: trimmedText(json.finishVersion),
    ratingEligible: json.ratingEligible === true,
    ratingSettlements: mapsIn(json.ratingSettlements).map(parseSettlement),
    positionEstimate: parseEstimate(json.positionEstimate),
  }
}

export const parseSessionStatus = (value: unknown): RoomSessionStatus => named(value, statuses, 'waiting')
export const parseStartPhase = (value: unknown): GameStartPhase => named(value, startPhases, 'unknown')

/** The member that the server's word stands for. */
function named<Member, Otherwise>(
  value: unknown,
  members: Readonly<Record<string, Member>>,
  otherwise: Otherwise,
): Member | Otherwise {
  const name = textForm(value).toUpperCase()
  return Object.hasOwn(members, name) ? members[name]! : otherwise
}

/** Without a known kind the game is played all the same, but somebody should hear of it. */
export function parsePresentationKind(value: unknown): GamePresentationKind {
  const kind = named(value, presentationKinds, 'unknown')
  if (kind === 'unknown') reportKnownFault(new FormatError('game.presentation.contract_error field=presentationKind'))
  return kind
}

function required(json: JsonMap, member: 'start' | 'setup'): JsonMap {
  const value = json[member]
  if (isJsonMap(value)) return value
  const error = new GameSessionContractError(`A game session has no ${member}`)
  reportKnownFault(error)
  throw error
}

function knownRules(value: unknown): GameRule | undefined {
  try {
    return parseGameRules(value)
  } catch {
    return undefined
  }
}

/** A list whose elements must be objects; anything else is an empty one. */
export function mapsIn(value: unknown): JsonMap[] {
  return Array.isArray(value) ? value.map((element) => readMap(element)) : []
}

export function parsePointOn(boardSize: number, label: unknown): BoardPoint | undefined {
  const point = parsePointLabel(boardSize, label)
  return point && point.column < boardSize ? point : undefined
}

function parsePoints(value: unknown, boardSize: number): BoardPoint[] {
  return Array.isArray(value) ? value.flatMap((label) => parsePointOn(boardSize, label) ?? []) : []
}

export function parseStones(value: unknown, boardSize: number): Move[] {
  return mapsIn(value).flatMap(({ color, vertex }) => {
    const point = parsePointOn(boardSize, vertex)
    return point ? [{ ...point, color: parseStoneColorWire(color) ?? 'black' }] : []
  })
}

export function parseMove(json: JsonMap, boardSize: number): GameMove {
  return {
    number: intForm(json.moveNo),
    color: parseStoneColorWire(json.color) ?? 'black',
    point: json.pass === true ? undefined : parsePointOn(boardSize, json.vertex),
    captured: parsePoints(json.captured, boardSize),
  }
}

export function parseSeat(json: JsonMap): GameSeat {
  return {
    userId: trimmedText(json.userId) ?? '',
    color: parseStoneColorWire(json.seatColor) ?? 'black',
    connection: named(json.connectionState, connectionStates, 'online'),
    disconnectDeadline: parseIsoDate(json.disconnectDeadline),
    displayName: trimmedText(json.displayName),
    avatarUrl: trimmedText(json.avatarUrl),
    goRank: trimmedText(json.goRank),
    region: trimmedText(json.homeRegionId),
  }
}

export function parseClock(json: unknown, serverTime?: Date): GameClock | undefined {
  if (!isJsonMap(json)) return undefined
  // After an outage it stands a little longer.
  const standsMs = (parseIsoDate(json.lastTickAt)?.getTime() ?? 0) - (serverTime?.getTime() ?? Number.POSITIVE_INFINITY)
  const side = (main: unknown, periods: unknown, period: unknown): ClockTime => ({
    mainMs: intForm(main),
    periods: intForm(periods),
    periodMs: intForm(period),
  })
  return {
    setting: { mainMs: intForm(json.mainTimeMs), periods: intForm(json.byoPeriods) },
    periodLengthMs: intForm(json.byoPeriodMs),
    black: side(json.blackMainMs, json.blackByoLeft, json.blackByoTimeMs),
    white: side(json.whiteMainMs, json.whiteByoLeft, json.whiteByoTimeMs),
    running: parseStoneColorWire(json.runningColor),
    readAt: performance.now() + Math.max(standsMs, 0),
  }
}

export function parseScore(json: unknown, boardSize: number): GameScoreState | undefined {
  if (!isJsonMap(json)) return undefined
  return {
    area: { black: numberForm(json.blackArea), white: numberForm(json.whiteArea) },
    result: trimmedText(json.result) ?? '',
    deadStones: parsePoints(json.deadStones, boardSize),
    proposedDeadStones: parsePoints(json.proposedDeadStones ?? json.deadStones, boardSize),
    confirmed: { black: json.blackConfirmed === true, white: json.whiteConfirmed === true },
  }
}

function parseStart(json: JsonMap): GameStartState {
  return {
    phase: parseStartPhase(json.phase),
    revision: intForm(json.revision),
    serverTime: parseIsoDate(json.serverTime),
    myReadyState: named(json.myReadyState, readyStates, 'unknown'),
    opponentReadyState: named(json.opponentReadyState, readyStates, 'unknown'),
    explicitReadyRequired: json.explicitReadyRequired === true,
    readyDeadline: parseIsoDate(json.readyDeadline),
    startsAt: parseIsoDate(json.startsAt),
  }
}

function parseSettlement(json: JsonMap): RatingSettlement {
  return {
    userId: trimmedText(json.userId) ?? '',
    delta: numberForm(json.delta),
    goRankBefore: trimmedText(json.goRankBefore) ?? '',
    goRankAfter: trimmedText(json.goRankAfter) ?? '',
    rankPointsBefore: optionalNumber(json.rankPointsBefore, 'rankPointsBefore'),
    rankPointsAfter: optionalNumber(json.rankPointsAfter, 'rankPointsAfter'),
    rankChange: trimmedText(json.rankChange),
  }
}

function parseEstimate(json: unknown): GamePositionEstimate {
  const {
    allowed,
    policy: name,
    revision,
    reasonCode,
  } = isJsonMap(json) ? json : { reasonCode: 'ROOM_POLICY_DISABLED' }
  const policy = named(name, estimatePolicies, 'disabled')
  return {
    allowed: allowed === true && policy !== 'disabled',
    policy,
    revision: trimmedText(revision) ?? 'position-estimate-policy-v1',
    reasonCode: trimmedText(reasonCode),
  }
}

/** Finished or called off. */
export const isOver = ({ status }: GameSession) => status === 'finished' || status === 'aborted'

/** Nobody may play for now, though the game is not over. */
export const isPaused = ({ status }: GameSession) => status === 'suspended' || status === 'scoring'

/** The players are still getting ready. */
export const isStarting = (session: GameSession) =>
  !isOver(session) && ['waitingForPlayers', 'preparing', 'countdown'].includes(session.start.phase)

export function seatOf(session: GameSession | undefined, userId: string): GameSeat | undefined {
  return userId === '' ? undefined : session?.seats.find((seat) => seat.userId === userId)
}

export function opponentSeat(session: GameSession | undefined, userId: string): GameSeat | undefined {
  return session?.seats.find((seat) => seat.userId !== userId)
}
