import { type Context, signedIn } from '../context.ts'
import { getPlayer } from '../players/players.ts'
import { strengthOf } from '../ranks/strength.ts'
import type { Region } from '../region.ts'
import { currentHomeOf, homeOf } from '../rooms/across/homes.ts'
import { roomsOf } from '../rooms/all.ts'
import { ownSeat, type Seat } from '../rooms/game/room.ts'
import { radarOf, stylesOf, unknownStyle } from './radar.ts'

const styleOf = async (region: Region, playerId: string) => radarOf(await stylesOf(region, playerId))

async function sharesStyle({ database }: Region, playerId: string): Promise<boolean> {
  const [row] = await database.query<{ shares_style: boolean }>(
    'select shares_style from player_settings where player_id = $1',
    [playerId],
  )
  return row?.shares_style ?? true
}

/** What the ratings say of a game between two players, for the first one, in percent. */
async function chanceOf(region: Region, seats: readonly Seat[]): Promise<number> {
  const [one, other] = await Promise.all(
    seats.map(async (seat) => {
      const home = await currentHomeOf(region, seat)
      return strengthOf(home, await getPlayer(home, seat.playerId))
    }),
  )
  return Math.round(100 / (1 + 10 ** ((other!.rating - one!.rating) / 400)))
}

export const queries = {
  async myPlayStyleRadar(_: unknown, context: Context) {
    const { id } = signedIn(context)
    return { radar: await styleOf(context.region, id), allowForOthers: await sharesStyle(context.region, id) }
  },

  async opponentIntel({ roomId }: { roomId: string }, context: Context) {
    const { region } = context
    const { id } = signedIn(context)
    const room = await roomsOf(region).get(roomId)
    const own = ownSeat(room, id)
    const opponent = room.seats.find((seat) => seat.playerId !== id)
    const theirs = opponent && (await currentHomeOf(region, opponent))
    const isShown = theirs && (await sharesStyle(theirs, opponent.playerId))
    return {
      predictedWinRate: opponent && (await chanceOf(region, [own, opponent])),
      mine: await styleOf(homeOf(region, own), id),
      // Who hides it looks like somebody who has played too little.
      opponent: isShown ? await styleOf(theirs, opponent.playerId) : unknownStyle,
      snapshotAt: new Date(),
    }
  },
}

export const mutations = {
  async updatePlayStylePrivacy({ allowForOthers }: { allowForOthers: boolean }, context: Context) {
    await context.region.database.query(
      `insert into player_settings (player_id, shares_style) values ($1, $2)
       on conflict (player_id) do update set shares_style = excluded.shares_style`,
      [signedIn(context).id, allowForOthers],
    )
    return { allowForOthers }
  },
}
