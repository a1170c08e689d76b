import { getPlayer } from '../accounts/players.ts'
import { type Context, signedIn } from '../context.ts'
import { wornTitle } from '../ranks/titles/titles.ts'
import { Refusal } from '../refusal.ts'
import type { Region } from '../region.ts'
import { roomsOf } from '../rooms/all.ts'
import { ownSeat } from '../rooms/game/room.ts'

export const mutations = {
  async followRoomOpponent({ roomId }: { roomId: string }, context: Context) {
    const { region } = context
    const { id: playerId } = signedIn(context)
    const room = await roomsOf(region).get(roomId)
    ownSeat(room, playerId)
    const opponent = room.seats.find((seat) => seat.playerId !== playerId)
    if (!opponent) throw new Refusal('ROOM_NO_OPPONENT', 'Nobody has joined this room', { httpStatus: 409 })
    await region.database.query('insert into follows (player_id, followed_id) values ($1, $2) on conflict do nothing', [
      playerId,
      opponent.playerId,
    ])
    return { target: await summaryFor(region, playerId, opponent.playerId) }
  },
}

/** One player as another sees them. */
async function summaryFor(region: Region, viewerId: string, playerId: string) {
  const player = await getPlayer(region, playerId)
  return {
    userId: player.id,
    displayName: player.display_name,
    avatarUrl: player.avatar_url,
    goRank: player.go_rank,
    title: await wornTitle(region, player.worn_award),
    followState: await followState(region, viewerId, playerId),
    canFollow: viewerId !== playerId,
  }
}

async function followState({ database }: Region, viewerId: string, playerId: string) {
  const ties = await database.query<{ player_id: string }>(
    `select player_id from follows
     where (player_id = $1 and followed_id = $2) or (player_id = $2 and followed_id = $1)`,
    [viewerId, playerId],
  )
  if (ties.length === 2) return 'MUTUAL'
  if (ties.length === 0) return 'NONE'
  return ties[0]!.player_id === viewerId ? 'FOLLOWING' : 'FOLLOWS_YOU'
}

/** How many players somebody follows and is followed by. */
export async function countFollows({ database }: Region, playerId: string): Promise<number> {
  const [row] = await database.query<{ count: number }>(
    'select count(*)::integer as count from follows where player_id = $1 or followed_id = $1',
    [playerId],
  )
  return row!.count
}
