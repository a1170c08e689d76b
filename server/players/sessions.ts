import { ulid } from '#core/ids.ts'
import type { Caller, Client } from '../context.ts'
import { logEvent } from '../log.ts'
import { Refusal } from '../refusal.ts'
import type { Region } from '../region.ts'
import { lockPlayer } from './players.ts'
import { makeRefreshToken, readRefreshToken, readToken, signToken } from './tokens.ts'

const minutes = 60
const accessSeconds = 30 * minutes
const sessionDays = 90
/** Whoever signed in does so again after this time, however often they came back. */
const longestSessionDays = 365
/** So many devices of one player at a time. */
export const mostSessions = 5

/** A row of the table, and what the app is told of it. */
export interface Session {
  readonly id: string
  readonly player_id: string
  readonly generation: number
  readonly version: number
  readonly client_type: string
  readonly device_label: string
  readonly client_version: string | null
  readonly login_provider: string
  readonly created_at: Date
  readonly last_seen_at: Date
  readonly expires_at: Date
}

export interface Tokens {
  readonly accessToken: string
  readonly refreshToken: string
}

function inSeconds(seconds: number): number {
  return Math.floor(Date.now() / 1000) + seconds
}

function accessToken(region: Region, session: Session): Promise<string> {
  const claims = { kind: 'player', sub: session.player_id, sid: session.id, sessionVersion: session.version } as const
  return signToken({ ...claims, exp: inSeconds(accessSeconds) }, region.keys.access)
}

/** Lets a session of this region into one room of another. It is worth nothing once the session has ended. */
export async function roomPass(
  region: Region,
  sessionId: string,
  { host, roomId, expiresAt }: { readonly host: Region; readonly roomId: string; readonly expiresAt: Date },
): Promise<string> {
  const [session] = await region.database.query<Session>('select * from sessions where id = $1', [sessionId])
  if (!session) throw sessionOver('SESSION_REVOKED')
  const { player_id: sub, version } = session
  const exp = Math.floor(expiresAt.getTime() / 1000)
  const claims = { kind: 'player', sub, sid: sessionId, sessionVersion: version, exp } as const
  return signToken({ ...claims, home: region.id, room: roomId }, host.keys.access)
}

async function tokensOf(region: Region, session: Session): Promise<Tokens> {
  return {
    accessToken: await accessToken(region, session),
    refreshToken: makeRefreshToken(session, region.keys.refresh),
  }
}

export type LoginProvider = 'PASSWORD' | 'GOOGLE' | 'APPLE' | 'TRANSFER'

/** Signs a device in. It takes the place of what the same device had, else the device unseen for longest may have to go. */
export async function openSession(region: Region, playerId: string, client: Client, provider: LoginProvider) {
  const { database } = region
  return database.transaction(async () => {
    refuseState((await lockPlayer(region, playerId)).state)
    const replaced = await database.query<{ id: string }>(
      'delete from sessions where player_id = $1 and (device_id = $2 or expires_at < now()) returning id',
      [playerId, client.deviceId ?? null],
    )
    const [evicted] = await database.query<Session>(
      `update sessions set ended_code = 'DEVICE_SESSION_REVOKED' where id = (
         select id from sessions where player_id = $1 and ended_code is null
         order by last_seen_at desc, id desc offset $2 limit 1
       ) returning *`,
      [playerId, mostSessions - 1],
    )
    const [session] = await database.query<Session>(
      `insert into sessions (id, player_id, device_id, client_type, device_label, client_version, login_provider, expires_at)
       values ($1, $2, $3, $4, $5, $6, $7, now() + make_interval(days => $8)) returning *`,
      [
        ulid(),
        playerId,
        client.deviceId ?? null,
        client.type,
        client.label,
        client.version ?? null,
        provider,
        sessionDays,
      ],
    )
    for (const { id } of [...replaced, ...(evicted ? [evicted] : [])]) await hangUp(region, id)
    return { ...(await tokensOf(region, session!)), session: session!, evictedSession: evicted }
  })
}

/** Stands for the mark of a traded token while those from before a new password may still be good: see `renewTokens`. */
const anyMark = '*'
/** For queries: no token from before a new password is good any more. */
export const isSettled = `traded_mark <> '${anyMark}'`
const lingers = `traded_mark = '${anyMark}' and refreshed_at > now() - interval '10 minutes' as lingers`

/** Notes that a device is heard of, and since when it was not, where that was for more than an hour. */
const isHeard = `silent_since = case when last_seen_at < now() - interval '1 hour' then last_seen_at else silent_since end,
  last_seen_at = now()`

/**
 * Trades a refresh token for a successor of its own. The token stays good until a successor is used, so whoever lost the
 * answer, or asked twice at once, trades it again. Any other token that turns up after that was copied: the session ends.
 */
export async function refreshSession(region: Region, token: string) {
  const { database } = region
  const given = readRefreshToken(token, region.keys.refresh)
  if (!given) throw sessionOver('REFRESH_SESSION_INVALID')
  const { sessionId, generation, mark } = given

  const session = await database.transaction(async () => {
    const [row] = await database.query<Session & Ending & { traded_mark: string; lingers: boolean }>(
      `select sessions.*, players.state, ${lingers} from sessions join players on players.id = player_id
       where sessions.id = $1 for update of sessions`,
      [sessionId],
    )
    if (!row) return undefined
    refuseEnded(row)
    const isTradedAgain = generation === row.generation - 1 && [mark, anyMark].includes(row.traded_mark)
    if (isTradedAgain && row.lingers) return { ...row, generation, version: row.version - 1 }
    if (generation !== row.generation && !isTradedAgain) {
      logEvent(region, 'copied session ended', { player: row.player_id, session: sessionId })
      await endSession(region, sessionId, 'SESSION_REVOKED')
      return undefined
    }
    if (row.traded_mark === anyMark) await dropOldTokens(region, sessionId)
    // Never sooner than before: after a power cut the machine may believe for a while that it is 1970.
    const [renewed] = await database.query<Session>(
      `update sessions set generation = $2, traded_mark = $3, ${isHeard},
         expires_at = least(greatest(expires_at, now() + make_interval(days => $4)), created_at + make_interval(days => $5))
       where id = $1 returning *`,
      [sessionId, generation + 1, mark, sessionDays, longestSessionDays],
    )
    return renewed
  })
  if (!session) throw sessionOver('REFRESH_SESSION_INVALID')
  return { ...(await tokensOf(region, session)), session }
}

interface Ending {
  readonly ended_code: string | null
  readonly expires_at: Date
  readonly state: string
}

const refusedStates: Readonly<Record<string, string>> = {
  DISABLED: 'ACCOUNT_DISABLED',
  DELETED: 'ACCOUNT_DELETED',
  MOVED: 'SESSION_REVOKED',
}

function refuseState(state: string): void {
  if (state === 'TRANSFERRING') {
    throw new Refusal('ACCOUNT_TRANSFERRING', 'This account is moving to another region', { httpStatus: 423 })
  }
  if (refusedStates[state]) throw sessionOver(refusedStates[state])
}

function refuseEnded({ ended_code, expires_at, state }: Ending): void {
  refuseState(state)
  if (ended_code || expires_at < new Date()) throw sessionOver(ended_code ?? 'SESSION_REVOKED')
}

const sessionOver = (code: string) => new Refusal(code, 'This session has ended. Sign in again.', { httpStatus: 401 })

const refusedToken = () => new Refusal('UNAUTHENTICATED', 'This session needs to be renewed', { httpStatus: 401 })

/** Who an "Authorization" header stands for. One that is not good refuses the request, whatever it asks for. */
export async function authenticate(region: Region, header: string | undefined): Promise<Caller | undefined> {
  if (!header) return undefined
  const token = /^bearer\s+(\S+)\s*$/i.exec(header)?.[1]
  const read = token && (await readToken(token, region.keys.access))
  if (!read) throw refusedToken()
  const { claims, fault } = read

  if (claims.kind === 'guest') {
    const isGuest = fault !== 'foreign' && (await isStillGuest(region, claims.sub))
    if (!isGuest) throw new Refusal('INVALID_GUEST_TOKEN', 'This guest pass is not valid here', { httpStatus: 401 })
    if (fault) throw new Refusal('GUEST_TOKEN_EXPIRED', 'This guest pass has run out', { httpStatus: 401 })
    return { kind: 'guest', id: claims.sub }
  }

  const home = claims.home === undefined ? region : region.all.find(({ id }) => id === claims.home)
  if (fault || !claims.sid || !home) throw refusedToken()
  const [session] = await home.database.query<
    Ending & { version: number; traded_mark: string; lingers: boolean; stale: boolean }
  >(
    `select ended_code, expires_at, version, traded_mark, state, ${lingers},
       last_seen_at < now() - interval '5 minutes' as stale
     from sessions join players on players.id = player_id where sessions.id = $1`,
    [claims.sid],
  )
  if (!session) throw sessionOver('SESSION_REVOKED')
  refuseEnded(session)
  const isFromBefore = session.lingers && claims.sessionVersion === session.version - 1
  if (claims.sessionVersion !== session.version && !isFromBefore) throw refusedToken()
  // The pass to a room is handed out for tokens from before, too: it doesn't tell that the new ones have arrived.
  const hasNewTokens = !isFromBefore && claims.room === undefined
  if (session.traded_mark === anyMark && hasNewTokens) await dropOldTokens(home, claims.sid)
  if (session.stale) await home.database.query(`update sessions set ${isHeard} where id = $1`, [claims.sid])
  const caller = { kind: 'player', id: claims.sub, sessionId: claims.sid } as const
  return claims.room === undefined ? caller : { ...caller, visit: { home, roomId: claims.room } }
}

/** A guest who registered is a player now, whom the old pass must not open. */
async function isStillGuest(region: Region, id: string): Promise<boolean> {
  const guests = await region.database.query(`select 1 from players where id = $1 and kind = 'GUEST'`, [id])
  return guests.length > 0
}

/** The topic on which the live connections of a session hear that they must close. */
export const sessionTopic = (sessionId: string) => `session:${sessionId}`

function hangUp(region: Region, sessionId: string): Promise<void> {
  return region.events.send(sessionTopic(sessionId), {})
}

/**
 * Answers new tokens for a session. Once one of them is used all others are worthless, copies too. Those from before are
 * good until then, for some minutes, so that a lost answer signs nobody out.
 */
export async function renewTokens(region: Region, sessionId: string): Promise<Tokens> {
  const [session] = await region.database.query<Session>(
    `update sessions set traded_mark = $2, refreshed_at = now(),
       version = version + case when traded_mark = $2 then 0 else 1 end,
       generation = generation + case when traded_mark = $2 then 0 else 1 end
     where id = $1 returning *`,
    [sessionId, anyMark],
  )
  await hangUp(region, sessionId)
  return tokensOf(region, session!)
}

/** Ends those from before a new password, and what was begun with them. */
async function dropOldTokens(region: Region, sessionId: string): Promise<void> {
  await region.database.query(`update sessions set traded_mark = '-' where id = $1 and traded_mark = $2`, [
    sessionId,
    anyMark,
  ])
  await region.database.query('delete from app_handoffs where session_id = $1', [sessionId])
  await hangUp(region, sessionId)
}

/** Ends one session. Its row stays until it would have expired, so that the device hears why. */
export async function endSession(region: Region, sessionId: string, code = 'SESSION_REVOKED'): Promise<void> {
  await region.database.query('update sessions set ended_code = coalesce(ended_code, $2) where id = $1', [
    sessionId,
    code,
  ])
  await hangUp(region, sessionId)
}

/** Ends all sessions of a player, except one when it is named, and what could still open one without a password. */
export async function endSessions(region: Region, playerId: string, except?: string): Promise<void> {
  await region.database.query('delete from arrivals where player_id = $1', [playerId])
  const ended = await region.database.query<{ id: string }>(
    `update sessions set ended_code = 'SESSION_REVOKED'
     where player_id = $1 and ended_code is null and id is distinct from $2 returning id`,
    [playerId, except ?? null],
  )
  for (const { id } of ended) await hangUp(region, id)
}

/** Whether the player has signed in on this device before. */
export async function isKnownDevice(region: Region, playerId: string, deviceId: string | undefined): Promise<boolean> {
  if (!deviceId) return false
  const found = await region.database.query('select 1 from sessions where player_id = $1 and device_id = $2 limit 1', [
    playerId,
    deviceId,
  ])
  return found.length > 0
}

export function sessionsOf(region: Region, playerId: string): Promise<Session[]> {
  return region.database.query<Session>(
    `select * from sessions where player_id = $1 and ended_code is null and expires_at > now()
     order by last_seen_at desc`,
    [playerId],
  )
}
