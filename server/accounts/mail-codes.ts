import { createHmac, randomInt } from 'node:crypto'
import type { Region } from '../region.ts'
import { addressKey } from './players.ts'
import { sameBytes } from './tokens.ts'

export type CodePurpose = 'REGISTER' | 'VERIFY' | 'RESET'

const goodForMinutes = 10
const mostTries = 5

function hashCode(region: Region, purpose: CodePurpose, address: string, code: string): string {
  return createHmac('sha256', region.keys.codes).update(`${purpose}:${address}:${code}`).digest('base64url')
}

/** Makes a code that takes the place of an older one; undefined when that was made less than a minute ago. */
export async function makeCode(region: Region, purpose: CodePurpose, email: string): Promise<string | undefined> {
  const address = addressKey(email)
  const code = String(randomInt(1_000_000)).padStart(6, '0')
  const made = await region.database.query(
    `insert into mail_codes (purpose, address, code_hash, expires_at) values ($1, $2, $3, now() + make_interval(mins => $4))
     on conflict (purpose, address) do update
       set code_hash = excluded.code_hash, tries = 0, sent_at = now(), expires_at = excluded.expires_at
       where mail_codes.sent_at < now() - interval '1 minute'
     returning 1`,
    [purpose, address, hashCode(region, purpose, address, code), goodForMinutes],
  )
  return made.length > 0 ? code : undefined
}

/** Spends a code: true once, for the right one. Not for use in a transaction: a refusal would undo the count of tries. */
export async function spendCode(region: Region, purpose: CodePurpose, email: string, code: string): Promise<boolean> {
  const address = addressKey(email)
  const [kept] = await region.database.query<{ code_hash: string }>(
    `update mail_codes set tries = tries + 1
     where purpose = $1 and address = $2 and tries < $3 and expires_at > now() returning code_hash`,
    [purpose, address, mostTries],
  )
  const given = hashCode(region, purpose, address, code.trim())
  if (!kept || !sameBytes(Buffer.from(kept.code_hash), Buffer.from(given))) return false
  const spent = await region.database.query(
    'delete from mail_codes where purpose = $1 and address = $2 and code_hash = $3 returning 1',
    [purpose, address, given],
  )
  return spent.length === 1
}
