import { createHash, createPublicKey, type KeyObject, verify } from 'node:crypto'
import { isJsonMap, type JsonMap } from '#core/json.ts'
import { Refusal } from '../refusal.ts'
import type { ProviderSetting } from '../settings.ts'

export type Provider = 'GOOGLE' | 'APPLE'

/** Somebody as Google or Apple knows them. */
export interface ProviderIdentity {
  readonly provider: Provider
  readonly subject: string
  /** Only an address that the provider has confirmed: whoever claims a stranger's would keep a door to their account. */
  readonly email?: string
}

const issuers: Readonly<Record<Provider, readonly string[]>> = {
  GOOGLE: ['https://accounts.google.com', 'accounts.google.com'],
  APPLE: ['https://appleid.apple.com'],
}

/** Apple's sign-in is handed the digest of the nonce, Google's the nonce itself. */
const signedNonce: Readonly<Record<Provider, (nonce: string) => string>> = {
  GOOGLE: (nonce) => nonce,
  APPLE: (nonce) => createHash('sha256').update(nonce).digest('hex'),
}

const algorithms = new Map([
  ['RS256', 'RSA-SHA256'],
  ['ES256', 'SHA256'],
])
const leewaySeconds = 60

const refused = (why: string) => new Refusal('PROVIDER_TOKEN_INVALID', `The sign-in was not accepted: ${why}`)

/** Checks an identity token: who signed it, for which app, for which nonce, and that it has not run out. */
export async function readIdentityToken(
  provider: Provider,
  setting: ProviderSetting,
  token: string,
  nonce: string,
): Promise<ProviderIdentity> {
  const [head = '', body = '', signature = ''] = token.split('.')
  const header = decode(head)
  const claims = decode(body)
  const algorithm = algorithms.get(String(header.alg))
  const key = algorithm && (await findKey(setting.keys, String(header.kid)))
  const signed = Buffer.from(`${head}.${body}`)
  const given = Buffer.from(signature, 'base64url')
  if (!key || !verify(algorithm, signed, { key, dsaEncoding: 'ieee-p1363' }, given)) throw refused('unknown signature')

  const audiences = [claims.aud].flat()
  if (!issuers[provider].includes(String(claims.iss))) throw refused('wrong issuer')
  if (!audiences.some((audience) => setting.audiences.includes(String(audience)))) throw refused('wrong audience')
  if (!(Number(claims.exp) + leewaySeconds > Date.now() / 1000)) throw refused('expired')
  if (claims.nonce !== signedNonce[provider](nonce)) throw refused('wrong nonce')
  if (typeof claims.sub !== 'string' || !claims.sub) throw refused('no subject')
  const isConfirmed = String(claims.email_verified) === 'true'
  return {
    provider,
    subject: claims.sub,
    email: isConfirmed && typeof claims.email === 'string' ? claims.email : undefined,
  }
}

function decode(part: string): JsonMap {
  try {
    const value: unknown = JSON.parse(Buffer.from(part, 'base64url').toString())
    if (isJsonMap(value)) return value
  } catch {}
  throw refused('not a token')
}

interface KeySet {
  readonly keys: ReadonlyMap<string, KeyObject>
  readonly loadedAt: number
}

const keySets = new Map<string, Promise<KeySet>>()
const freshMs = 3_600_000
const retryMs = 60_000

/** `source` is a PEM text, or the address of a JSON key set, which is asked again for a key it did not have. */
async function findKey(source: string, id: string): Promise<KeyObject | undefined> {
  if (source.includes('-----BEGIN')) return createPublicKey(source)
  const known = await keySets.get(source)?.catch(() => undefined)
  const age = Date.now() - (known?.loadedAt ?? 0)
  if (known && age < (known.keys.has(id) ? freshMs : retryMs)) return known.keys.get(id)
  const loading = loadKeys(source)
  keySets.set(source, loading)
  return (await loading).keys.get(id)
}

async function loadKeys(url: string): Promise<KeySet> {
  const response = await fetch(url, { signal: AbortSignal.timeout(5000) })
  const { keys } = (await response.json()) as { keys: (JsonMap & { kid: string })[] }
  return {
    keys: new Map(keys.map((jwk) => [jwk.kid, createPublicKey({ key: jwk, format: 'jwk' })])),
    loadedAt: Date.now(),
  }
}
