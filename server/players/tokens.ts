import { createHmac, randomBytes, timingSafeEqual } from 'node:crypto'
import { decodeJwt, errors, jwtVerify, SignJWT } from 'jose'

/** What an access token or a guest token says. Times are seconds since the epoch. */
export type Claims = {
  readonly kind: 'player' | 'guest'
  readonly sub: string
  readonly exp: number
  readonly sid?: string
  readonly sessionVersion?: number
  /** Of the pass to a room: the region where the session lies, and the only room that it opens. */
  readonly home?: string
  readonly room?: string
}

const algorithm = 'HS256'

export function signToken(claims: Claims, key: CryptoKey): Promise<string> {
  return new SignJWT(claims).setProtectedHeader({ alg: algorithm, typ: 'JWT' }).sign(key)
}

interface ReadToken {
  readonly claims: Claims
  /** What a token that is not ours claims is told too: the app wants to know which of its tokens was refused. */
  readonly fault?: 'foreign' | 'expired'
}

/** The claims of a token and what is wrong with it; undefined when it is no token at all. */
export async function readToken(token: string, key: CryptoKey): Promise<ReadToken | undefined> {
  try {
    const { payload } = await jwtVerify<Claims>(token, key, { algorithms: [algorithm], requiredClaims: ['sub', 'exp'] })
    return { claims: payload }
  } catch (error) {
    if (error instanceof errors.JWTExpired) return { claims: error.payload as Claims, fault: 'expired' }
    try {
      return { claims: decodeJwt<Claims>(token), fault: 'foreign' }
    } catch {
      return undefined
    }
  }
}

/** Takes the same time wherever the texts differ. */
export function sameBytes(left: Buffer, right: Buffer): boolean {
  return left.length === right.length && timingSafeEqual(left, right)
}

const sign = (text: string, key: Buffer) => createHmac('sha256', key).update(text).digest('base64url')

/** A refresh token for a session's newest generation. Its mark tells it from others of the same generation. */
export function makeRefreshToken({ id, generation }: { id: string; generation: number }, key: Buffer): string {
  const text = `${id}.${generation}.${randomBytes(12).toString('base64url')}`
  return `${text}.${sign(text, key)}`
}

export function readRefreshToken(token: string, key: Buffer) {
  const text = token.slice(0, token.lastIndexOf('.'))
  if (!sameBytes(Buffer.from(token), Buffer.from(`${text}.${sign(text, key)}`))) return undefined
  // Those made before tokens had marks have none.
  const [sessionId = '', generation, mark = ''] = text.split('.')
  return { sessionId, generation: Number(generation), mark }
}
