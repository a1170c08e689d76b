import { createHmac } from 'node:crypto'
import { isJsonMap } from '#core/json.ts'
import { type Context, signedIn } from '../context.ts'
import type { Envelope } from '../graphql/execute.ts'
import { readToken } from '../players/tokens.ts'
import type { Region } from '../region.ts'
import { justAccepted } from './move.ts'

type Leaving = 'requestAccountDeletion' | 'requestRegionTransfer'

/** Keyed, since a password is part of what is asked. */
function keyOf(region: Region, sessionId: string, operation: Leaving, input: object): string {
  const words = JSON.stringify([sessionId, operation, Object.entries(input).sort()])
  return createHmac('sha256', region.keys.codes).update(`leaving:${words}`).digest('base64url')
}

/**
 * Notes that a session has asked for its own end, with a good proof. When the answer is lost it asks again, and would only
 * hear that it has ended: see `answerAgain`.
 */
export async function noteLeaving(context: Context, operation: Leaving, input: object): Promise<void> {
  const { region } = context
  const { id, sessionId } = signedIn(context)
  await region.database.query(
    `insert into commands (player_id, key, digest, answer) values ($1, $2, '', 'null')
     on conflict (player_id, key) do update set made_at = now()`,
    [id, keyOf(region, sessionId, operation, input)],
  )
}

/** What has come of the same request of a moment ago, for a session that is refused because of it. */
export async function answerAgain(region: Region, authorization: string | undefined, envelope: Envelope) {
  const { operationName, variables } = envelope
  const input = variables?.input
  const find = findings[operationName as Leaving]
  if (!find || !isJsonMap(input)) return undefined
  const read = await readToken(authorization?.replace(/^bearer\s+/i, '').trim() ?? '', region.keys.access)
  if (!read || read.fault || !read.claims.sid) return undefined
  const { sub, sid } = read.claims
  const noted = await region.database.query(
    `select 1 from commands where player_id = $1 and key = $2 and made_at > now() - interval '10 minutes'`,
    [sub, keyOf(region, sid, operationName as Leaving, input)],
  )
  const answer = noted.length > 0 && (await find(region, sub))
  return answer ? { data: { [operationName!]: answer } } : undefined
}

const findings: Readonly<Record<Leaving, (region: Region, playerId: string) => Promise<object | undefined>>> = {
  async requestAccountDeletion({ database }, playerId) {
    const deleted = await database.query(`select 1 from players where id = $1 and state = 'DELETED'`, [playerId])
    return deleted.length > 0 ? { ok: true } : undefined
  },
  requestRegionTransfer: justAccepted,
}
