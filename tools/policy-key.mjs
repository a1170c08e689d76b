import { createPrivateKey, createPublicKey, generateKeyPairSync } from 'node:crypto'
import { existsSync, mkdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs'
import path from 'node:path'

const file = '.data-keys/practice-policy'

/**
 * The server signs what the engines of players' devices shall follow, and the app believes only the key that it was
 * built with. Who sets no key gets one of this machine's own.
 */
export function ensurePolicyKey() {
  const { PRACTICE_POLICY_KEY: setting } = process.env
  if (!setting && !existsSync(file)) {
    const { privateKey } = generateKeyPairSync('ed25519')
    mkdirSync(path.dirname(file), { recursive: true, mode: 0o700 })
    // On a full disk an empty file would stay.
    const text = privateKey.export({ format: 'der', type: 'pkcs8' }).toString('base64')
    writeFileSync(`${file}.new`, text, { mode: 0o600 })
    renameSync(`${file}.new`, file)
  }
  const text = setting || readFileSync(file, 'utf8').trim()
  const key = createPrivateKey({ key: Buffer.from(text, 'base64'), format: 'der', type: 'pkcs8' })
  const { x = '' } = createPublicKey(key).export({ format: 'jwk' })
  process.env.PRACTICE_POLICY_KEY = text
  process.env.VITE_TRUSTED_POLICY_KEYS ??= JSON.stringify({ [x.slice(0, 8)]: x })
}
