import { provider } from '#core/container.ts'
import { intForm, isJsonMap, jsonMapOrEmpty, jsonMapsIn } from '#core/json.ts'
import { type ApiClient, apiClientProvider } from '#core/net/api-client.ts'
import { gql, loudGql } from '#core/net/document.ts'
import { runGraphQlRequest } from '#core/net/request.ts'
import {
  type OpponentIntel,
  type PlayStyleDimension,
  type PlayStyleRadar,
  type PlayStyleTag,
  playStyleDimensions,
  playStyleTagLabels,
} from './play-style.ts'

const radarFields = 'version available gamesAnalyzed dimensions { dimension band } tags'

const myPlayStyleRadar = gql`query myPlayStyleRadar {
  myPlayStyleRadar { radar { ${radarFields} } allowForOthers }
}`

const opponentIntel = gql`query opponentIntel($roomId: ID!) {
  opponentIntel(roomId: $roomId) { predictedWinRate mine { ${radarFields} } opponent { ${radarFields} } snapshotAt }
}`

const updatePlayStylePrivacy = loudGql`mutation updatePlayStylePrivacy($allowForOthers: Boolean!) {
  updatePlayStylePrivacy(allowForOthers: $allowForOthers) { allowForOthers }
}`.changes('play-style')

export interface PlayStyleProfile {
  readonly radar: PlayStyleRadar
  /** Unless told otherwise everybody may see it. */
  readonly allowForOthers: boolean
}

const dimensionOf = new Map(
  Object.entries(playStyleDimensions).map(([name, { wire }]) => [wire as unknown, name as PlayStyleDimension]),
)
/** "KO_FIGHTER" is `koFighter`. */
const tagOf = new Map(
  Object.keys(playStyleTagLabels).map((name) => [
    name.replace(/[A-Z]/g, '_$&').toUpperCase() as unknown,
    name as PlayStyleTag,
  ]),
)

export function parseRadar(value: unknown): PlayStyleRadar {
  if (!isJsonMap(value)) return { available: false, gamesAnalyzed: 0, bands: {}, tags: [] }
  const bands = jsonMapsIn(value.dimensions).flatMap(({ dimension, band }) => {
    const name = dimensionOf.get(dimension)
    const level = intForm(band)
    return name && level >= 1 && level <= 5 ? [[name, level] as const] : []
  })
  return {
    available: value.available === true,
    gamesAnalyzed: intForm(value.gamesAnalyzed),
    bands: Object.fromEntries(bands),
    tags: Array.isArray(value.tags) ? value.tags.flatMap((tag) => tagOf.get(tag) ?? []) : [],
  }
}

const sharedIn = (value: unknown) => jsonMapOrEmpty(value).allowForOthers !== false

/** How players play, as their own online games tell. */
export class PlayStyleService {
  constructor(private readonly api: ApiClient) {}

  mine(): Promise<PlayStyleProfile> {
    return runGraphQlRequest(this.api, myPlayStyleRadar, {
      parse: (value) => ({ radar: parseRadar(jsonMapOrEmpty(value).radar), allowForOthers: sharedIn(value) }),
    })
  }

  /** Both players of a room. */
  opponentIntel(roomId: string): Promise<OpponentIntel> {
    return runGraphQlRequest(this.api, opponentIntel, {
      variables: { roomId },
      parse: (value) => {
        const { predictedWinRate, mine, opponent } = jsonMapOrEmpty(value)
        return {
          predictedWinRate: predictedWinRate == null ? undefined : intForm(predictedWinRate),
          mine: parseRadar(mine),
          opponent: parseRadar(opponent),
        }
      },
    })
  }

  share(allowForOthers: boolean): Promise<boolean> {
    return runGraphQlRequest(this.api, updatePlayStylePrivacy, { variables: { allowForOthers }, parse: sharedIn })
  }
}

export const playStyleServiceProvider = provider((get) => new PlayStyleService(get(apiClientProvider)))
