/*
 * Stores who follows whom as rows of `follows` in a region's database and answers GraphQL requests
 * about it. One select yields a player's row together with the viewer's id and both directions of
 * the relation, and the resolvers in `types` derive the follow state from that row alone.
 * Following starts from a user id, a room or a game record; each way checks the acquaintance in
 * its own manner and then ends in `follow`, which inserts the row, notifies the other player and
 * reads the relation afresh.
 */
import { type Context, signedIn } from '../context.ts'
import { notify } from '../notifications/notifications.ts'
import { pageSize } from '../paging.ts'
import { findHome, type Player } from '../players/players.ts'
import { wornTitle } from '../ranks/titles/titles.ts'
import { ownRecord } from '../records/records.ts'
import { Refusal } from '../refusal.ts'
import type { Region } from '../region.ts'
import { isAcross } from '../rooms/across/homes.ts'
import { roomsOf } from '../rooms/all.ts'
import { ownSeat } from '../rooms/game/room.ts'

/** A player, and how they stand to the one who asks. */
export interface Known extends Player {
  /** Where the account lies; in a list of this region's players it is left out. */
  readonly home?: Region
  /**
   * Travels with the row so that canFollow can recognise the viewer's own entry without looking up
   * who is signed in.
   */
  readonly viewer_id: string
  readonly is_followed: boolean
  readonly follows_viewer: boolean
}

/** Selects the viewer `$1` has of others. Whoever has closed their account is nobody's to see. */
const known = `select others.*, $1::text as viewer_id,
    exists (select 1 from follows where player_id = $1 and followed_id = others.id) as is_followed,
    exists (select 1 from follows where player_id = others.id and followed_id = $1) as follows_viewer`
const isVisitor = `others.state = 'VISITOR'`
/**
 * Both conditions speak of the alias `others`, so they fit only into a query that gives the
 * players table this name.
 */
const isSeen = `others.kind = 'FULL' and others.state in ('ACTIVE', 'TRANSFERRING')`

/** One player as another sees them. */
export async function knownPlayer(home: Region, viewerId: string, playerId: string, isFound = isSeen): Promise<Known> {
  // `isFound` becomes part of the SQL text, so it must be one of this module's constants and never
  // something from a request. The parentheses keep an `or` inside it from escaping the condition
  // on the id.
  const [player] = await home.database.query<Known>(
    `${known} from players as others where others.id = $2 and (${isFound})`,
    [viewerId, playerId],
  )
  // The home goes along because the title has to be looked up where the account lies.
  if (player) return { ...player, home }
  throw new Refusal('USER_NOT_FOUND', 'There is no such player', { httpStatus: 404 })
}

/**
 * Seen from the viewer's side: if Ann follows Bob and he does not follow her, she gets FOLLOWING
 * for him and he gets FOLLOWS_YOU for her.
 */
function followState({ is_followed: isFollowed, follows_viewer: followsViewer }: Known) {
  if (isFollowed) return followsViewer ? 'MUTUAL' : 'FOLLOWING'
  return followsViewer ? 'FOLLOWS_YOU' : 'NONE'
}

/**
 * `place` is the cursor of this row: the time of following, a space and the player's id.
 */
type Connection = Known & { readonly followed_at: Date; readonly place: string }

export const queries = {
  /** Of an opponent from another region this one knows a name, a face and a rank. */
  async publicPlayerProfile({ userId }: { userId: string }, context: Context) {
    const { region } = context
    const { id } = signedIn(context)
    // Where no home is found the search goes on in this region, and ends with a visitor's row or
    // with USER_NOT_FOUND.
    const home = (await findHome(region, userId)) ?? region
    // So it does of one who has moved there since.
    if (home !== region && (await haveMet(region, id, userId))) {
      // The account is an ordinary one in its own region; overwriting the state here makes
      // canFollow answer false.
      return { ...(await knownPlayer(home, id, userId)), state: 'VISITOR' }
    }
    return knownPlayer(region, id, userId, `${isSeen} or ${isVisitor}`)
  },

  async socialConnections(
    { direction, first, after }: { direction: 'FOLLOWING' | 'FOLLOWERS'; first?: number; after?: string },
    context: Context,
  ) {
    const { database } = context.region
    const { id } = signedIn(context)
    // For FOLLOWING the viewer stands in `player_id` and the others in `followed_id`; for
    // FOLLOWERS it is the reverse. Only these literals get into the SQL text.
    const [mine, theirs] =
      direction === 'FOLLOWING' ? ['player_id', 'followed_id'] : (['followed_id', 'player_id'] as const)
    // The count and the page share this part, so totalCount leaves out the same closed accounts as
    // the list and does not shrink with the cursor.
    const list = `from follows as ties join players as others on others.id = ties.${theirs}
      where ties.${mine} = $1 and ${isSeen}`
    const size = pageSize(first, 50)
    // A missing or malformed cursor leaves both parts undefined, and a time that cannot be parsed
    // becomes null below instead of failing in the cast. In either case the list begins at its
    // start.
    const [, since, last] = /^(\S+) (\S+)$/.exec(after ?? '') ?? []
    const [all] = await database.query<{ count: number }>(`select count(*)::integer as count ${list}`, [id])
    // The time is written out by the database with microseconds, since a JavaScript Date keeps
    // only milliseconds and a rounded cursor could repeat or skip rows. The id decides between
    // equal times, and the comparison uses the same pair as the order.
    const rows = await database.query<Connection>(
      `${known}, ties.followed_at,
         to_char(ties.followed_at at time zone 'UTC', 'YYYY-MM-DD"T"HH24:MI:SS.US"Z"') || ' ' || others.id as place
       ${list} and ($2::timestamptz is null or (ties.followed_at, others.id) < ($2, $3))
       order by ties.followed_at desc, others.id desc limit $4`,
      [id, since && !Number.isNaN(Date.parse(since)) ? since : null, last ?? null, size + 1],
    )
    // One row more than the page was fetched to learn whether anything follows. With a size of 2
    // and three followers, two are returned and the second one's place is the cursor, as the next
    // page takes only what lies strictly behind it.
    return {
      nodes: rows.slice(0, size),
      totalCount: all!.count,
      nextCursor: rows.length > size ? rows[size - 1]!.place : undefined,
    }
  },
}

export const mutations = {
  async followUser({ userId }: { userId: string }, context: Context) {
    const { region } = context
    const { id } = signedIn(context)
    const other = await knownPlayer(region, id, userId)
    // Any existing tie will do in place of a common game: already following them, or being
    // followed by them.
    if (followState(other) === 'NONE' && !(await haveMet(region, id, userId))) {
      throw new Refusal('FOLLOW_NOT_ALLOWED', 'You have not played each other yet', { httpStatus: 403 })
    }
    return follow(region, id, userId)
  },

  async unfollowUser({ userId }: { userId: string }, context: Context) {
    const { region } = context
    const { id } = signedIn(context)
    // Deleting a row that is not there is no error, so unfollowing twice gives the same answer.
    // The relation is read afterwards and therefore shows the new state.
    await region.database.query('delete from follows where player_id = $1 and followed_id = $2', [id, userId])
    return { target: await knownPlayer(region, id, userId) }
  },

  async followRoomOpponent({ roomId }: { roomId: string }, context: Context) {
    const { region } = context
    const { id } = signedIn(context)
    const room = await roomsOf(region).get(roomId)
    // Called for its refusal alone: who has no seat here may not learn or follow who plays.
    ownSeat(room, id)
    const opponent = room.seats.find((seat) => seat.playerId !== id)
    if (!opponent) throw new Refusal('ROOM_NO_OPPONENT', 'Nobody has joined this room', { httpStatus: 409 })
    // A visitor's row is not among those `follow` accepts, so without this check the answer would
    // be that there is no such player.
    if (isAcross(room)) throw new Refusal('FOLLOW_NOT_ALLOWED', 'They are in another region', { httpStatus: 403 })
    return follow(region, id, opponent.playerId)
  },

  async followGameRecordOpponent({ recordId }: { recordId: string }, context: Context) {
    const { id } = signedIn(context)
    const record = await ownRecord(context, recordId)
    // Either side of a record may lack a player's id, and such a side is passed over.
    const opponent = [record.black_player_id, record.white_player_id].find((player) => player && player !== id)
    // Records from elsewhere may name whom they like.
    if (!opponent || record.source !== 'ROOM') {
      throw new Refusal('GAME_RECORD_NO_OPPONENT', 'Nobody of this game can be followed', { httpStatus: 409 })
    }
    return follow(context.region, id, opponent)
  },
}

/**
 * Looks only through the records kept for `playerId`, and counts those of games played in a room
 * here.
 */
async function haveMet({ database }: Region, playerId: string, otherId: string): Promise<boolean> {
  const games = await database.query(
    `select 1 from game_records where player_id = $1 and source = 'ROOM' and $2 in (black_player_id, white_player_id)
     limit 1`,
    [playerId, otherId],
  )
  return games.length > 0
}

async function follow(region: Region, playerId: string, otherId: string) {
  // The result is dropped; the call is there to refuse an account that is closed or unknown before
  // anything is written.
  await knownPlayer(region, playerId, otherId)
  if (playerId === otherId) throw new Refusal('FOLLOW_NOT_ALLOWED', 'This is you', { httpStatus: 403 })
  // The row and the notification belong together: if notify throws, the follow must not remain
  // without its word.
  await region.database.transaction(async () => {
    const begun = await region.database.query(
      'insert into follows (player_id, followed_id) values ($1, $2) on conflict do nothing returning 1',
      [playerId, otherId],
    )
    // `returning` yields a row only for a real insertion, so a repeated request notifies nobody.
    if (begun.length > 0) await notify(region, otherId, { type: 'FOLLOWED', subject: playerId, otherId: playerId })
  })
  return { target: await knownPlayer(region, playerId, otherId) }
}

export const types = {
  PlayerSummary: {
    userId: ({ id }: Known) => id,
    title: ({ worn_award: award, home }: Known, _: unknown, { region }: Context) => wornTitle(home ?? region, award),
    followState,
    // Rules out oneself and visitors, no more; whether the two have met is asked when the follow
    // is requested.
    canFollow: ({ id, viewer_id: viewerId, state }: Known) => id !== viewerId && state !== 'VISITOR',
  },
  Connection: {
    state: followState,
    // A connection is itself the player's row with two more columns, so the same object serves as
    // its user.
    user: (connection: Connection) => connection,
  },
}

/** How many players somebody follows and is followed by. */
export async function countFollows({ database }: Region, playerId: string): Promise<number> {
  // Both directions are counted as rows, so two players who follow each other count as two for
  // either of them.
  const [row] = await database.query<{ count: number }>(
    'select count(*)::integer as count from follows where player_id = $1 or followed_id = $1',
    [playerId],
  )
  return row!.count
}
