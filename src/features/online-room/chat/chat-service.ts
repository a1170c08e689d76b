import { provider } from '#core/container.ts'
import { FormatError, finiteNumber, intForm, jsonMapOrEmpty, jsonMapsIn, optionalTextForm } from '#core/json.ts'
import { type ApiClient, apiClientProvider } from '#core/net/api-client.ts'
import { gql } from '#core/net/document.ts'
import { type GraphqlWsClient, graphqlWsClientProvider } from '#core/net/realtime.ts'
import { runGraphQlRequest } from '#core/net/request.ts'

/** A message as the server keeps it. */
export interface ChatMessage {
  readonly sequence: number
  readonly senderSeat: string | undefined
  readonly presetCode: string | undefined
  readonly hiddenForMe: boolean
}

export interface GameChatCapability {
  readonly presetAllowed: boolean
  readonly mutedByMe: boolean
  readonly blocked: boolean
  readonly reasonCode?: string | undefined
}

export const closedChat: GameChatCapability = { presetAllowed: false, mutedByMe: false, blocked: true }

const capabilityFields = 'presetAllowed mutedByMe blocked reasonCode'
const gameChat = gql`query gameChat($roomId: ID!, $afterSequence: Long!) {
  gameChat(roomId: $roomId, afterSequence: $afterSequence) { sequence kind senderSeat presetCode hiddenForMe }
}`
const gameChatCapability = gql`
  query gameChatCapability($roomId: ID!) { gameChatCapability(roomId: $roomId) { ${capabilityFields} } }`
const setGameChatMuted = gql`mutation setGameChatMuted($roomId: ID!, $muted: Boolean!) {
  setGameChatMuted(roomId: $roomId, muted: $muted) { ${capabilityFields} }
}`.changes('opponent')
const sendGameChatMessage = gql`mutation sendGameChatMessage($input: SendGameChatMessageInput!) {
  sendGameChatMessage(input: $input) { messageId sequence presetCode }
}`
const gameChatSignals = gql`
  subscription GameChatSignals($roomId: ID!) { gameChatSignals(roomId: $roomId) { latestSequence } }`

function parseCapability(value: unknown): GameChatCapability {
  const { presetAllowed, mutedByMe, blocked, reasonCode } = jsonMapOrEmpty(value)
  return {
    presetAllowed: presetAllowed === true,
    mutedByMe: mutedByMe === true,
    blocked: blocked === true,
    reasonCode: optionalTextForm(reasonCode),
  }
}

/** What two players say to each other during a game. */
export class GameChatService {
  constructor(
    private readonly api: ApiClient,
    private readonly socket: GraphqlWsClient,
  ) {}

  messages(roomId: string, afterSequence: number): Promise<readonly ChatMessage[]> {
    return runGraphQlRequest(this.api, gameChat, {
      variables: { roomId, afterSequence },
      parse: (value) =>
        jsonMapsIn(value).flatMap(({ sequence, senderSeat, presetCode, hiddenForMe }) =>
          finiteNumber(sequence) === undefined
            ? []
            : {
                sequence: intForm(sequence),
                senderSeat: optionalTextForm(senderSeat),
                presetCode: optionalTextForm(presetCode),
                hiddenForMe: hiddenForMe === true,
              },
        ),
    })
  }

  capability(roomId: string): Promise<GameChatCapability> {
    return runGraphQlRequest(this.api, gameChatCapability, { variables: { roomId }, parse: parseCapability })
  }

  setMuted(roomId: string, muted: boolean): Promise<GameChatCapability> {
    return runGraphQlRequest(this.api, setGameChatMuted, { variables: { roomId, muted }, parse: parseCapability })
  }

  /** Answers the message's number. */
  send(roomId: string, presetCode: string, idempotencyKey: string): Promise<number> {
    return runGraphQlRequest(this.api, sendGameChatMessage, {
      variables: { input: { roomId, presetCode, idempotencyKey } },
      parse: (value) => intForm(jsonMapOrEmpty(value).sequence),
    })
  }

  /** Tells the number of the newest message whenever somebody has spoken. */
  signals(roomId: string, heard: (latestSequence: number) => void): () => void {
    const parse = ({ gameChatSignals: signal }: Readonly<Record<string, unknown>>) => {
      const latest = finiteNumber(jsonMapOrEmpty(signal).latestSequence)
      if (latest === undefined) throw new FormatError('Missing gameChatSignals.latestSequence')
      return Math.trunc(latest)
    }
    return this.socket.subscribe({ ...gameChatSignals, variables: { roomId }, parse }, { next: heard })
  }
}

export const gameChatServiceProvider = provider(
  (get) => new GameChatService(get(apiClientProvider), get(graphqlWsClientProvider)),
)
