import { isJsonMap, type JsonMap } from '../../json.ts'

/** Which session an access token belongs to, and which state of it the token knows. */
export interface SessionClaims {
  readonly sid: string
  readonly sessionVersion: number
}

function payload(token: string): JsonMap | undefined {
  const parts = token.split('.')
  if (parts.length !== 3) return undefined
  try {
    const bytes = Uint8Array.from(atob(parts[1]!.replaceAll('-', '+').replaceAll('_', '/')), (c) => c.charCodeAt(0))
    const value: unknown = JSON.parse(new TextDecoder().decode(bytes))
    return isJsonMap(value) ? value : undefined
  } catch {
    return undefined
  }
}

/** Whose token it is, a player's or a guest's. */
export function playerOfToken(token: string): string | undefined {
  const sub = payload(token)?.sub
  return typeof sub === 'string' ? sub : undefined
}

export function sessionClaims(token: string): SessionClaims | undefined {
  const { sid, sessionVersion } = payload(token) ?? {}
  const version =
    typeof sessionVersion === 'string' && /^\s*\d+\s*$/.test(sessionVersion) ? Number(sessionVersion) : sessionVersion
  if (typeof sid !== 'string' || !sid.trim() || typeof version !== 'number' || version < 0) return undefined
  return { sid: sid.trim(), sessionVersion: Math.trunc(version) }
}

/** Whether both tokens are of one session and `token` knows an older state of it than `other`. */
export function isOlderToken(token: string, other: string): boolean {
  const [own, others] = [sessionClaims(token), sessionClaims(other)]
  return (
    own !== undefined && others !== undefined && own.sid === others.sid && own.sessionVersion < others.sessionVersion
  )
}

/** Whether a token ends within `margin` milliseconds; the usual one is enough to open a long-lived connection. */
export function accessTokenNeedsRefresh(token: string, margin = 60_000): boolean {
  const exp = payload(token)?.exp
  return typeof exp !== 'number' || exp * 1000 < Date.now() + margin
}
