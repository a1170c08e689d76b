/*
 * Shows a player the opponent in a room, with results and follow state, and takes praise or a
 * report about them. Both start from the room: the caller must have a seat there, and the other
 * seat names the opponent. The opponent's account may lie in another region, so the profile and
 * their results are read from their home, while the caller's own results come from the caller's.
 * Feedback is written both here and at the opponent's home, and is looked for in all regions.
 */
import { ulid } from '#core/ids.ts'
import { type Context, signedIn } from '../context.ts'
import { findHome } from '../players/players.ts'
import { pointsAt } from '../ranks/points.ts'
import { Refusal } from '../refusal.ts'
import { inAll, type Region } from '../region.ts'
import { currentHomeOf, homeOf } from '../rooms/across/homes.ts'
import { roomsOf } from '../rooms/all.ts'
import { isOver, ownSeat, type Room, refused, type Seat } from '../rooms/game/room.ts'
import { type Known, knownPlayer, types as socialTypes } from './follows.ts'

type InRoom = { readonly roomId: string }

const recentGames = 20
const longestDetail = 1000

/**
 * The caller's seat is checked first, so an outsider is refused before learning whether anybody
 * has joined.
 */
function opponentIn(room: Room, playerId: string): Seat {
  ownSeat(room, playerId)
  const seat = room.seats.find((other) => other.playerId !== playerId)
  if (!seat) throw refused('ROOM_NO_OPPONENT', 'Nobody has joined this room')
  return seat
}

type Outcome = 'WIN' | 'LOSS' | 'DRAW'

/**
 * An empty list gives zeros throughout, so a player without games needs no special case.
 */
function tallyOf(outcomes: readonly Outcome[]) {
  const count = (outcome: Outcome) => outcomes.filter((other) => other === outcome).length
  return { totalGames: outcomes.length, wins: count('WIN'), losses: count('LOSS'), draws: count('DRAW') }
}

/** How somebody's games against people ended, the newest first; against one of them alone, where they are named. */
async function outcomesOf({ database }: Region, playerId: string, against?: string): Promise<readonly Outcome[]> {
  // Games without an outcome stay out of every total. Each record belongs to one player, so its
  // outcome is told from that player's side; the id orders games of the same time, which keeps the
  // recent part stable.
  const games = await database.query<{ outcome: Outcome }>(
    `select outcome from game_records where player_id = $1 and source = 'ROOM' and outcome is not null
       and ($2::text is null or $2 in (black_player_id, white_player_id)) order by played_at desc, id`,
    [playerId, against ?? null],
  )
  return games.map(({ outcome }) => outcome)
}

/** A row of the table `opponent_feedback`. */
interface Feedback {
  readonly id: string
  readonly kind: string
}

/** Beside the game it is gone when the one it speaks of has moved away: it follows the account. */
async function feedbackFrom(region: Region, giverId: string, roomId: string): Promise<Feedback | undefined> {
  // The same feedback can lie in two regions, so the schemas are searched together and one row is
  // enough.
  const [feedback] = await region.database.query<Feedback>(
    `select * from ${inAll(
      region,
      (schema) => `select * from ${schema}.opponent_feedback where giver_id = $1 and room_id = $2`,
    )} as feedback limit 1`,
    [giverId, roomId],
  )
  return feedback
}

export const queries = {
  async inGameOpponentProfile({ roomId }: InRoom, context: Context) {
    const { region } = context
    const { id: playerId } = signedIn(context)
    const room = await roomsOf(region).get(roomId)
    const seat = opponentIn(room, playerId)
    const home = await currentHomeOf(region, seat)
    // Raises USER_NOT_FOUND when the account is closed there, so the profile fails as a whole
    // instead of coming back half empty.
    const player = await knownPlayer(home, playerId, seat.playerId)
    // Read from the caller's records, so a win in headToHead is the caller's win over this
    // opponent.
    const mine = await outcomesOf(homeOf(region, ownSeat(room, playerId)), playerId, seat.playerId)
    const about = { player, seat, home, headToHead: tallyOf(mine) }
    // Records belong to people: of the server's own players none are kept.
    if (seat.isHouse) return about
    // Without a second player named, this covers all their games against people, not only those
    // with the caller.
    const theirs = await outcomesOf(home, seat.playerId)
    const { totalGames: gamesPlayed, wins, losses, draws } = tallyOf(theirs)
    // The outcomes come newest first, so the first twenty are the latest; a shorter list is taken
    // whole.
    const recent = theirs.slice(0, recentGames)
    // Draws count in the divisor: five wins, two losses and a draw give 5 / 8 = 0.625. Without
    // games the rate is 0, as the division would give NaN.
    return {
      ...about,
      gamesPlayed,
      wins,
      losses,
      draws,
      winRate: gamesPlayed > 0 ? wins / gamesPlayed : 0,
      recentRecord: { ...tallyOf(recent), outcomes: recent },
    }
  },

  async opponentFeedback({ roomId }: InRoom, context: Context) {
    const { id: playerId } = signedIn(context)
    // Asked for the refusal only: somebody without a seat in the room gets no answer about it.
    ownSeat(await roomsOf(context.region).get(roomId), playerId)
    return feedbackFrom(context.region, playerId, roomId)
  },
}

interface NewFeedback extends InRoom {
  readonly kind: 'PRAISE' | 'REPORT'
  /**
   * Kept for a REPORT only, where a missing one is stored as OTHER; praise is stored without
   * reason or detail.
   */
  readonly reason?: string | null
  readonly detail?: string | null
}

export const mutations = {
  async submitOpponentFeedback({ input }: { input: NewFeedback }, context: Context) {
    const { region } = context
    const { id: playerId } = signedIn(context)
    const { roomId, kind, reason } = input
    // Missing, empty and blank details all become null, so the length check and the table have one
    // form of "nothing" to deal with.
    const detail = input.detail?.trim() || null
    const room = await roomsOf(region).get(roomId)
    const opponent = opponentIn(room, playerId)
    if (opponent.isHouse || room.presentation) throw refused('FEEDBACK_NOT_ALLOWED', 'Nobody is behind this opponent')
    const home = await findHome(region, opponent.playerId)
    if (!home) throw refused('FEEDBACK_NOT_ALLOWED', 'This opponent is gone')
    // A report may be sent while the game is still going on; only praise has to wait for its end.
    if (kind === 'PRAISE' && !isOver(room)) throw refused('FEEDBACK_TOO_EARLY', 'Praise comes after the game')
    if (detail && detail.length > longestDetail) throw new Refusal('TEXT_TOO_LONG', 'This report is too long')
    // The order must match the placeholders $1 to $8 of the insert below. The last value records
    // how the game stood at this moment, since the room may change afterwards; before the end,
    // result and reason are undefined and drop out of the JSON.
    const values = [
      ulid(),
      opponent.playerId,
      playerId,
      roomId,
      kind,
      kind === 'REPORT' ? (reason ?? 'OTHER') : null,
      kind === 'REPORT' ? detail : null,
      JSON.stringify({
        status: room.status,
        moves: room.moves.length,
        isOver: isOver(room),
        result: room.end?.result,
        reason: room.end?.reason,
      }),
    ]
    // The Set holds a region once, so for an opponent who lives here the loop runs a single time.
    await region.database.transaction(async () => {
      // It stands with the account that it speaks of, and beside the game as long as they are known there.
      for (const { database } of new Set([region, home])) {
        // Selecting from `players` makes the insert depend on the account: where the region has no
        // row for the opponent, nothing is written and nothing fails. A second feedback by the
        // same giver on the same room is passed over silently.
        await database.query(
          `insert into opponent_feedback (id, player_id, giver_id, room_id, kind, reason, detail, game)
           select $1, id, $3, $4, $5, $6, $7, $8::jsonb from players where id = $2 on conflict (room_id, giver_id) do nothing`,
          values,
        )
      }
    })
    // Sent again, or from another device: the first one stands.
    return feedbackFrom(region, playerId, roomId)
  },
}

/**
 * What the resolvers below need of a profile: the account as the caller sees it, the seat in this
 * room and the region that the account was read from.
 */
interface Opponent {
  readonly player: Known
  readonly seat: Seat
  readonly home: Region
}

/**
 * The same resolvers as in other lists of players, so that follow state, title and the basic rule
 * for following cannot differ here.
 */
const { PlayerSummary } = socialTypes

export const types = {
  OpponentProfile: {
    userId: ({ player }: Opponent) => player.id,
    displayName: ({ player }: Opponent) => player.display_name,
    avatarUrl: ({ player }: Opponent) => player.avatar_url,
    goRank: ({ player }: Opponent) => player.go_rank,
    seatColor: ({ seat }: Opponent) => (seat.color === 'black' ? 'BLACK' : 'WHITE'),
    followState: ({ player }: Opponent) => PlayerSummary.followState(player),
    // People follow each other inside a region.
    canFollow: ({ player, seat, home }: Opponent, _: unknown, { region }: Context) =>
      seat.home === undefined && home === region && PlayerSummary.canFollow(player),
    // A player without a rank gets that empty rank back instead of a number, so no rating is shown
    // for somebody who has none yet; the points below do likewise.
    ratingVal: ({ player }: Opponent) => player.go_rank && Math.round(player.rating_val),
    rankPoints: ({ player }: Opponent) => player.go_rank && pointsAt(player.rating_val),
    // `player` carries the home that knownPlayer added, so the title is looked up there and not in
    // the caller's region.
    title: ({ player }: Opponent, _: unknown, context: Context) => PlayerSummary.title(player, _, context),
  },
}
