import { provider } from '#core/container.ts'
import { jsonMapOrEmpty, optionalInt, optionalList, textForm, trimmedText } from '#core/json.ts'
import { type ApiClient, apiClientProvider } from '#core/net/api-client.ts'
import { gql } from '#core/net/document.ts'
import { runGraphQlRequest } from '#core/net/request.ts'
import { type SessionController, sessionControllerProvider } from '../session.ts'
import type { AccountChange, AccountChangePreview } from './account-change-form.ts'
import { AccountRefusal, toRefusal } from './account-refusal.ts'
import { parseBlockers } from './blocker.ts'
import type { IdentityProof } from './identity-proof.ts'

/** Whether the account can be deleted, and what that would mean. */
export interface AccountDeletionPreview extends AccountChangePreview {
  /** The proofs of identity that are taken: PASSWORD, GOOGLE, APPLE. */
  readonly reauth: readonly string[]
  /** The store of a subscription that would go on; "APPLE" or Google's. */
  readonly storeSubscription?: string | undefined
  readonly retentionDays: number
  /** Clubs that the player has founded: they close with the account. */
  readonly ownedGroups: number
}

/** The backend would not delete the account. */
export class AccountDeletionException extends AccountRefusal {
  override name = 'AccountDeletionException'
}

const accountDeletionPreview = gql`query accountDeletionPreview {
  accountDeletionPreview { allowed reauth storeSubscription ownedGroups retentionDays blockers { code count } }
}`

const requestAccountDeletion = gql`mutation requestAccountDeletion($input: RequestAccountDeletionInput!) {
  requestAccountDeletion(input: $input) { ok }
}`

export class AccountDeletionService {
  constructor(
    private readonly api: ApiClient,
    private readonly session: Pick<SessionController, 'viewer' | 'signOutLocally'>,
  ) {}

  /** All that the player's decision needs. */
  deletionOf(playerId: string): AccountChange<AccountDeletionPreview> {
    return {
      preview: () => this.accountDeletionPreview(),
      request: (proof) => this.requestAccountDeletion(proof),
      conclude: () => this.signOutAfterDeletion(playerId),
    }
  }

  accountDeletionPreview(): Promise<AccountDeletionPreview> {
    return runGraphQlRequest(this.api, accountDeletionPreview, {
      parse: parsePreview,
    })
  }

  requestAccountDeletion(proof: IdentityProof): Promise<void> {
    return runGraphQlRequest(this.api, requestAccountDeletion, {
      variables: { input: proof },
      parse: () => {},
    }).catch((error) => {
      throw toRefusal(error, AccountDeletionException)
    })
  }

  /** Forgets the deleted account on this device, unless somebody else has signed in since. */
  async signOutAfterDeletion(playerId: string): Promise<void> {
    const { viewer } = this.session
    if (viewer && viewer.id !== playerId) return
    try {
      await this.api.tokens.clearTokens()
    } finally {
      await this.session.signOutLocally(false)
    }
  }
}

function parsePreview(value: unknown): AccountDeletionPreview {
  const { allowed, blockers, reauth, storeSubscription, retentionDays, ownedGroups } = jsonMapOrEmpty(value)
  return {
    allowed: allowed === true,
    blockers: parseBlockers(blockers),
    reauth: (optionalList(reauth, 'reauth') ?? []).map(textForm),
    storeSubscription: trimmedText(storeSubscription),
    retentionDays: optionalInt(retentionDays, 'retentionDays') ?? 7,
    ownedGroups: optionalInt(ownedGroups, 'ownedGroups') ?? 0,
  }
}

export const accountDeletionServiceProvider = provider(
  (get) => new AccountDeletionService(get(apiClientProvider), get(sessionControllerProvider)),
)
