import { provider } from '#core/container.ts'
import { intForm, isJsonMap, jsonMapOrEmpty, jsonMapsIn, trimmedText } from '#core/json.ts'
import { type ApiClient, apiClientProvider } from '#core/net/api-client.ts'
import { loudGql, type Operation } from '#core/net/document.ts'
import type { ListPart } from '#core/net/list-part.ts'
import { runGraphQlRequest } from '#core/net/request.ts'
import { parseUserSummary, type UserSummary, userSummaryFields } from './user-summary.ts'

export type FollowDirection = 'FOLLOWING' | 'FOLLOWERS'

const publicPlayerProfile = loudGql`
  query publicPlayerProfile($userId: ID!) { publicPlayerProfile(userId: $userId) { ${userSummaryFields} } }`

const socialConnections = loudGql`
  query socialConnections($direction: FollowDirection!, $first: Int!, $after: String) {
    socialConnections(direction: $direction, first: $first, after: $after) {
      totalCount nextCursor nodes { state followedAt user { ${userSummaryFields} } }
    }
  }`

const target = `{ target { ${userSummaryFields} } }`
const followUser = loudGql`mutation followUser($userId: ID!) { followUser(userId: $userId) ${target} }`.changes(
  'people',
  'opponent',
)
const unfollowUser = loudGql`
  mutation unfollowUser($userId: ID!) { unfollowUser(userId: $userId) ${target} }`.changes('people', 'opponent')
const followRoomOpponent = loudGql`
  mutation followRoomOpponent($roomId: ID!) { followRoomOpponent(roomId: $roomId) ${target} }`.changes(
  'people',
  'opponent',
)
const followGameRecordOpponent = loudGql`
  mutation followGameRecordOpponent($recordId: ID!) {
    followGameRecordOpponent(recordId: $recordId) ${target}
  }`.changes('people', 'opponent')

/** Other players, and whom the player follows. */
export class UserApi {
  constructor(private readonly api: ApiClient) {}

  publicPlayerProfile(userId: string): Promise<UserSummary> {
    return runGraphQlRequest(this.api, publicPlayerProfile, { variables: { userId }, parse: parseUserSummary })
  }

  socialConnections(direction: FollowDirection, after?: string): Promise<ListPart<UserSummary>> {
    return runGraphQlRequest(this.api, socialConnections, {
      variables: { direction, first: 50, after: after ?? null },
      parse(value) {
        const { nodes, totalCount, nextCursor } = jsonMapOrEmpty(value)
        const items = jsonMapsIn(nodes).map(({ user }) => parseUserSummary(user))
        return { items, total: intForm(totalCount, items.length), next: trimmedText(nextCursor) }
      },
    })
  }

  followUser = (userId: string) => this.change(followUser, { userId })
  unfollowUser = (userId: string) => this.change(unfollowUser, { userId })
  /** Whom the player has met at this board. */
  followRoomOpponent = (roomId: string) => this.change(followRoomOpponent, { roomId })
  /** Whom one of the player's games was against. */
  followGameRecordOpponent = (recordId: string) => this.change(followGameRecordOpponent, { recordId })

  private change(operation: Operation, variables: Readonly<Record<string, string>>): Promise<UserSummary> {
    return runGraphQlRequest(this.api, operation, {
      variables,
      parse: (value) => parseUserSummary(isJsonMap(value) ? value.target : undefined),
    })
  }
}

export const userApiProvider = provider((get) => new UserApi(get(apiClientProvider)))
