import { hashes, verify } from '@noble/ed25519'
import { sha512 } from '@noble/hashes/sha2.js'
import { provider } from '../../container.ts'
import { isJsonMap, readOrNothing } from '../../json.ts'
import { buildSettings } from '../../net/build-settings.ts'
import { policyContext } from './policy-context.ts'
import { type AiPracticePolicy, parsePolicy } from './preparation.ts'

hashes.sha512 = sha512

/** The public keys that this build believes, by their names. */
export type TrustedPolicyKeys = ReadonlyMap<string, Uint8Array | undefined>

/** Anything but a JSON object of keys is an empty ring, with which no policy counts. */
export function loadTrustedPolicyKeys(setting: string): TrustedPolicyKeys {
  const keys = parseJson(setting)
  return new Map(isJsonMap(keys) ? Object.entries(keys).map(([id, key]) => [id, decodeBase64UrlBytes(`${key}`)]) : [])
}

export const trustedPolicyKeysProvider = provider(() => loadTrustedPolicyKeys(buildSettings.trustedPolicyKeys))

/**
 * Whether a believed key has signed the policy. It says everything twice, readable and as the text that was signed:
 * both must say the same.
 */
export function verifyPolicy(keys: TrustedPolicyKeys, policy: AiPracticePolicy): boolean {
  const { payloadBase64Url, signature } = policy
  const payload = decodeBase64UrlBytes(payloadBase64Url)
  if (!payload || !saysTheSame(payload, policy) || signature.algorithm !== 'Ed25519') return false
  const key = keys.get(signature.keyId)
  const value = decodeBase64UrlBytes(signature.value)
  if (key?.length !== 32 || value?.length !== 64) return false
  const context = new TextEncoder().encode(policyContext)
  const message = new Uint8Array([...context, ...payload])
  try {
    return verify(value, message, key, { zip215: false })
  } catch {
    return false
  }
}

function saysTheSame(payload: Uint8Array, policy: AiPracticePolicy): boolean {
  const { payloadBase64Url, signature } = policy
  const json = parseJson(decodeText(payload))
  if (!isJsonMap(json)) return false
  const signed = readOrNothing(() => parsePolicy({ ...json, payloadBase64Url, signature }))
  return JSON.stringify(signed) === JSON.stringify(policy)
}

function parseJson(text: string | undefined): unknown {
  try {
    return text && JSON.parse(text)
  } catch {
    return undefined
  }
}

function decodeText(bytes: Uint8Array): string | undefined {
  try {
    return new TextDecoder('utf-8', { fatal: true }).decode(bytes)
  } catch {
    return undefined
  }
}

/** With padding or without; nothing for a text of other signs. */
export function decodeBase64UrlBytes(text: string): Uint8Array | undefined {
  const signs = text.trim().replace(/=+$/, '')
  if (!/^[\w-]*$/.test(signs) || signs.length % 4 === 1) return undefined
  const binary = atob(signs.replaceAll('-', '+').replaceAll('_', '/'))
  return Uint8Array.from(binary, (sign) => sign.charCodeAt(0))
}
