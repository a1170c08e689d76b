import { createHash } from 'node:crypto'
import { Refusal } from './refusal.ts'
import type { Region } from './region.ts'

interface Command {
  readonly playerId: string
  /** The idempotency key that came with the command. Older apps send some commands without one: those just happen. */
  readonly key: string | null | undefined
  /** What the command asks for. The same key with something else is a mistake of the caller. */
  readonly input: unknown
}

/** The longest of the app's own has 75 characters. */
const longestKey = 100

/** A name that a device gives to what it sends, so that the same once more is the same. All of them are kept. */
export function readKey(key: unknown): string {
  if (typeof key === 'string' && key && key.length <= longestKey) return key
  throw new Refusal('INVALID_REQUEST', 'This is no idempotency key')
}

const digestOf = (input: unknown) => createHash('sha256').update(JSON.stringify(input)).digest('base64url')

/**
 * Does the work once, however often the command arrives: a repeated one gets the first answer. All of it is one
 * transaction, so a refusal leaves nothing behind and the same key may try again.
 */
export async function once<T>(region: Region, { playerId, key: given, input }: Command, work: () => Promise<T>) {
  if (given == null) return { answer: await region.database.transaction(work), replayed: false }
  const key = readKey(given)
  const { database } = region
  const digest = digestOf(input)
  return database.transaction(async (): Promise<{ answer: T; replayed: boolean }> => {
    await database.hold(`${playerId}:${key}`)
    const [made] = await database.query<{ digest: string; answer: T }>(
      'select digest, answer from commands where player_id = $1 and key = $2',
      [playerId, key],
    )
    if (made) {
      if (made.digest === digest) return { answer: made.answer, replayed: true }
      throw new Refusal('IDEMPOTENCY_CONFLICT', 'This key belongs to another command', { httpStatus: 409 })
    }
    const answer = await work()
    await database.query('insert into commands (player_id, key, digest, answer) values ($1, $2, $3, $4)', [
      playerId,
      key,
      digest,
      JSON.stringify(answer),
    ])
    return { answer, replayed: false }
  })
}

/**
 * The same for a command that comes without a key: asked for again within some minutes, by the same player and in the same
 * words, it is the first one, whose answer was lost.
 */
export function onceLately<T>(region: Region, playerId: string, input: unknown, work: () => Promise<T>): Promise<T> {
  const { database } = region
  const key = digestOf(input)
  return database.transaction(async () => {
    await database.query(
      `delete from commands where player_id = $1 and key = $2 and made_at < now() - interval '5 minutes'`,
      [playerId, key],
    )
    return (await once(region, { playerId, key, input }, work)).answer
  })
}
