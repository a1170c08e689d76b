import { provider } from '#core/container.ts'
import { isJsonMap, jsonMapOrEmpty, optionalTextForm, parseIsoDate, readList, readMap, textForm } from '#core/json.ts'
import { type ApiClient, apiClientProvider } from '#core/net/api-client.ts'
import { gql } from '#core/net/document.ts'
import { runGraphQlRequest } from '#core/net/request.ts'

const inviteStatuses = { ACTIVATED: 'activated', EXPIRED: 'expired', REVOKED: 'revoked' } as const
export type InviteStatus = 'bound' | (typeof inviteStatuses)[keyof typeof inviteStatuses]

/** "-" in the place of a name: the server gave none. */
export interface InviteUser {
  readonly displayName: string
  readonly avatarUrl?: string | undefined
}

/** A friend who has used the player's code. */
export interface InviteEntry {
  readonly invitee: InviteUser
  readonly status: InviteStatus
  readonly boundAt: Date
}

export interface InviteInfo {
  /** The player's own. */
  readonly code: string
  readonly link: string
  readonly canInvite: boolean
  readonly invitedBy?: InviteUser | undefined
  /** Until then the player may say who invited them. */
  readonly claimDeadline?: Date | undefined
  readonly invites: readonly InviteEntry[]
}

const fields = `{
  code link canInvite invitedBy { displayName avatarUrl } claimDeadline
  invites(first: $first, after: $after) {
    items { invitee { displayName avatarUrl } status boundAt activatedAt } totalCount hasNextPage endCursor
  }
}`
const myInvite = gql`
  query myInvite($first: Int, $after: String) { myInvite(first: $first, after: $after) ${fields} }`
const claimInvite = gql`
  mutation claimInvite($code: String!, $first: Int, $after: String) { claimInvite(code: $code) ${fields} }`.changes(
  'invites',
)

function parseInviteUser(value: unknown): InviteUser {
  const { displayName, avatarUrl } = jsonMapOrEmpty(value)
  return { displayName: optionalTextForm(displayName) ?? '-', avatarUrl: optionalTextForm(avatarUrl) }
}

function parseInviteEntry(value: unknown): InviteEntry {
  const { invitee, status, boundAt } = readMap(value, 'invite')
  return {
    invitee: parseInviteUser(invitee),
    status: inviteStatuses[status as keyof typeof inviteStatuses] ?? 'bound',
    boundAt: parseIsoDate(boundAt) ?? new Date(),
  }
}

export function parseInviteInfo(value: unknown): InviteInfo {
  const json = readMap(value, 'invite')
  const invites = json.invites == null ? [] : readList(readMap(json.invites, 'invites').items ?? [], 'items')
  return {
    code: textForm(json.code ?? ''),
    link: textForm(json.link ?? ''),
    canInvite: json.canInvite === true,
    invitedBy: isJsonMap(json.invitedBy) ? parseInviteUser(json.invitedBy) : undefined,
    claimDeadline: parseIsoDate(json.claimDeadline),
    invites: invites.map(parseInviteEntry),
  }
}

/** Whether the player may still say who invited them. */
export const isInviteClaimOpen = ({ invitedBy, claimDeadline }: InviteInfo): boolean =>
  !invitedBy && claimDeadline !== undefined && claimDeadline.getTime() > Date.now()

export class InviteService {
  constructor(private readonly api: ApiClient) {}

  /** Null where nobody is invited any more. */
  myInvite(first = 20): Promise<InviteInfo | null> {
    return runGraphQlRequest(this.api, myInvite, {
      variables: { first },
      parse: (value) => (value == null ? null : parseInviteInfo(value)),
    })
  }

  claimInvite(code: string): Promise<InviteInfo> {
    return runGraphQlRequest(this.api, claimInvite, { variables: { code, first: 20 }, parse: parseInviteInfo })
  }
}

export const inviteServiceProvider = provider((get) => new InviteService(get(apiClientProvider)))
