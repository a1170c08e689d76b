import { provider } from '#core/container.ts'
import { jsonMapOrEmpty, optionalInt, readText, trimmedText } from '#core/json.ts'
import { type ApiClient, apiClientProvider } from '#core/net/api-client.ts'
import { gql } from '#core/net/document.ts'
import { parseRegionEndpoints, type RegionEndpoints } from '#core/net/endpoints.ts'
import { runGraphQlRequest } from '#core/net/request.ts'
import type { AccountChange, AccountChangePreview } from '../deletion/account-change-form.ts'
import { AccountRefusal, toRefusal } from '../deletion/account-refusal.ts'
import { parseBlockers } from '../deletion/blocker.ts'
import type { IdentityProof } from '../deletion/identity-proof.ts'
import { type PendingRegionTransfer, pendingRegionTransferProvider } from './pending-transfer.ts'

/** Whether the account may move, and what that would mean. */
export interface RegionTransferPrecheck extends AccountChangePreview {
  readonly cooldownHours: number
  readonly sourceRetentionHours: number
  readonly followsCleared: number
  readonly blocksCleared: number
  readonly groupMembershipsCleared: number
}

export type RegionTransferPhase = 'queued' | 'moving' | 'finishing' | 'done' | 'failed'

export interface RegionTransferStatus {
  readonly phase: RegionTransferPhase
  readonly errorCode?: string | undefined
  readonly targetRegion?: RegionEndpoints | undefined
  /** Signs the player in where the account has arrived; good once. */
  readonly handoffCode?: string | undefined
  readonly estimatedSecondsRemaining?: number | undefined
}

/** The backend would not move the account. */
export class RegionTransferException extends AccountRefusal {
  override name = 'RegionTransferException'
}

const documents = {
  regionTransferPrecheck: gql`query regionTransferPrecheck($targetRegion: ID!) {
    regionTransferPrecheck(targetRegion: $targetRegion) {
      allowed
      cooldownHours
      sourceRetentionHours
      followsCleared
      blocksCleared
      groupMembershipsCleared
      blockers { code count availableAt }
    }
  }`,
  requestRegionTransfer: gql`mutation requestRegionTransfer($input: RequestRegionTransferInput!) {
    requestRegionTransfer(input: $input) { transferId statusToken }
  }`,
  regionTransferStatus: gql`query regionTransferStatus($statusToken: String!) {
    regionTransferStatus(statusToken: $statusToken) {
      phase
      errorCode
      handoffCode
      estimatedSecondsRemaining
      targetRegion { id apiOrigin wsUrl probeUrl }
    }
  }`,
}

/** What the app says to the backend about moving the account to another region. */
export class RegionTransferService {
  constructor(
    private readonly api: ApiClient,
    private readonly pending: PendingRegionTransfer,
  ) {}

  /** All that the player's decision needs. */
  transferTo(target: RegionEndpoints): AccountChange<RegionTransferPrecheck> {
    return {
      preview: () => this.regionTransferPrecheck(target.id),
      request: (proof) => this.requestRegionTransfer(target, proof),
    }
  }

  regionTransferPrecheck(targetRegion: string): Promise<RegionTransferPrecheck> {
    return runGraphQlRequest(this.api, documents.regionTransferPrecheck, {
      variables: { targetRegion },
      parse: parsePrecheck,
    })
  }

  /** From here on the account is locked, and the app follows its move. */
  async requestRegionTransfer(target: RegionEndpoints, proof: IdentityProof): Promise<void> {
    const { statusToken, transferId } = await runGraphQlRequest(this.api, documents.requestRegionTransfer, {
      variables: { input: { targetRegion: target.id, ...proof } },
      parse: parseAcceptance,
    }).catch((error) => {
      throw toRefusal(error, RegionTransferException)
    })
    await this.pending.savePendingTransfer(statusToken, target, transferId)
  }

  /** Asks without signing in: the account is locked, the status token alone names the move. */
  regionTransferStatus(statusToken: string): Promise<RegionTransferStatus> {
    return runGraphQlRequest(this.api, documents.regionTransferStatus, {
      variables: { statusToken },
      parse: parseStatus,
      auth: false,
    })
  }
}

function parsePrecheck(value: unknown): RegionTransferPrecheck {
  const json = jsonMapOrEmpty(value)
  const count = (member: string, otherwise: number) => optionalInt(json[member], member) ?? otherwise
  return {
    allowed: json.allowed === true,
    blockers: parseBlockers(json.blockers),
    cooldownHours: count('cooldownHours', 24),
    sourceRetentionHours: count('sourceRetentionHours', 24),
    followsCleared: count('followsCleared', 0),
    blocksCleared: count('blocksCleared', 0),
    groupMembershipsCleared: count('groupMembershipsCleared', 0),
  }
}

function parseAcceptance(value: unknown) {
  const { transferId, statusToken } = jsonMapOrEmpty(value)
  return { transferId: readText(transferId, 'transferId'), statusToken: readText(statusToken, 'statusToken') }
}

const phases: ReadonlyMap<unknown, RegionTransferPhase> = new Map([
  ['QUEUED', 'queued'],
  ['MOVING', 'moving'],
  ['FINISHING', 'finishing'],
  ['DONE', 'done'],
])

function parseStatus(value: unknown): RegionTransferStatus {
  const { phase, errorCode, targetRegion, handoffCode, estimatedSecondsRemaining } = jsonMapOrEmpty(value)
  return {
    phase: phases.get(phase) ?? 'failed',
    errorCode: trimmedText(errorCode),
    targetRegion: parseRegionEndpoints(targetRegion),
    handoffCode: trimmedText(handoffCode),
    estimatedSecondsRemaining: optionalInt(estimatedSecondsRemaining, 'estimatedSecondsRemaining'),
  }
}

export const regionTransferServiceProvider = provider(
  (get) => new RegionTransferService(get(apiClientProvider), get(pendingRegionTransferProvider)),
)
