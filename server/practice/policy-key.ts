import { createPrivateKey, createPublicKey, type KeyObject, sign } from 'node:crypto'

/** Signs what the engines of players' devices shall follow. */
export interface PolicyKey {
  readonly id: string
  readonly key: KeyObject
}

/** Reads an Ed25519 key as `openssl genpkey -algorithm ed25519 -outform DER | base64` prints it. */
export function readPolicyKey(setting: string): PolicyKey {
  const key = createPrivateKey({ key: Buffer.from(setting, 'base64'), format: 'der', type: 'pkcs8' })
  return { id: publicKeyOf(key).slice(0, 8), key }
}

/** In base64url, as the app is built with it. */
export const publicKeyOf = (key: KeyObject): string => createPublicKey(key).export({ format: 'jwk' }).x!

export const signText = ({ key }: PolicyKey, text: string): string =>
  sign(null, Buffer.from(text), key).toString('base64url')
