import { provider } from '#core/container.ts'
import {
  intForm,
  isJsonMap,
  type JsonMap,
  jsonMapsIn,
  optionalFlag,
  optionalTextForm,
  readMap,
  textForm,
  trimmedText,
} from '#core/json.ts'
import { type ApiClient, apiClientProvider } from '#core/net/api-client.ts'
import { loudGql } from '#core/net/document.ts'
import { runGraphQlRequest } from '#core/net/request.ts'
import type { GroupDetail, GroupMember, GroupNewsPost, GroupSummary } from './groups.ts'

const groups = loudGql`query groups { groups }`
const group = loudGql`query group($id: ID!) { group(id: $id) }`
const groupMembers = loudGql`query groupMembers($groupId: ID!) { groupMembers(groupId: $groupId) }`
const groupNews = loudGql`query groupNews($groupId: ID!) { groupNews(groupId: $groupId) }`
const createGroup = loudGql`mutation createGroup($input: JSON!) { createGroup(input: $input) }`.changes('groups')
const publishGroupNews = loudGql`
  mutation publishGroupNews($groupId: ID!, $input: JSON!) {
    publishGroupNews(groupId: $groupId, input: $input)
  }`.changes('group-news')

/** A list that may come by itself or under a name. */
const listIn = (value: unknown, name: string) => jsonMapsIn(isJsonMap(value) ? value[name] : value)

const parseSummary = (json: JsonMap): GroupSummary => ({
  id: textForm(json.id ?? ''),
  name: textForm(json.name ?? ''),
  description: textForm(json.description ?? ''),
  memberCount: intForm(json.memberCount),
  isPublic: optionalFlag(json.isPublic, 'isPublic') ?? true,
  coverUrl: trimmedText(json.coverUrl),
})

const parseDetail = ({ myRole, ...json }: JsonMap): GroupDetail => ({
  ...parseSummary(json),
  myRole: optionalTextForm(myRole),
})

const parseMember = (json: JsonMap): GroupMember => ({
  userId: textForm(json.userId ?? ''),
  displayName: textForm(json.displayName ?? ''),
  role: textForm(json.role ?? 'member'),
  avatarUrl: trimmedText(json.avatarUrl),
  joinedAt: optionalTextForm(json.joinedAt),
})

const parsePost = (json: JsonMap): GroupNewsPost => ({
  id: textForm(json.id ?? ''),
  authorId: textForm(json.authorId ?? ''),
  authorName: textForm(json.authorName ?? ''),
  content: textForm(json.content ?? ''),
  likes: intForm(json.likes),
  commentCount: intForm(json.commentCount),
  authorAvatar: trimmedText(json.authorAvatar),
  createdAt: optionalTextForm(json.createdAt),
})

/** Clubs of players, and what they tell each other. */
export class GroupsService {
  constructor(private readonly api: ApiClient) {}

  groups(): Promise<readonly GroupSummary[]> {
    return runGraphQlRequest(this.api, groups, { parse: (value) => listIn(value, 'groups').map(parseSummary) })
  }

  /** Rejects when there is none that the player may see. */
  group(id: string): Promise<GroupDetail> {
    return runGraphQlRequest(this.api, group, {
      variables: { id },
      parse: (value) => parseDetail(readMap(value, 'group')),
    })
  }

  members(groupId: string): Promise<readonly GroupMember[]> {
    return runGraphQlRequest(this.api, groupMembers, {
      variables: { groupId },
      parse: (value) => listIn(value, 'members').map(parseMember),
    })
  }

  news(groupId: string): Promise<readonly GroupNewsPost[]> {
    return runGraphQlRequest(this.api, groupNews, {
      variables: { groupId },
      parse: (value) => listIn(value, 'posts').map(parsePost),
    })
  }

  async createGroup(input: { name: string; description: string; isPublic: boolean }): Promise<void> {
    await runGraphQlRequest(this.api, createGroup, { variables: { input }, parse: Boolean })
  }

  async publishNews(groupId: string, content: string): Promise<void> {
    await runGraphQlRequest(this.api, publishGroupNews, { variables: { groupId, input: { content } }, parse: Boolean })
  }
}

export const groupsServiceProvider = provider((get) => new GroupsService(get(apiClientProvider)))
