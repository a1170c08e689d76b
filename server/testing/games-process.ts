// A server in a process of its own, which benchmarks and tests of crashes talk to. See `startGamesProcess`.

import { getPlayer } from '../players/players.ts'
import { roomsOf } from '../rooms/all.ts'
import { startGame } from '../rooms/game/seats.ts'
import { seat, sitterOf } from '../rooms/seating.ts'
import { watchToken } from '../rooms/watching/watching.ts'
import { readSettings } from '../settings.ts'
import { openDatabase, start } from '../start.ts'
import { newPlayer } from './server.ts'

export interface Order {
  readonly id: number
  /** Begins so many games between new players. */
  readonly games?: number
  readonly boardSize?: number
}

export interface NewGame {
  readonly roomId: string
  readonly watchToken: string
  readonly black: { readonly token: string; readonly device: string }
  readonly white: { readonly token: string; readonly device: string }
}

const settings = { ...readSettings(process.env), passwordCost: 2 }
const server = await start(settings, await openDatabase(settings))
const region = server.regions[0]!

async function newGame(size: number): Promise<NewGame> {
  const [black, white] = [await newPlayer(region), await newPlayer(region)]
  const [first, second] = [await getPlayer(region, black.id), await getPlayer(region, white.id)]
  const setting = { mode: 'CASUAL', size, rules: 'chinese', estimate: 'DISABLED', byHand: false } as const
  const rooms = roomsOf(region)
  const { id } = await seat(region, rooms, setting, sitterOf(first), sitterOf(second))
  await rooms.change(id, startGame)
  return { roomId: id, watchToken: watchToken(region, id), black, white }
}

process.on('message', async ({ id, games = 0, boardSize = 19 }: Order) => {
  const made: NewGame[] = []
  for (let n = 0; n < games; n++) made.push(await newGame(boardSize))
  const { user, system } = process.cpuUsage()
  process.send!({ id, games: made, cpuSeconds: (user + system) / 1_000_000 })
})
// It must not outlive a test that fails.
process.on('disconnect', () => process.exit())
process.send!({ id: 0, port: region.port })
