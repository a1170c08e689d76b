import { createHmac, timingSafeEqual } from 'node:crypto'
import { isJsonMap } from '#core/json.ts'

/** What an access token or a guest token says. Times are seconds since the epoch. */
export interface Claims {
  readonly kind: 'player' | 'guest'
  readonly sub: string
  readonly exp: number
  readonly sid?: string
  readonly sessionVersion?: number
}

const header = encode({ alg: 'HS256', typ: 'JWT' })

function encode(value: unknown): string {
  return Buffer.from(JSON.stringify(value)).toString('base64url')
}

function mac(text: string, key: Buffer): Buffer {
  return createHmac('sha256', key).update(text).digest()
}

/** Takes the same time wherever the texts differ. */
export function sameBytes(left: Buffer, right: Buffer): boolean {
  return left.length === right.length && timingSafeEqual(left, right)
}

export function signToken(claims: Claims, key: Buffer): string {
  const text = `${header}.${encode(claims)}`
  return `${text}.${mac(text, key).toString('base64url')}`
}

/** The claims of a token, and whether they are ours; undefined when it is no token at all. */
export function readToken(token: string, key: Buffer): { claims: Claims; genuine: boolean } | undefined {
  const [head, body, signature, ...rest] = token.split('.')
  if (!head || !body || !signature || rest.length > 0) return undefined
  try {
    const claims: unknown = JSON.parse(Buffer.from(body, 'base64url').toString())
    if (!isJsonMap(claims)) return undefined
    const genuine = head === header && sameBytes(Buffer.from(signature, 'base64url'), mac(`${head}.${body}`, key))
    return { claims: claims as unknown as Claims, genuine }
  } catch {
    return undefined
  }
}

/** The refresh token of a session's nth generation. It can be made again, so the database keeps only the number. */
export function refreshToken(sessionId: string, generation: number, key: Buffer): string {
  const text = `${sessionId}.${generation}`
  return `${text}.${mac(text, key).toString('base64url')}`
}

export function readRefreshToken(token: string, key: Buffer): { sessionId: string; generation: number } | undefined {
  const [sessionId = '', generation = ''] = token.split('.')
  const genuine = sameBytes(Buffer.from(token), Buffer.from(refreshToken(sessionId, Number(generation), key)))
  return genuine ? { sessionId, generation: Number(generation) } : undefined
}
