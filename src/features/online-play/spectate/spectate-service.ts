import { provider } from '#core/container.ts'
import { FormatError, intForm, isJsonMap, type JsonMap } from '#core/json.ts'
import { type ApiClient, apiClientProvider } from '#core/net/api-client.ts'
import { gql } from '#core/net/document.ts'
import { type GraphqlWsClient, graphqlWsClientProvider, type SubscriptionListener } from '#core/net/realtime.ts'
import { runGraphQlRequest } from '#core/net/request.ts'
import {
  type GameSession,
  moveFields,
  parseGameSession,
  seatFields,
  sessionFields,
} from '#features/online-room/session/game-session.ts'
import { parseRoomEvent, type RoomEvent, stateFields } from '#features/online-room/session/room-event.ts'

const spectateGame = gql`query spectateGame($roomId: ID!, $token: String!) {
  spectateGame(roomId: $roomId, token: $token) {
    delayMs session { ${sessionFields} } moves { ${moveFields} stateVersion }
  }
}`

const spectateChannel = gql`
  subscription SpectateChannel($roomId: ID!, $token: String!, $afterSequence: Long) {
    spectateChannel(roomId: $roomId, token: $token, afterSequence: $afterSequence) {
      sequence roomId type gameVersion presenceVersion occurredAt serverTime
      state { ${stateFields} }
      move { ${moveFields} }
      snapshot {
        roomId sessionId boardSize rules komi presentationKind ratingEligible startedAt finishedAt
        blackGoRank whiteGoRank matchRankDelta spectatorDelayMs
        seats { ${seatFields} } moves { ${moveFields} } initialStones { color vertex }
      }
    }
  }`

export interface SpectateLoad {
  readonly delayMs: number
  readonly session: GameSession
}

/** What lets somebody watch a game. */
export interface SpectateTicket {
  readonly roomId: string
  readonly token: string
}

/** A game of others, as the server lets it be seen. */
export class SpectateService {
  constructor(
    private readonly api: ApiClient,
    readonly socket: GraphqlWsClient,
  ) {}

  load(ticket: SpectateTicket): Promise<SpectateLoad> {
    return runGraphQlRequest(this.api, spectateGame, {
      variables: { ...ticket },
      parse(value) {
        if (!isJsonMap(value)) throw new FormatError('Invalid spectateGame response')
        if (!isJsonMap(value.session)) throw new FormatError('Invalid spectateGame session')
        return { delayMs: intForm(value.delayMs), session: parseGameSession({ ...value.session, moves: value.moves }) }
      },
    })
  }

  follow(ticket: SpectateTicket, afterSequence: () => number, listener: SubscriptionListener<RoomEvent>): () => void {
    const variables = () => ({ ...ticket, afterSequence: afterSequence() })
    const parse = ({ spectateChannel: event }: JsonMap) => {
      if (!isJsonMap(event)) throw new FormatError('Missing spectateChannel in data payload')
      return parseRoomEvent({ roomChannel: event })
    }
    return this.socket.subscribe({ ...spectateChannel, variables, parse }, listener)
  }
}

export const spectateServiceProvider = provider(
  (get) => new SpectateService(get(apiClientProvider), get(graphqlWsClientProvider)),
)
