import { provider } from '#core/container.ts'
import { intForm, isJsonMap, jsonMapOrEmpty, readList, readMap, textForm, trimmedText } from '#core/json.ts'
import { type ApiClient, apiClientProvider } from '#core/net/api-client.ts'
import { loudGql } from '#core/net/document.ts'
import type { ListPart } from '#core/net/list-part.ts'
import { runGraphQlRequest } from '#core/net/request.ts'
import type { AssessmentCatalog, AssessmentChallenge, AssessmentOpponent } from './assessment.ts'

const opponentFields = `id rank displayName avatarUrl outcomeState availabilityState attemptCount
  retryState { promotionAvailable lockedByOpponentId retryAvailable } result currentGame { roomId status boardSize }`

const aiRankAssessmentCatalog = loudGql`query aiRankAssessmentCatalog {
  aiRankAssessmentCatalog {
    mappingVersion completedCount evidenceCount evidenceOpponentCount blockingOpponentId promotionRetryAvailable
    promotionRetryOpponentId
    opponents { ${opponentFields} }
    result { minRank maxRank lowerOpen upperOpen confidence sampleSufficient disclaimer }
  }
}`

const aiRankAssessmentChallenges = loudGql`query aiRankAssessmentChallenges($first: Int!, $after: ID) {
  aiRankAssessmentChallenges(first: $first, after: $after) {
    nodes {
      id opponent { id rank displayName avatarUrl } mappingVersion opportunitySource roomId status result finishReason
      counted
    }
    nextCursor
  }
}`

const startAiRankAssessmentChallenge = loudGql`
  mutation startAiRankAssessmentChallenge($input: StartAiRankAssessmentChallengeInput!) {
    startAiRankAssessmentChallenge(input: $input) {
      opponent { ${opponentFields} } game { roomId boardSize status } idempotentReplay
    }
  }`.changes('assessment', 'active-game')

/** A game of the test, where it is played. */
export interface AssessmentGame {
  readonly roomId: string
  readonly boardSize: number
}

const textOr = (value: unknown, otherwise: string) => (value == null ? otherwise : textForm(value))

function parseGame(value: unknown): AssessmentGame {
  const { roomId, boardSize } = jsonMapOrEmpty(value)
  return { roomId: textOr(roomId, ''), boardSize: intForm(boardSize, 19) }
}

export function parseOpponent(value: unknown): AssessmentOpponent {
  const json = readMap(value, 'opponent')
  const retryState = jsonMapOrEmpty(json.retryState)
  const currentGame = parseGame(json.currentGame)
  return {
    id: textOr(json.id, ''),
    rank: textOr(json.rank, ''),
    displayName: textOr(json.displayName, ''),
    outcomeState: textOr(json.outcomeState, 'UNTRIED'),
    availabilityState: textOr(json.availabilityState, 'LOCKED'),
    retryState: {
      promotionAvailable: retryState.promotionAvailable === true,
      retryAvailable: retryState.retryAvailable === true,
    },
    currentGame: currentGame.roomId ? currentGame : undefined,
  }
}

function parseCatalog(value: unknown): AssessmentCatalog {
  const json = readMap(value, 'catalog')
  const result = isJsonMap(json.result) ? json.result : undefined
  return {
    opponents: Array.isArray(json.opponents) ? json.opponents.map(parseOpponent) : [],
    completedCount: intForm(json.completedCount),
    evidenceOpponentCount: intForm(json.evidenceOpponentCount),
    result: result && {
      minRank: trimmedText(result.minRank),
      maxRank: trimmedText(result.maxRank),
      confidence: textOr(result.confidence, 'LOW'),
      sampleSufficient: result.sampleSufficient === true,
    },
  }
}

function parseChallenge(value: unknown): AssessmentChallenge {
  const json = readMap(value, 'challenge')
  const opponent = jsonMapOrEmpty(json.opponent)
  return {
    id: textOr(json.id, ''),
    opponentDisplayName: textOr(opponent.displayName, ''),
    opponentRank: textOr(opponent.rank, ''),
    status: textOr(json.status, 'FINISHED'),
    result: trimmedText(json.result),
    counted: json.counted === true,
  }
}

/** Games against opponents of known strength, which tell about one's own. */
export class RankAssessmentService {
  constructor(private readonly api: ApiClient) {}

  catalog(): Promise<AssessmentCatalog> {
    return runGraphQlRequest(this.api, aiRankAssessmentCatalog, { parse: parseCatalog })
  }

  challenges(after?: string): Promise<ListPart<AssessmentChallenge>> {
    return runGraphQlRequest(this.api, aiRankAssessmentChallenges, {
      variables: { first: 20, after: after ?? null },
      parse: (value) => {
        const { nodes, nextCursor } = jsonMapOrEmpty(value)
        return { items: readList(nodes ?? [], 'nodes').map(parseChallenge), next: trimmedText(nextCursor) }
      },
    })
  }

  start(opponentId: string, idempotencyKey: string): Promise<AssessmentGame> {
    return runGraphQlRequest(this.api, startAiRankAssessmentChallenge, {
      variables: { input: { opponentId, idempotencyKey } },
      parse: (value) => {
        const { opponent, game } = readMap(value, 'start')
        parseOpponent(opponent)
        return parseGame(readMap(game, 'game'))
      },
    })
  }
}

export const rankAssessmentServiceProvider = provider((get) => new RankAssessmentService(get(apiClientProvider)))
