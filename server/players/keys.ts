import { hkdfSync, randomBytes, webcrypto } from 'node:crypto'
import type { Database } from '../database/database.ts'

/** Keys of one region. Those of another one differ, so its tokens are worth nothing here. */
export interface Keys {
  readonly access: CryptoKey
  readonly refresh: Buffer
  readonly codes: Buffer
}

export async function openKeys(database: Database, regionId: string, setting?: string): Promise<Keys> {
  const secret = setting ?? (await keptSecret(database))
  const key = (use: string) => Buffer.from(hkdfSync('sha256', secret, regionId, use, 32))
  const hmac = { name: 'HMAC', hash: 'SHA-256' }
  const access = await webcrypto.subtle.importKey('raw', key('access'), hmac, false, ['sign', 'verify'])
  return { access, refresh: key('refresh'), codes: key('codes') }
}

async function keptSecret(database: Database): Promise<string> {
  await database.query(`insert into secrets (name, value) values ('tokens', $1) on conflict do nothing`, [
    randomBytes(32).toString('base64url'),
  ])
  const [row] = await database.query<{ value: string }>(`select value from secrets where name = 'tokens'`)
  return row!.value
}
