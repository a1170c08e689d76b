import { randomBytes } from 'node:crypto'
import { ulid } from '#core/ids.ts'
import { sharedGamePath } from '#core/net/web-origin.ts'
import { once } from '../commands.ts'
import { type Context, signedIn } from '../context.ts'
import { passDoor, passDoorFrom } from '../players/limits.ts'
import { Refusal } from '../refusal.ts'
import { originOf } from '../regions/regions.ts'
import { type GameRecord, ownRecord } from './records.ts'

interface Wish {
  readonly recordId: string
  readonly kind: 'GAME_RECORD'
  readonly scopes: readonly 'SUMMARY'[]
  readonly idempotencyKey: string
}

const daysShown = 90

export const queries = {
  async sharedGame({ token }: { token: string }, { region, client }: Context): Promise<GameRecord> {
    await passDoorFrom(region, 'sharedGame', client)
    // The page may have been opened in any region.
    for (const { database } of region.all) {
      const [game] = await database.query<GameRecord>(
        `select game.* from game_shares share
         join game_records game on game.player_id = share.player_id and game.id = share.record_id
         where token = $1 and expires_at > now() and 'SUMMARY' = any(scopes)`,
        [token],
      )
      if (game) return game
    }
    throw new Refusal('GAME_SHARE_NOT_FOUND', 'This game is no longer shown', { httpStatus: 404 })
  },
}

export const mutations = {
  async createGameShare({ input }: { input: Wish }, context: Context) {
    const { region, client } = context
    const { id: playerId } = signedIn(context)
    const { idempotencyKey: key, recordId, kind, scopes } = input
    if (scopes.length === 0) throw new Refusal('VALIDATION_FAILED', 'A share has to show something')
    await ownRecord(context, recordId)
    await passDoor(region, 'share', playerId)
    const { answer } = await once(region, { playerId, key, input }, async () => {
      const [share] = await region.database.query<{ id: string; token: string; expires_at: Date }>(
        `insert into game_shares (id, token, player_id, record_id, scopes, expires_at)
         values ($1, $2, $3, $4, $5, now() + make_interval(days => $6)) returning id, token, expires_at`,
        // Short, so that the squares of a QR code stay large, and still nobody guesses it.
        [ulid(), randomBytes(12).toString('base64url'), playerId, recordId, scopes, daysShown],
      )
      return { id: share!.id, token: share!.token, expiresAt: share!.expires_at.toISOString() }
    })
    const shortUrl = originOf(region, client) + sharedGamePath(answer.token)
    return { ...answer, expiresAt: new Date(answer.expiresAt), kind, shortUrl }
  },
}
