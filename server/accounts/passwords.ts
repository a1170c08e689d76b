import { randomBytes, type ScryptOptions, scrypt } from 'node:crypto'
import { promisify } from 'node:util'
import { sameBytes } from './tokens.ts'

const derive = promisify<string, Buffer, number, ScryptOptions, Buffer>(scrypt)
const cost = { N: 2 ** 15, r: 8, p: 3 }

/** The cost stands in the hash, so that it can be raised without locking anybody out. */
export async function hashPassword(password: string): Promise<string> {
  const salt = randomBytes(16)
  const key = await stretch(password, salt, cost)
  return ['scrypt', cost.N, cost.r, cost.p, salt.toString('base64url'), key.toString('base64url')].join('$')
}

/** Takes as long for an account that has no password, or does not exist. */
export async function isPassword(password: string, hash: string | null | undefined): Promise<boolean> {
  const [, N, r, p, salt, key] = (hash ?? (await nobodys())).split('$')
  const given = await stretch(password, Buffer.from(salt!, 'base64url'), { N: Number(N), r: Number(r), p: Number(p) })
  return sameBytes(given, Buffer.from(key!, 'base64url')) && hash != null
}

let nobodysHash: Promise<string> | undefined
function nobodys(): Promise<string> {
  nobodysHash ??= hashPassword(randomBytes(16).toString('base64url'))
  return nobodysHash
}

function stretch(password: string, salt: Buffer, { N, r, p }: typeof cost): Promise<Buffer> {
  return derive(password.normalize('NFKC'), salt, 32, { N, r, p, maxmem: 256 * N * r })
}
