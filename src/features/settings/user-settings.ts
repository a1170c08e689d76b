import { provider } from '#core/container.ts'
import { jsonMapOrEmpty, optionalFlag, optionalInt, optionalText } from '#core/json.ts'
import { type ApiClient, apiClientProvider } from '#core/net/api-client.ts'
import { gql, loudGql, type Operation } from '#core/net/document.ts'
import { runGraphQlRequest } from '#core/net/request.ts'

/** Settings that the account keeps, so that they follow the player to another device; with the server's words. */
export interface UserSettings {
  readonly version: number
  readonly rulePreference: string
  readonly autoAdvanceInProblems: boolean
  readonly problemMovePlacementMode: 'CONFIRM' | 'DIRECT'
  readonly onlineMovePlacementMode: string
}

const fields = 'version rulePreference autoAdvanceInProblems problemMovePlacementMode onlineMovePlacementMode'

const userSettings = gql`query userSettings { userSettings { ${fields} } }`
const updateUserSettings = loudGql`
  mutation updateUserSettings($input: UpdateUserSettingsInput!) { updateUserSettings(input: $input) { ${fields} } }`

function parseUserSettings(value: unknown): UserSettings {
  const map = jsonMapOrEmpty(value)
  const placement = optionalText(map.problemMovePlacementMode, 'problemMovePlacementMode')?.toUpperCase()
  return {
    version: optionalInt(map.version, 'version') ?? 0,
    rulePreference: optionalText(map.rulePreference, 'rulePreference') ?? 'FOLLOW_LANGUAGE',
    autoAdvanceInProblems: optionalFlag(map.autoAdvanceInProblems, 'autoAdvanceInProblems') ?? true,
    problemMovePlacementMode: placement === 'CONFIRM' ? 'CONFIRM' : 'DIRECT',
    onlineMovePlacementMode: optionalText(map.onlineMovePlacementMode, 'onlineMovePlacementMode') ?? 'CONFIRM',
  }
}

export class UserSettingsService {
  constructor(private readonly api: ApiClient) {}

  fetch(): Promise<UserSettings> {
    return this.ask(userSettings)
  }

  /**
   * Changes a fresh copy: the server refuses a change that was made to an old one. The player hears when the account does
   * not get it.
   */
  async update(change: Partial<Omit<UserSettings, 'version'>>): Promise<UserSettings> {
    const { version: expectedVersion, ...settings } = await this.ask({ ...userSettings, isLoud: true })
    const input = { ...settings, ...change, expectedVersion }
    return runGraphQlRequest(this.api, updateUserSettings, { variables: { input }, parse: parseUserSettings })
  }

  private ask(operation: Operation): Promise<UserSettings> {
    return runGraphQlRequest(this.api, operation, { parse: parseUserSettings })
  }
}

export const userSettingsServiceProvider = provider((get) => new UserSettingsService(get(apiClientProvider)))
