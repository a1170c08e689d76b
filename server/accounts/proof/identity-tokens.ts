import { createHash, createPublicKey, type KeyObject } from 'node:crypto'
import { createRemoteJWKSet, errors, type JWTVerifyGetKey, jwtVerify } from 'jose'
import { Refusal } from '../../refusal.ts'
import type { ProviderSetting } from '../../settings.ts'

export type Provider = 'GOOGLE' | 'APPLE'

/** Somebody as Google or Apple knows them. */
export interface ProviderIdentity {
  readonly provider: Provider
  readonly subject: string
  /** Only an address that the provider has confirmed: whoever claims a stranger's would keep a door to their account. */
  readonly email?: string
}

const issuers: Readonly<Record<Provider, string[]>> = {
  GOOGLE: ['https://accounts.google.com', 'accounts.google.com'],
  APPLE: ['https://appleid.apple.com'],
}

/** Apple's sign-in is handed the digest of the nonce, Google's the nonce itself. */
const signedNonce: Readonly<Record<Provider, (nonce: string) => string>> = {
  GOOGLE: (nonce) => nonce,
  APPLE: (nonce) => createHash('sha256').update(nonce).digest('hex'),
}

const refused = (why: string) => new Refusal('PROVIDER_TOKEN_INVALID', `The sign-in was not accepted: ${why}`)

/** Errors that say nothing about the token: the provider's keys could not be had. */
const noKeys = [errors.JOSEError.code, errors.JWKSTimeout.code, errors.JWKSInvalid.code]

/** Checks an identity token: who signed it, for which app, for which nonce, and that it has not run out. */
export async function readIdentityToken(
  provider: Provider,
  setting: ProviderSetting,
  token: string,
  nonce: string,
): Promise<ProviderIdentity> {
  const key = keysOf(setting.keys)
  const checks = {
    algorithms: ['RS256', 'ES256'],
    issuer: issuers[provider],
    audience: [...setting.audiences],
    requiredClaims: ['sub', 'exp'],
    clockTolerance: 60,
  }
  // Two calls, since the library tells a key from a set of keys by the type.
  const checked = typeof key === 'function' ? jwtVerify(token, key, checks) : jwtVerify(token, key, checks)
  const { payload } = await checked.catch((error: unknown) => {
    throw error instanceof errors.JOSEError && !noKeys.includes(error.code) ? refused(error.message) : error
  })
  if (payload.nonce !== signedNonce[provider](nonce)) throw refused('wrong nonce')
  if (!payload.sub) throw refused('no subject')
  const isConfirmed = String(payload.email_verified) === 'true'
  return {
    provider,
    subject: payload.sub,
    email: isConfirmed && typeof payload.email === 'string' ? payload.email : undefined,
  }
}

const keySets = new Map<string, JWTVerifyGetKey>()

/** `source` is a PEM text, or the address of a JSON key set, which is asked again for a key it did not have. */
function keysOf(source: string): KeyObject | JWTVerifyGetKey {
  if (source.includes('-----BEGIN')) return createPublicKey(source)
  const known = keySets.get(source) ?? createRemoteJWKSet(new URL(source), { timeoutDuration: 5000 })
  keySets.set(source, known)
  return known
}
