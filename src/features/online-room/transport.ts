import { provider } from '#core/container.ts'
import { isJsonMap, parseIsoDate, trimmedText } from '#core/json.ts'
import { ApiClient, apiClientProvider } from '#core/net/api-client.ts'
import { BothWays, bothWaysProvider } from '#core/net/both-ways.ts'
import { clientIdentityProvider } from '#core/net/client-identity.ts'
import {
  CurrentRegionEndpoints,
  defaultRegionEndpoints,
  isAcceptableStoredEndpoints,
  parseRegionEndpoints,
  type RegionEndpoints,
} from '#core/net/endpoints.ts'
import { GraphqlWsClient, graphqlWsClientProvider } from '#core/net/realtime.ts'
import { httpTransportProvider } from '#core/net/transport.ts'
import { memoryPreferences } from '#core/platform/preferences.ts'
import { memorySecureStore } from '#core/platform/secure-store.ts'

/** A game that another region hosts, with the pass to its room. */
export interface CrossRegionGame {
  readonly hostRegion: RegionEndpoints
  readonly roomId: string
  readonly roomAccessToken: string
  readonly expiresAt: Date
}

export const crossRegionGameFields = `crossRegionGame {
    hostRegion { id apiOrigin wsUrl probeUrl } roomId roomAccessToken expiresAt
  }`

/** Undefined unless the record is whole and names a region of this house. */
export function parseCrossRegionGame(json: unknown): CrossRegionGame | undefined {
  if (!isJsonMap(json)) return undefined
  const hostRegion = parseRegionEndpoints(json.hostRegion)
  const roomId = trimmedText(json.roomId)
  const roomAccessToken = trimmedText(json.roomAccessToken)
  const expiresAt = parseIsoDate(json.expiresAt)
  if (!hostRegion || !roomId || !roomAccessToken || !expiresAt) return undefined
  if (!isAcceptableStoredEndpoints(defaultRegionEndpoints, hostRegion)) return undefined
  return { hostRegion, roomId, roomAccessToken, expiresAt }
}

/** The rooms of other regions that this run of the app may enter. */
export class CrossRegionGameRegistry {
  private readonly games = new Map<string, CrossRegionGame>()

  register(game: CrossRegionGame | undefined): void {
    if (game && isValid(game)) this.games.set(game.roomId, game)
  }

  lookup(roomId: string): CrossRegionGame | undefined {
    const game = this.games.get(roomId)
    if (game && isValid(game)) return game
    this.games.delete(roomId)
    return undefined
  }

  has(roomId: string): boolean {
    return this.lookup(roomId) !== undefined
  }
}

const isValid = ({ expiresAt }: CrossRegionGame) => expiresAt.getTime() > Date.now()

export const crossRegionGamesProvider = provider(() => new CrossRegionGameRegistry())

/** What a room is talked to through. */
export interface RoomLine {
  readonly api: ApiClient
  readonly socket: GraphqlWsClient
  readonly ways: BothWays
  /** Ends a line that is this room's alone. */
  close(): void
}

/** The region that hosts a room: the player's own, unless a match has led elsewhere. */
export const roomLineProvider = provider((get) => (roomId: string): RoomLine => {
  const game = get(crossRegionGamesProvider).lookup(roomId)
  if (!game) {
    const ways = get(bothWaysProvider)
    return { api: get(apiClientProvider), socket: get(graphqlWsClientProvider), ways, close() {} }
  }
  // The pass is neither renewed nor replaced by the player's own token.
  const api = new ApiClient(
    new CurrentRegionEndpoints(memoryPreferences(), game.hostRegion),
    get(clientIdentityProvider),
    memorySecureStore({ access_token: game.roomAccessToken }),
    get(httpTransportProvider),
  )
  const socket = new GraphqlWsClient(api, async () => {})
  return { api, socket, ways: new BothWays(api, socket), close: () => socket.disconnect() }
})
