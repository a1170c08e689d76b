import { createHash, randomBytes } from 'node:crypto'
import { isOwnPath } from '#core/return-path.ts'
import { type Context, signedIn } from '../context.ts'
import { logEvent } from '../log.ts'
import { isSettled, type LoginProvider, openSession } from '../players/sessions.ts'
import { Refusal } from '../refusal.ts'
import type { Region } from '../region.ts'
import { endpointOf } from '../regions/regions.ts'

/** Long enough for a browser to start on an old phone. */
const secondsGood = 60

interface Handoff {
  readonly token: string
  readonly path: string
}

const digestOf = (token: string) => createHash('sha256').update(token).digest('base64url')

/** A code is good as long as the session that asked for it, and only for the page it was made for. */
const isGood = `digest = $1 and app_handoffs.expires_at > now()
  and ended_code is null and sessions.expires_at > now() and ${isSettled}`

/** The website may stand in another region than the account, so a code names its own. */
const homeOf = (region: Region, token: string) => region.all.find(({ id }) => token.startsWith(`${id}.`))

export const queries = {
  async appHandoff({ input: { token, path } }: { input: Handoff }, { region }: Context) {
    const home = homeOf(region, token)
    const [player] = home
      ? await home.database.query<{ display_name: string | null; email: string | null }>(
          `select display_name, email from app_handoffs join sessions on sessions.id = session_id
           join players on players.id = player_id where ${isGood} and path = $2`,
          [digestOf(token), path],
        )
      : []
    return player
  },
}

export const mutations = {
  async beginAppHandoff({ path }: { path: string }, context: Context) {
    const { region } = context
    const { sessionId } = signedIn(context)
    if (!isOwnPath(path)) throw new Refusal('INVALID_PATH', 'This is no page of the website')
    const token = `${region.id}.${randomBytes(32).toString('base64url')}`
    await region.database.query(
      `insert into app_handoffs (session_id, digest, path, expires_at)
       values ($1, $2, $3, now() + make_interval(secs => $4))
       on conflict (session_id) do update
         set digest = excluded.digest, path = excluded.path, expires_at = excluded.expires_at`,
      [sessionId, digestOf(token), path, secondsGood],
    )
    return { token }
  },

  async completeAppHandoff({ input: { token, path } }: { input: Handoff }, context: Context) {
    const { region, client } = context
    const home = homeOf(region, token)
    if (home && home !== region) {
      const { id: regionId, apiOrigin, wsUrl } = endpointOf(home, context)
      throw new Refusal('REGION_REDIRECT', 'The account lives in another region', { regionId, apiOrigin, wsUrl })
    }
    // Whoever tries a code uses it up, whatever comes of it.
    const [handoff] = await region.database.query<{ path: string; player_id: string; login_provider: LoginProvider }>(
      `delete from app_handoffs using sessions where sessions.id = session_id and ${isGood}
       returning path, player_id, login_provider`,
      [digestOf(token)],
    )
    if (handoff?.path !== path) {
      throw new Refusal('HANDOFF_INVALID', 'This way in was already used. Sign in.', { httpStatus: 403 })
    }
    const { player_id: playerId, login_provider: provider } = handoff
    logEvent(region, 'signed in from the app', { player: playerId, network: client.address })
    return { playerId, ...(await openSession(region, playerId, client, provider)) }
  },
}
