import { provider } from '#core/container.ts'
import { type GameRule, gameRulesWireName, parseGameRules } from '#core/go/rules.ts'
import {
  FormatError,
  intForm,
  isJsonMap,
  type JsonMap,
  jsonMapOrEmpty,
  parseIsoDate,
  readMap,
  trimmedText,
} from '#core/json.ts'
import { type BothWays, bothWaysProvider } from '#core/net/both-ways.ts'
import { gql, loudGql, type Operation } from '#core/net/document.ts'
import { type GraphqlWsClient, graphqlWsClientProvider, type SubscriptionListener } from '#core/net/realtime.ts'
import {
  fetchGameExperienceCapabilities,
  type GameExperienceCapabilities,
} from '#features/online-room/game-experience.ts'
import {
  type GameSession,
  isOver,
  lobbySessionFields,
  matchSessionFields,
  parseGameSession,
} from '#features/online-room/session/game-session.ts'
import {
  type CrossRegionGameRegistry,
  crossRegionGameFields,
  crossRegionGamesProvider,
  parseCrossRegionGame,
} from '#features/online-room/transport.ts'

export type MatchTicketStatus = 'queued' | 'matched' | 'cancelled' | 'expired'

/** A player's search for a ranked opponent. */
export interface MatchTicket {
  readonly ticketId: string
  readonly status: MatchTicketStatus
  readonly boardSize: number
  readonly rules: GameRule
  readonly goRank: string
  /** By how many ranks the opponent may differ. */
  readonly searchRadius: number
  readonly queuedAt: string
  readonly expiresAt: Date | undefined
  readonly roomId: string | undefined
}

/** The search has lasted as long as it may; what came of it is for the server to say. */
export const hasRunOut = ({ expiresAt }: MatchTicket) => !expiresAt || expiresAt.getTime() <= Date.now()

/** What became of a search, before the ticket itself tells. */
export interface MatchEvent {
  readonly ticketId: string
  readonly outcome: MatchTicketStatus
  readonly roomId: string | undefined
}

const ticketFields = `ticketId status kind boardSize rules goRank rankIndex searchRadius queuedAt expiresAt roomId
  ${crossRegionGameFields}`

const myMatchTicket = gql`query myMatchTicket { myMatchTicket { ${ticketFields} } }`

const enqueueMatch = loudGql`
  mutation enqueueMatch($input: EnqueueMatchInput!) { enqueueMatch(input: $input) { ${ticketFields} } }`

const cancelMatch = loudGql`mutation cancelMatch($ticketId: ID!) { cancelMatch(ticketId: $ticketId) { ok message } }`

const matchEvents = gql`
  subscription MatchEvents {
    matchEvents {
      type ticketId status roomId
      ${crossRegionGameFields}
      session { ${matchSessionFields} }
    }
  }`

const activeGameSession = gql`query activeGameSession { activeGameSession { ${lobbySessionFields} } }`

const activeCrossRegionGame = gql`query activeCrossRegionGame {
  activeCrossRegionGame { hostRegion { id apiOrigin wsUrl probeUrl } roomId roomAccessToken expiresAt }
}`

const createRoomSession = loudGql`
  mutation createRoomSession($input: CreateRoomSessionInput!) {
    createRoomSession(input: $input) { ${lobbySessionFields} }
  }`

const startQuickGame = loudGql`
  mutation startQuickGame($input: StartQuickGameInput!) { startQuickGame(input: $input) { ${lobbySessionFields} } }`

const ticketStatuses: Readonly<Record<string, MatchTicketStatus>> = {
  MATCHED: 'matched',
  CANCELLED: 'cancelled',
  EXPIRED: 'expired',
}
const ticketStatus = (value: unknown) => ticketStatuses[trimmedText(value)?.toUpperCase() ?? ''] ?? 'queued'

const eventOutcomes: Readonly<Record<string, MatchTicketStatus>> = {
  'match.ready': 'matched',
  'match.expired': 'expired',
  'match.cancelled': 'cancelled',
}

export function parseMatchTicket(json: JsonMap): MatchTicket {
  return {
    ticketId: trimmedText(json.ticketId) ?? '',
    status: ticketStatus(json.status),
    boardSize: intForm(json.boardSize, 19),
    rules: parseGameRules(json.rules),
    goRank: trimmedText(json.goRank) ?? '18k',
    searchRadius: intForm(json.searchRadius),
    queuedAt: trimmedText(json.queuedAt) ?? '',
    expiresAt: parseIsoDate(trimmedText(json.expiresAt)),
    roomId: trimmedText(json.roomId),
  }
}

export function parseMatchEvent(data: JsonMap): MatchEvent {
  const json = readMap(data.matchEvents, 'matchEvents')
  return {
    ticketId: trimmedText(json.ticketId) ?? '',
    outcome: eventOutcomes[trimmedText(json.type) ?? ''] ?? ticketStatus(json.status),
    roomId: trimmedText(json.roomId) ?? trimmedText(jsonMapOrEmpty(json.session).roomId),
  }
}

/** Finds the player an opponent, or a game that is not finished yet. */
export class MatchmakingService {
  constructor(
    private readonly ways: BothWays,
    private readonly socket: GraphqlWsClient,
    private readonly elsewhere: CrossRegionGameRegistry,
  ) {}

  /** The player's newest ticket, as long as it can still lead somewhere. */
  fetchMyMatchTicket(): Promise<MatchTicket | undefined> {
    return this.ask(myMatchTicket, {}, (value) => (isJsonMap(value) ? this.readTicket(value) : undefined))
  }

  enqueueRankedMatch(boardSize: number, rules: GameRule): Promise<MatchTicket> {
    const input = { kind: 'RANKED', boardSize, rules: gameRulesWireName(rules) }
    return this.ask(enqueueMatch, { input }, (value) => {
      if (!isJsonMap(value)) throw new FormatError('Invalid enqueueMatch response')
      return this.readTicket(value)
    })
  }

  /** Answers whether the search has ended. */
  cancelMatch(ticketId: string): Promise<boolean> {
    return this.ask(cancelMatch, { ticketId }, (value) => jsonMapOrEmpty(value).ok === true)
  }

  /** No news arrive at the moment. */
  get isDeaf(): boolean {
    return this.socket.status !== 'open'
  }

  subscribeMatchEvents(listener: SubscriptionListener<MatchEvent>): () => void {
    const parse = (data: JsonMap) => {
      // Who opens the room next finds the way to it.
      this.elsewhere.register(parseCrossRegionGame(jsonMapOrEmpty(data.matchEvents).crossRegionGame))
      return parseMatchEvent(data)
    }
    return this.socket.subscribe({ ...matchEvents, parse }, listener)
  }

  /** The game that the player has not finished yet. */
  async activeGameSession(): Promise<GameSession | undefined> {
    const session = await this.ask(activeGameSession, {}, (value) =>
      isJsonMap(value) ? parseGameSession(value) : undefined,
    )
    return session && !isOver(session) ? session : undefined
  }

  /** The room of a game that another region hosts. */
  async activeCrossRegionRoom(): Promise<string | undefined> {
    const game = await this.ask(activeCrossRegionGame, {}, parseCrossRegionGame)
    this.elsewhere.register(game)
    return game?.roomId
  }

  /** Another region hosts this room. */
  isElsewhere(roomId: string): boolean {
    return this.elsewhere.has(roomId)
  }

  /** A room for a friend, who still has to come. */
  createFriendRoom(boardSize: number, rules: GameRule): Promise<GameSession> {
    const input = {
      mode: 'CASUAL',
      creatorColor: 'BLACK',
      boardSize,
      rules: gameRulesWireName(rules),
      positionEstimateRequested: true,
    }
    return this.ask(createRoomSession, { input }, parseGameSession)
  }

  /** A game that begins at once, against one of the server's players. */
  startQuickGame(boardSize: number, rules: GameRule): Promise<GameSession> {
    const input = { boardSize, playerColor: 'RANDOM', opponentRank: '18k', rules: gameRulesWireName(rules) }
    return this.ask(startQuickGame, { input }, parseGameSession)
  }

  capabilities(): Promise<GameExperienceCapabilities> {
    return fetchGameExperienceCapabilities(this.ways)
  }

  private readTicket(json: JsonMap): MatchTicket {
    this.elsewhere.register(parseCrossRegionGame(json.crossRegionGame))
    return parseMatchTicket(json)
  }

  private ask<T>(operation: Operation, variables: JsonMap, parse: (value: unknown) => T): Promise<T> {
    return this.ways.ask(operation, { variables, parse, brief: true })
  }
}

export const matchmakingServiceProvider = provider(
  (get) => new MatchmakingService(get(bothWaysProvider), get(graphqlWsClientProvider), get(crossRegionGamesProvider)),
)
