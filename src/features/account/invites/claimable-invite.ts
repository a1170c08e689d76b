import type { Get } from '#core/container.ts'
import { isJsonMap, jsonMapOrEmpty, optionalTextForm, parseIsoDate } from '#core/json.ts'
import { apiClientProvider } from '#core/net/api-client.ts'
import { gql } from '#core/net/document.ts'
import { runGraphQlRequest } from '#core/net/request.ts'
import { sessionControllerProvider } from '#features/account/session.ts'
import { pendingInviteProvider } from './pending-invite.ts'

/** What decides whether a player may still say who invited them. */
export interface InviteStanding {
  /** The player's own. */
  readonly code: string
  readonly isInvited: boolean
  readonly claimDeadline: Date | undefined
}

const myInvite = gql`
  query myInvite($first: Int, $after: String) {
    myInvite(first: $first, after: $after) { code invitedBy { displayName } claimDeadline }
  }`

function parseInviteStanding(value: unknown): InviteStanding | undefined {
  if (value == null) return undefined
  const { code, invitedBy, claimDeadline } = jsonMapOrEmpty(value)
  return {
    code: optionalTextForm(code) ?? '',
    isInvited: isJsonMap(invitedBy),
    claimDeadline: parseIsoDate(claimDeadline),
  }
}

function isInviteClaimOpen({ isInvited, claimDeadline }: InviteStanding): boolean {
  return !isInvited && claimDeadline !== undefined && claimDeadline.getTime() > Date.now()
}

/** The code that waits on this device, if the player can use it; one that never will be of use is forgotten. */
export async function claimableInvite(get: Get): Promise<string | undefined> {
  const pending = get(pendingInviteProvider)
  try {
    const code = await pending.readPendingInviteCode()
    if (!code || !get(sessionControllerProvider).viewer) return undefined
    const standing = await runGraphQlRequest(get(apiClientProvider), myInvite, {
      variables: { first: 1 },
      parse: parseInviteStanding,
    })
    if (standing && isInviteClaimOpen(standing) && standing.code !== code) return code
    await pending.clearPendingInviteCode()
  } catch (error) {
    console.warn(`Pending invite check failed: ${error}`)
  }
  return undefined
}
