import { encode } from 'uqr'
import { inTime } from '#core/alarm.ts'
import { microsecondsNow } from '#core/ids.ts'
import { defaultRegionEndpoints } from '#core/net/endpoints.ts'
import { parseUrl } from '#core/net/hosts.ts'
import { resolveWebOrigin } from '#core/net/web-origin.ts'
import type { KeptGames } from './kept-game.ts'

/** Where the code on a poster leads. */
export interface PosterLink {
  /** The code's squares, row by row. */
  readonly code: readonly (readonly boolean[])[]
  readonly host?: string | undefined
  /** It leads to this game, not only to the app. */
  readonly isOwn: boolean
}

export const codeOf = (address: string) => encode(address, { ecc: 'L', border: 0 }).data

/** Nobody waits longer for an address, in milliseconds: the poster then leads to the app. */
const patience = 5000

/** Without `games`, which make a link to the game, it leads to the app. */
export async function posterLink(games: Pick<KeptGames, 'share'> | undefined, recordId: string): Promise<PosterLink> {
  const asked = games?.share(recordId, `poster-${recordId}-${microsecondsNow()}`).catch(() => undefined)
  const own = await inTime(patience, asked)
  const address = own || `${resolveWebOrigin(defaultRegionEndpoints.apiOrigin)}/`
  return { code: codeOf(address), host: parseUrl(address)?.hostname || undefined, isOwn: Boolean(own) }
}
