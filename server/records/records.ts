import { type Context, signedIn } from '../context.ts'
import { pageSize } from '../paging.ts'
import { Refusal } from '../refusal.ts'
import type { Region } from '../region.ts'

export type RecordSource = 'ROOM' | 'COACH' | 'TRAINING' | 'UPLOAD'

/** What is kept of a finished game. */
export interface NewRecord {
  /** The same game again changes what was kept of it. */
  readonly id: string
  readonly source: RecordSource
  readonly boardSize: number
  /** By its wire name. */
  readonly rules: string
  readonly komi: number
  readonly blackPlayer?: string | null
  /** Missing for a coach, an engine, or somebody from elsewhere. */
  readonly blackPlayerId?: string
  readonly whitePlayer?: string | null
  readonly whitePlayerId?: string
  /** As SGF writes it: B+R, W+3.5, 0. */
  readonly result?: string
  readonly finishReason?: string
  readonly moveCount: number
  readonly sgf: string
  readonly metadata?: object
  readonly playedAt: Date
}

/** A row of the table `game_records`. */
export interface GameRecord {
  readonly player_id: string
  readonly id: string
  readonly source: RecordSource
  readonly presentation_kind: string
  readonly board_size: number
  readonly rules: string
  readonly komi: number
  readonly black_player: string | null
  readonly black_player_id: string | null
  readonly white_player: string | null
  readonly white_player_id: string | null
  readonly result: string | null
  readonly finish_reason: string | null
  readonly outcome: 'WIN' | 'LOSS' | 'DRAW' | null
  readonly move_count: number
  readonly sgf: string
  readonly metadata: Readonly<Record<string, unknown>> | null
  readonly played_at: Date
  readonly created_at: Date
}

/** Keeps a finished game for these players, each a copy. Takes part in the transaction around it. */
export async function keepRecord({ database }: Region, record: NewRecord, playerIds: readonly string[]): Promise<void> {
  for (const playerId of playerIds) {
    await database.query(
      `insert into game_records (player_id, id, source, board_size, rules, komi, black_player, black_player_id,
         white_player, white_player_id, result, finish_reason, outcome, move_count, sgf, metadata, played_at)
       values ($1, $2, $3, $4, $5, $6, $7, $8, $9, $10, $11, $12, $13, $14, $15, $16, $17)
       on conflict (player_id, id) do update set (source, board_size, rules, komi, black_player, black_player_id,
         white_player, white_player_id, result, finish_reason, outcome, move_count, sgf, metadata, played_at)
       = (excluded.source, excluded.board_size, excluded.rules, excluded.komi, excluded.black_player,
         excluded.black_player_id, excluded.white_player, excluded.white_player_id, excluded.result,
         excluded.finish_reason, excluded.outcome, excluded.move_count, excluded.sgf, excluded.metadata,
         excluded.played_at)
       -- Other ids come from devices: none of them may take the place of a game against a person.
       where game_records.source <> 'ROOM' or excluded.source = 'ROOM'`,
      [
        playerId,
        record.id,
        record.source,
        record.boardSize,
        record.rules,
        record.komi,
        record.blackPlayer ?? null,
        record.blackPlayerId ?? null,
        record.whitePlayer ?? null,
        record.whitePlayerId ?? null,
        record.result ?? null,
        record.finishReason ?? null,
        outcomeFor(playerId, record),
        record.moveCount,
        record.sgf,
        record.metadata ? JSON.stringify(record.metadata) : null,
        record.playedAt,
      ],
    )
  }
}

/** Nothing for somebody who keeps a game of others, or one that has no result. */
function outcomeFor(playerId: string, { blackPlayerId, whitePlayerId, result = '' }: NewRecord) {
  const letter = playerId === blackPlayerId ? 'B' : playerId === whitePlayerId ? 'W' : undefined
  if (!letter || result === '') return null
  if (/^[BW]\+/.test(result)) return result.startsWith(letter) ? 'WIN' : 'LOSS'
  return 'DRAW'
}

/** One record of the player's own. */
export async function findRecord({ database }: Region, playerId: string, id: string): Promise<GameRecord | undefined> {
  const [record] = await database.query<GameRecord>('select * from game_records where player_id = $1 and id = $2', [
    playerId,
    id,
  ])
  return record
}

/** The player's records, newest first; with `after` only those that follow that one. */
export function recordsOf(
  { database }: Region,
  playerId: string,
  { most, after }: { most: number; after?: string | null | undefined },
): Promise<GameRecord[]> {
  return database.query<GameRecord>(
    `select game.* from game_records game left join game_records known on known.player_id = $1 and known.id = $2
     where game.player_id = $1 and ($2::text is null or game.played_at < known.played_at
       or (game.played_at = known.played_at and game.id > known.id))
     order by game.played_at desc, game.id limit $3`,
    [playerId, after ?? null, most],
  )
}

/** A record of the player who asks. Others are not even told whether it is there. */
export async function ownRecord(context: Context, id: string): Promise<GameRecord> {
  const record = await findRecord(context.region, signedIn(context).id, id)
  if (record) return record
  throw new Refusal('GAME_RECORD_NOT_FOUND', 'There is no such game among yours', { httpStatus: 404 })
}

/** Some years of games, for most people: what an app gets that asks for no part of the list. */
const mostListed = 500

export const queries = {
  gameRecords: ({ first, after }: { first?: number | null; after?: string | null }, context: Context) =>
    recordsOf(context.region, signedIn(context).id, { most: first ? pageSize(first) : mostListed, after }),
  gameRecord: ({ id }: { id: string }, context: Context) => ownRecord(context, id),
  appReviewWorkspaceEnabled: () => true,
}
