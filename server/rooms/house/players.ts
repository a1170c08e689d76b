import { housePlayers, robotAvatarAsset } from '#core/house-players.ts'
import { rankIndex } from '#core/rating/ranks.ts'
import type { Player } from '../../players/players.ts'
import { valueOfRank } from '../../ranks/points.ts'
import type { Region } from '../../region.ts'

/** Makes the accounts of the server's own players, or brings them up to date. */
export async function makeHousePlayers({ database }: Region): Promise<void> {
  await database.query(
    `insert into players (id, kind, display_name, avatar_url, go_rank, rank_version, rating_val)
     select id, 'FULL', name, picture, rank, 1, value
     from unnest($1::text[], $2::text[], $3::text[], $4::text[], $5::float8[]) as house (id, name, picture, rank, value)
     on conflict (id) do update set display_name = excluded.display_name, avatar_url = excluded.avatar_url,
       go_rank = excluded.go_rank, rating_val = excluded.rating_val`,
    [
      housePlayers.map(({ id }) => id),
      housePlayers.map(({ name }) => name),
      housePlayers.map(({ id }) => `/${robotAvatarAsset(id)}`),
      housePlayers.map(({ rank }) => rank),
      housePlayers.map(({ rank }) => valueOfRank(rank)),
    ],
  )
}

/** Games that one engine thread can play at the pace of people. */
const gamesPerThread = 6

/** While more than half of them play, no network may have more than so many; those around it twice and four times that. */
const gamesPerNetwork = 2

/** The server's own players who could sit down now, and who keeps them busy. Who lets a game sleep keeps nobody. */
export class FreeHousePlayers {
  private constructor(
    private readonly most: number,
    private readonly taken: string[],
  ) {}

  static async count({ database, engines }: Region): Promise<FreeHousePlayers> {
    const games = await database.query<{ house_networks: string | null }>(
      `select house_networks from room_seats join rooms on rooms.id = room_id
       where is_house and is_open and played_at > now() - interval '1 minute'`,
    )
    return new FreeHousePlayers(
      engines.limit * gamesPerThread,
      games.map((game) => game.house_networks ?? ''),
    )
  }

  /** Takes one for whoever calls from these networks, if there is one. */
  take(networks: string): boolean {
    const isFree = this.taken.length < this.most && (this.taken.length < this.most / 2 || !this.hasMany(networks))
    if (isFree) this.taken.push(networks)
    return isFree
  }

  /**
   * Takes one beyond the share of these networks, as a class behind one address needs it. One stays free for each of the
   * others who wait and have a right to it, and one for whoever comes next.
   */
  takeRest(networks: string, waiting: readonly string[]): boolean {
    const others = waiting.filter((other) => !this.hasMany(other)).length
    const isFree = this.taken.length + others + 1 < this.most
    if (isFree) this.taken.push(networks)
    return isFree
  }

  private hasMany(networks: string): boolean {
    const groups = networks.split(' ')
    return groups.some((group, index) => {
      const share = gamesPerNetwork * 2 ** (groups.length - 1 - index)
      return this.taken.filter((other) => other.split(' ').includes(group)).length >= share
    })
  }
}

/** Notes for whom one of the server's players sits in a room. */
export const keepHouseNetworks = ({ database }: Region, roomId: string, networks: string | null) =>
  database.query('update rooms set house_networks = $2 where id = $1', [roomId, networks])

/** Nobody plays a ranked game against somebody further away. */
const furthest = 2

/** One of the server's players of this rank; a neighbour while that one plays. */
export async function housePlayerFor({ database }: Region, rank: string | null): Promise<Player> {
  const wanted = rankIndex(rank) ?? 12
  const ids = housePlayers.map(({ id }) => id)
  const rows = await database.query<Player & { games: number }>(
    `select players.*, (select count(*) from room_seats where player_id = players.id and is_open) as games
     from players where id = any($1::text[])`,
    [ids],
  )
  const distance = (player: Player) => Math.abs((rankIndex(player.go_rank) ?? 0) - wanted)
  const least = Math.min(...rows.map(distance))
  const near = rows.filter((player) => distance(player) <= Math.max(furthest, least))
  return near.sort((a, b) => a.games - b.games || distance(a) - distance(b))[0]!
}
