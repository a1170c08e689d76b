import { createHmac, randomBytes } from 'node:crypto'
import type { Client } from '../../context.ts'
import { addressKey } from '../../players/players.ts'
import { sameBytes } from '../../players/tokens.ts'
import type { Region } from '../../region.ts'

/** What a code is for. It is good only for who asked for it: a device, or a signed-in player. */
export interface CodeUse {
  readonly purpose: 'REGISTER' | 'VERIFY' | 'RESET' | 'RESET_AGAIN'
  readonly email: string
  readonly asker: string
}

/** How a device that nobody has signed in on is told from others. */
export const askerOf = ({ deviceId, address }: Client) => deviceId ?? address

const goodForMinutes = 10
const mostTries = 5

const placeOf = ({ purpose, email, asker }: CodeUse) => [purpose, addressKey(email), asker]

function hashCode(region: Region, { purpose, email }: CodeUse, code: string): string {
  return createHmac('sha256', region.keys.codes)
    .update(`${purpose}:${addressKey(email)}:${code.trim()}`)
    .digest('base64url')
}

/** Only who has the region's key can tell the code from the seed. */
function codeFrom(region: Region, seed: string): string {
  const digest = createHmac('sha256', region.keys.codes).update(`code:${seed}`).digest()
  return String(digest.readUIntBE(0, 6) % 1_000_000).padStart(6, '0')
}

/**
 * Makes a code; undefined when the last one was made less than a minute ago. While that is good it is made again: mails
 * may be slow, and each holds a code that opens.
 */
export async function makeCode(region: Region, use: CodeUse): Promise<string | undefined> {
  const [last] = await region.database.query<{ seed: string | null; code_hash: string }>(
    `select seed, code_hash from mail_codes
     where purpose = $1 and address = $2 and asker = $3 and expires_at > now()`,
    placeOf(use),
  )
  // A server of an older version writes another code beside the seed.
  const isGood = last?.seed && hashCode(region, use, codeFrom(region, last.seed)) === last.code_hash
  const seed = isGood ? last.seed! : randomBytes(16).toString('base64url')
  const code = codeFrom(region, seed)
  return (await keepCode(region, use, code, seed)) ? code : undefined
}

/** Makes a given code good, in the place of an older one; false when that was made less than a minute ago. */
export async function keepCode(region: Region, use: CodeUse, code: string, seed?: string): Promise<boolean> {
  const kept = await region.database.query(
    `insert into mail_codes (purpose, address, asker, code_hash, expires_at, seed)
     values ($1, $2, $3, $4, now() + make_interval(mins => $5), $6)
     on conflict (purpose, address, asker) do update set code_hash = excluded.code_hash, seed = excluded.seed,
         tries = 0, sent_at = now(), expires_at = excluded.expires_at
       where mail_codes.sent_at < now() - interval '1 minute'
     returning 1`,
    [...placeOf(use), hashCode(region, use, code), goodForMinutes, seed ?? null],
  )
  return kept.length > 0
}

/** Whether it is the right code. Not for use in a transaction: a refusal would undo the count of tries. */
export async function tryCode(region: Region, use: CodeUse, code: string): Promise<boolean> {
  const [kept] = await region.database.query<{ code_hash: string }>(
    `update mail_codes set tries = tries + 1
     where purpose = $1 and address = $2 and asker = $3 and tries < $4 and expires_at > now() returning code_hash`,
    [...placeOf(use), mostTries],
  )
  return kept !== undefined && sameBytes(Buffer.from(kept.code_hash), Buffer.from(hashCode(region, use, code)))
}

/** Takes the right code away: true for the first who does. */
export async function takeCode(region: Region, use: CodeUse, code: string): Promise<boolean> {
  const taken = await region.database.query(
    'delete from mail_codes where purpose = $1 and address = $2 and asker = $3 and code_hash = $4 returning 1',
    [...placeOf(use), hashCode(region, use, code)],
  )
  return taken.length === 1
}

/** Spends a code: true once, for the right one. Not for use in a transaction either. */
export const spendCode = async (region: Region, use: CodeUse, code: string): Promise<boolean> =>
  (await tryCode(region, use, code)) && takeCode(region, use, code)
