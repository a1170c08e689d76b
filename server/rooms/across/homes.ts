import { findHome, type Player } from '../../players/players.ts'
import type { Region } from '../../region.ts'
import type { Room, Seat } from '../game/room.ts'

/** Where the account of somebody who sits in a room of this region lies. */
export const homeOf = (region: Region, { home }: Pick<Seat, 'home'>): Region =>
  (home !== undefined && region.all.find(({ id }) => id === home)) || region

/** The same for a room that may be over: they may have moved since. */
export const currentHomeOf = async (region: Region, seat: Pick<Seat, 'home' | 'playerId'>): Promise<Region> =>
  (await findHome(region, seat.playerId)) ?? homeOf(region, seat)

/** Whether the two come from different regions. */
export const isAcross = ({ seats }: Pick<Room, 'seats'>) => seats.some(({ home }) => home !== undefined)

/**
 * Tells a region of somebody who plays against one of its players: a name, a face and a strength. Nobody signs in with
 * that, and no list shows it.
 */
export async function introduce({ database }: Region, player: Player): Promise<void> {
  // Whoever has just moved away comes as a visitor, too: what is left of the account would else go in the middle of the game.
  await database.query(`delete from players where id = $1 and state = 'MOVED'`, [player.id])
  await database.query(
    `insert into players (id, kind, state, display_name, avatar_url, go_rank, rating_val, rated_games, closed_at)
     values ($1, 'FULL', 'VISITOR', $2, $3, $4, $5, $6, now())
     on conflict (id) do update set display_name = excluded.display_name, avatar_url = excluded.avatar_url,
       go_rank = excluded.go_rank, rating_val = excluded.rating_val, rated_games = excluded.rated_games, closed_at = now()
     where players.state = 'VISITOR'`,
    [player.id, player.display_name, player.avatar_url, player.go_rank, player.rating_val, player.rated_games],
  )
}

/** Keeps the player's one seat at home while they play elsewhere. Fails when they sit somewhere already. */
export async function leaveFor(host: Region, { database }: Region, playerId: string, roomId: string): Promise<void> {
  await database.query(
    `insert into rooms (id, state, sequence, game_version, presence_version, host) values ($1, '', 0, 0, 0, $2)`,
    [roomId, host.id],
  )
  await database.query(
    `insert into room_seats (room_id, player_id, is_house, is_open, is_online, epoch)
     values ($1, $2, false, true, false, 0)`,
    [roomId, playerId],
  )
}

/** Gives the seats at home free. Part of the transaction that ends the game. */
export async function comeHome(region: Region, { id, seats }: Room): Promise<void> {
  for (const seat of seats) {
    const home = homeOf(region, seat)
    if (home === region) continue
    await home.database.query('update rooms set closed_at = now() where id = $1 and host is not null', [id])
    await home.database.query('update room_seats set is_open = false where room_id = $1', [id])
  }
}
