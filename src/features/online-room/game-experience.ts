import { provider } from '#core/container.ts'
import { jsonMapOrEmpty } from '#core/json.ts'
import { type ApiClient, apiClientProvider } from '#core/net/api-client.ts'
import { gql } from '#core/net/document.ts'
import { runGraphQlRequest } from '#core/net/request.ts'

const gameExperienceCapabilities = gql`query gameExperienceCapabilities {
  gameExperienceCapabilities {
    revision startExperience handicap timeline presetChat share poster postGameBenefit minClientBuildNumber
  }
}`

/** What the server has for online games; what it does not name is not there. */
export interface GameExperienceCapabilities {
  readonly startExperience: boolean
  readonly presetChat: boolean
  readonly share: boolean
}

export function fetchGameExperienceCapabilities(api: ApiClient): Promise<GameExperienceCapabilities> {
  return runGraphQlRequest(api, gameExperienceCapabilities, {
    parse: (value) => {
      const { startExperience, presetChat, share } = jsonMapOrEmpty(value)
      return { startExperience: startExperience === true, presetChat: presetChat === true, share: share === true }
    },
  })
}

export const gameExperienceProvider = provider((get) => () => fetchGameExperienceCapabilities(get(apiClientProvider)))
