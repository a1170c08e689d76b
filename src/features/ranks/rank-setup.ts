import { provider } from '#core/container.ts'
import { microsecondsNow } from '#core/ids.ts'
import { FormatError, isJsonMap, jsonMapOrEmpty, trimmedText } from '#core/json.ts'
import { type ApiClient, apiClientProvider } from '#core/net/api-client.ts'
import { loudGql } from '#core/net/document.ts'
import { runGraphQlRequest } from '#core/net/request.ts'
import { readVersion } from '#features/account/viewer.ts'

/** The rank that a player gave themselves, before rated games move it. */
export interface RankSetupState {
  readonly currentRank?: string | undefined
  readonly rankVersion: number
}

const fields = 'configured currentRank rankVersion initialSelectionAvailable'

const rankSetupStateOperation = loudGql`query rankSetupState { rankSetupState { ${fields} } }`

const confirmSelfSelectedRankOperation = loudGql`
  mutation confirmSelfSelectedRank($input: ConfirmSelfSelectedRankInput!) {
    confirmSelfSelectedRank(input: $input) { consumedSlot idempotentReplay state { ${fields} } }
  }`.changes('rating', 'assessment')

function parseState(value: unknown): RankSetupState {
  const { currentRank, rankVersion } = jsonMapOrEmpty(value)
  return { currentRank: trimmedText(currentRank), rankVersion: readVersion(rankVersion) }
}

export class RankSetupService {
  constructor(private readonly api: ApiClient) {}

  rankSetupState(): Promise<RankSetupState> {
    return runGraphQlRequest(this.api, rankSetupStateOperation, { parse: parseState })
  }

  /** Repeated with the same key it counts once. */
  confirmSelfSelectedRank(selectedRank: string, expectedRankVersion: number, key: string): Promise<RankSetupState> {
    return runGraphQlRequest(this.api, confirmSelfSelectedRankOperation, {
      variables: { input: { selectedRank, expectedRankVersion, idempotencyKey: key } },
      parse: (value) => {
        const { state } = jsonMapOrEmpty(value)
        if (!isJsonMap(state)) throw new FormatError('ConfirmRankPayload.state is missing')
        return parseState(state)
      },
    })
  }
}

export const rankSetupServiceProvider = provider((get) => new RankSetupService(get(apiClientProvider)))

function rankSetupIdempotencyKey(): string {
  return `rank-${microsecondsNow()}-${Math.floor(Math.random() * 0x7fffffff)}`
}

/**
 * The keys of one screen. Who sends the same choice again, because no answer came, sends the same key; the same rank
 * chosen after another change is a new choice.
 */
export function rankSetupKeys(): (rank: string, rankVersion: number) => string {
  const keys = new Map<string, string>()
  return (rank, rankVersion) => {
    const choice = `${rank} ${rankVersion}`
    const key = keys.get(choice) ?? rankSetupIdempotencyKey()
    keys.set(choice, key)
    return key
  }
}
