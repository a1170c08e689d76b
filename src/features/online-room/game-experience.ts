import { provider } from '#core/container.ts'
import { jsonMapOrEmpty } from '#core/json.ts'
import { type BothWays, bothWaysProvider } from '#core/net/both-ways.ts'
import { gql } from '#core/net/document.ts'

const gameExperienceCapabilities = gql`query gameExperienceCapabilities {
  gameExperienceCapabilities {
    revision startExperience handicap timeline presetChat share poster postGameBenefit minClientBuildNumber
  }
}`

/** What the server has for online games; what it does not name is not there. */
export interface GameExperienceCapabilities {
  readonly startExperience: boolean
  readonly presetChat: boolean
  /** There are links to games, for others to see them. */
  readonly share: boolean
}

export function fetchGameExperienceCapabilities(ways: BothWays): Promise<GameExperienceCapabilities> {
  return ways.ask(gameExperienceCapabilities, {
    brief: true,
    parse: (value) => {
      const { startExperience, presetChat, share } = jsonMapOrEmpty(value)
      return { startExperience: startExperience === true, presetChat: presetChat === true, share: share === true }
    },
  })
}

export const gameExperienceProvider = provider((get) => () => fetchGameExperienceCapabilities(get(bothWaysProvider)))
